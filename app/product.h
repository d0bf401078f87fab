// The whole product inside a running engine: the services beside it, the first scene, and the way into the city.
#pragma once

#include <memory>

#include "app/options.h"
#include "engine/scene/app.h"

namespace app {

class Product {
 public:
  Product(engine::App& game, const Options& options, const std::string& content);
  ~Product();
  bool reached() const;  // the first scene stands

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}  // namespace app
