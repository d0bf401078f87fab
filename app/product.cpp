#include "app/product.h"

#include "app/city.h"
#include "app/services.h"
#include "game/proof/panel.h"

namespace app {

struct Product::Parts {
  std::unique_ptr<backend::Backend> services;
  std::optional<City> city;
  std::shared_ptr<engine::SceneLoad> first;
};

Product::Product(engine::App& game, const Options& options, const std::string& content)
    : parts_(std::make_unique<Parts>()) {
  parts_->services = startServices(options.dataFolder, content);
  game::proof::registerProofTypes();
  parts_->city.emplace(game, CityPlaces{content, options.dataFolder, parts_->services ? parts_->services->port() : 0});
  parts_->first = game.scenes().load("Tallmast");
  if (options.straight) parts_->city->Enter();
}

Product::~Product() = default;
bool Product::reached() const { return parts_->first->done(); }

}  // namespace app
