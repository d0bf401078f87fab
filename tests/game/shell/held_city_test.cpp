// Whose city it is. Whatever becomes of the key to the account, here or at the services, the player comes back to his own
// city, and no stranger takes it over.
#include <gtest/gtest.h>

#include "backend/players/players.h"
#include "backend/services/table.h"
#include "engine/device/preferences.h"
#include "game/shell/local_player_info.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "tests/kit/line/line.h"
#include "tests/kit/start/start.h"

namespace game {
namespace {

class HeldCity : public testing::Test {
 protected:
  ~HeldCity() override { stop(); }

  void serve(const std::string& services) {
    backend.reset();
    backend.emplace(backend::Options{.folder = folder.file(services), .definitions = kit::shippedDefinitions()},
                    backend::allServices());
  }
  void start(const std::string& player) {
    stop();
    engine::openPreferences(folder.file(player + "/preferences.json"));
    device.places.player = folder.file(player);
    device.places.servicesPort = backend->port();
    game = &device.play();
  }
  void stop() {
    game = nullptr;
    device.end();
    engine::openPreferences({});
  }
  void agree() {
    device.run([&] { return game->ClientPackages->LoggedIn.Value(); });
    do {
      const auto syncing = game->TransactionProcessor->SynchronizeAsync();
      device.run([&] { return syncing.ended(); });
    } while (game->TransactionProcessor->Batcher.GetFirstTransaction());
  }
  int32_t city() { return game->LocalPlayerInfo->Blob.Cities["0"]->Salt; }
  std::string file(const char* name) { return folder.file(std::string("ada/") + name); }

  kit::Start device;
  base::TempFolder folder;
  std::optional<backend::Backend> backend;
  ModelRoot* game = nullptr;
};

TEST_F(HeldCity, IsFoundAgainWhereverTheKeyWasLost) {
  serve("services");
  start("ben");
  agree();
  start("ada");
  agree();
  const sdk::Pid ada = game->ClientPackages->Pid.Value();
  const int32_t salt = city();
  const std::function<void()> losses[] = {
      [&] {
        for (const char* name : {"preferences.json", "preferences.json.twin"}) base::removeFile(file(name));
      },
      [&] {
        for (const char* name : {"preferences.json", "preferences.json.twin", "accounts.json"})
          base::writeFile(file(name), base::readFile(folder.file(std::string("ben/") + name)));
      },
      [&] {
        for (const char* name : {"account.key", "account.key.twin", "accounts.json"}) base::writeFile(file(name), "");
      },
      [&] {
        for (const char* name : {"preferences.json", "preferences.json.twin", "accounts.json"})
          base::writeFile(file(name), "");
      }};
  for (const auto& lose : losses) {
    stop();
    lose();
    start("ada");
    agree();
    EXPECT_TRUE(game->ClientPackages->Pid.Value() == ada);
    EXPECT_EQ(city(), salt);
  }
}

TEST_F(HeldCity, OutlivesServicesThatHaveForgottenIt) {
  serve("services");
  start("ada");
  agree();
  const int32_t salt = city();
  stop();

  serve("other");  // they know neither account nor city
  for (int i = 0; i < 2; ++i) {
    start("ada");
    EXPECT_TRUE(game->ClientPackages->IsForgotten());
    EXPECT_EQ(city(), salt);
  }
  stop();

  serve("services");
  const auto players = backend->find<backend::Players>();
  const std::string saves = players->folder();
  for (const std::string& name : base::listFolders(saves)) base::removeFolder(base::joinPath(saves, name));
  start("ada");
  device.run([&] { return game->ClientPackages->LoggedIn.Value(); });
  device.run([&] { return game->TransactionProcessor->ServerIsBehind(); });
  const auto syncing = game->TransactionProcessor->SynchronizeAsync();
  device.run([&] { return syncing.ended(); });
  EXPECT_EQ(city(), salt);
}

}  // namespace
}  // namespace game
