#include "app/product.h"

#include "app/city.h"
#include "app/services.h"
#include "game/proof/panel.h"

namespace app {

struct Product::Parts {
  std::unique_ptr<Services> services;
  std::optional<City> city;
  std::shared_ptr<engine::SceneLoad> first;
};

Product::Product(engine::App& game, const Options& options, const std::string& content)
    : parts_(std::make_unique<Parts>()) {
  parts_->services = startServices(options.dataFolder, content);
  game::proof::registerProofTypes();
  const int port = parts_->services ? parts_->services->backend.port() : 0;
  parts_->city.emplace(game, CityPlaces{content, options.dataFolder, port});
  parts_->first = game.scenes().load("Tallmast");
  if (options.straight) parts_->city->Enter();
}

Product::~Product() = default;
bool Product::reached() const { return parts_->first->done(); }

}  // namespace app
