/*
 * Brings up the services and the game's first scene, and lets a caller watch and disturb them. The
 * constructor starts the services first, because the game's places need their port, then registers
 * the types and loads the first assets. Questions about accounts and saves run inside the
 * backend's loop and give an empty text without services.
 */
#include "app/product.h"

#include "app/services.h"
#include "backend/players/accounts.h"
#include "backend/players/players.h"
#include "base/io/files.h"
#include "game/entry/game_component.h"
#include "game/entry/types.h"
#include "game/social/accounts/show.h"
#include "sdk/tasks/logging/config.h"

namespace app {

struct Product::Parts {
  std::unique_ptr<Services> services;
  std::shared_ptr<engine::SceneLoad> first;
};

Product::Product(engine::App& game, const Options& options, const std::string& content)
    : parts_(std::make_unique<Parts>()) {
  sdk::Config::SetCurrent(sdk::Config::Load({"|enable|Warn|.*|console"}).Loaded);  // until the definitions say more
  parts_->services = startServices(options, content);
  if (parts_->services) {
    game::PostAtHome() = [&backend = parts_->services->backend](const std::string& address) {
      std::string code;
      // The result is written through a reference to a local variable, so call() has to finish
      // before the return below.
      backend.loop().call([&] { code = backend.find<backend::Accounts>()->lastCode(address); });
      return code;
    };
  }
  // Port 0 tells the game that there are no services.
  game::Places::Current() = {options.dataFolder, base::joinPath(content, "program"),
                             base::joinPath(content, "packaged"),
                             parts_->services ? parts_->services->backend.port() : 0};
  game::registerGameTypes();
  const auto first = game.assets().load<game::GameComponent>("entry/game");
  // Loads the component and the scene's object as a test, so that missing files are reported here
  // and not in the middle of the scene.
  if (!first || !first->BuildInfo || !game.assets().load<engine::SceneObject>("scenes/Tallmast"))
    throw base::BadFormat("City cannot start: its files are damaged. Please install it again; your city stays.");
  parts_->first = game.scenes().load("Tallmast");
}

// Takes back the function that refers to the backend, before parts_ and the services in it are
// destroyed.
Product::~Product() { game::PostAtHome() = nullptr; }
// Concerns the first scene only; playable() asks whether the game's own startup is complete.
bool Product::reached() const { return parts_->first->done(); }
std::string Product::codeFor(const std::string& address) const {
  std::string code;
  if (parts_->services) {
    backend::Backend& backend = parts_->services->backend;
    // Each call asks for a new code, unlike the function in the constructor, which repeats the
    // last one.
    backend.loop().call([&] { code = backend.find<backend::Accounts>()->newCode(address); });
  }
  return code;
}
void Product::cutOff(bool off) const {
  if (!parts_->services) return;
  // Refuses new connections first, so that a line dropped below cannot simply be opened again.
  parts_->services->backend.refuse(off);
  if (off) parts_->services->backend.fault("realtime", "drop");  // the line that is open already
}
void Product::disturb(const std::string& service, const std::string& fault, int times) const {
  if (parts_->services) parts_->services->backend.fault(service, fault, times);
}
std::string Product::keptSave(const std::string& player) const {
  std::string save;
  if (!parts_->services) return save;
  backend::Backend& backend = parts_->services->backend;
  // A player without a save looks the same as no services: an empty text.
  backend.loop().call([&] { save = backend.find<backend::Players>()->save(sdk::Pid(player)).User.value_or(""); });
  return save;
}
bool Product::playable() const {
  const game::GameComponent* game = game::GameComponent::Instance();
  return game && game->DLCStartupComplete.Value();
}

}  // namespace app
