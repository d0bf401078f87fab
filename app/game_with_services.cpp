/*
 * Starts the services, if there are any, tells the game where its files and services are, and
 * loads the first scene. The constructor sets the locations and registers the types before it
 * loads the first asset. codeFor() and storedSave() read the backend's data inside its loop.
 * Without services they return an empty text, and the methods that cause faults do nothing.
 */
#include "app/game_with_services.h"

#include "app/services.h"
#include "backend/players/accounts.h"
#include "backend/players/players.h"
#include "base/io/files.h"
#include "game/entry/entry_types.h"
#include "game/entry/game_component.h"
#include "game/social/accounts/account_screens.h"
#include "sdk/tasks/logging/config.h"

namespace app {

GameWithServices::GameWithServices(engine::App& game, const Options& options, const std::string& content) {
  sdk::Config::SetCurrent(sdk::Config::Load({"|enable|Warn|.*|console"}).Loaded);  // until definitions are loaded
  services_ = startServices(options, content);
  if (services_) {
    game::LocalEmailCode() = [&backend = services_->backend](const std::string& address) {
      std::string code;
      // Fills a local variable by reference, so this relies on call() returning after the function
      // has run.
      backend.loop().call([&] {
        const auto& accounts = *backend.find<backend::Accounts>();
        code = accounts.lastCode(accounts.storedAddress(address));
      });
      return code;
    };
  }
  game::GameLocations::Current() = {options.dataFolder, base::joinPath(content, "program"),
                                    base::joinPath(content, "packaged"),
                                    services_ ? services_->backend.address() : base::LocalAddress()};
  game::RegisterGameTypes();
  const auto first = game.assets().load<game::GameComponent>("entry/game");
  // Both files are loaded as a check before the scene is started, so that damaged files end in
  // this message.
  if (!first || !first->BuildInfo || !game.assets().load<engine::SceneObject>("scenes/Tallmast"))
    throw base::BadFormat("City can't start: its files are damaged. Please reinstall it; your city is safe.");
  game.scenes().load("Tallmast");
}

// The function refers to the backend inside services_, so it is cleared here, before the members
// are destroyed.
GameWithServices::~GameWithServices() { game::LocalEmailCode() = nullptr; }
std::string GameWithServices::codeFor(const std::string& address) const {
  std::string code;
  if (services_) {
    backend::Backend& backend = services_->backend;
    backend.loop().call([&] {
      auto& accounts = *backend.find<backend::Accounts>();
      // Asks for a new code, while the function set in the constructor reads the last one.
      code = accounts.newCode(accounts.storedAddress(address));
    });
  }
  return code;
}
void GameWithServices::setOffline(bool off) const {
  if (!services_) return;
  services_->backend.setUnreachable(off);
  if (off) services_->backend.fault("realtime", "drop");  // also closes the existing connection
}
void GameWithServices::causeFault(const std::string& service, const std::string& fault, int times,
                                  double seconds) const {
  // Zero or less is passed on as an empty value, 2.5 as 2.5.
  if (services_) services_->backend.fault(service, fault, times, seconds > 0 ? base::Value(seconds) : base::Value());
}
std::string GameWithServices::storedSave(const std::string& player) const {
  std::string save;
  if (!services_) return save;
  backend::Backend& backend = services_->backend;
  // A player without a save gives an empty text, the same as having no services.
  backend.loop().call(
      [&] { save = backend.find<backend::Players>()->readSave(sdk::Pid(player)).BlobText.value_or(""); });
  return save;
}
bool GameWithServices::isPlayable() const {
  const game::GameComponent* game = game::GameComponent::Instance();
  return game && game->DLCStartupComplete.Value();
}

}  // namespace app
