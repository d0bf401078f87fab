// The whole product inside a running engine: the services beside it, and the first scene, which leads into the city.
#pragma once

#include <memory>

#include "app/options.h"
#include "engine/scene/app.h"

namespace app {

struct Services;

class Product {
 public:
  Product(engine::App& game, const Options& options, const std::string& content);
  ~Product();
  bool playable() const;                                  // the player has his city
  std::string codeFor(const std::string& address) const;  // as a new letter would bring it; empty without services
  void cutOff(bool off) const;                            // the services cannot be reached
  void disturb(const std::string& service, const std::string& fault, int times) const;  // see backend/front/faults.h
  std::string keptSave(const std::string& player) const;                                // as the services have it

 private:
  std::unique_ptr<Services> services_;  // none: he plays offline
};

}  // namespace app
