// The whole product inside a running engine: the services beside it, and the first scene, which leads into the city.
#pragma once

#include <memory>

#include "app/options.h"
#include "engine/scene/app.h"

namespace app {

struct Services;

class GameWithServices {
 public:
  GameWithServices(engine::App& game, const Options& options, const std::string& content);
  ~GameWithServices();
  bool isPlayable() const;                                // the player's city is loaded
  std::string codeFor(const std::string& address) const;  // the code that would be emailed; empty without services
  void setOffline(bool off) const;                        // makes the services unreachable
  // See backend/front/faults.h. `seconds`: for a delay; 0: its default. The service "all" means each of them.
  void causeFault(const std::string& service, const std::string& fault, int times, double seconds = 0) const;
  std::string storedSave(const std::string& player) const;  // as stored by the services

 private:
  std::unique_ptr<Services> services_;  // null: the game plays offline
};

}  // namespace app
