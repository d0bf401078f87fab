// A whole session against local services, from the first start on.
#include <gtest/gtest.h>

#include "backend/players/players.h"
#include "backend/services/table.h"
#include "base/io/files.h"
#include "game/account/client_packages.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/schedule/timeline.h"
#include "game/entry/entry_types.h"
#include "game/entry/session.h"
#include "game/shell/local_player_info.h"
#include "game/shell/statistics.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/registry.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/services/authentication/authentication_package.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/link.h"
#include "tests/kit/scene/stage.h"
#include "tests/kit/wait.h"

namespace game {
namespace {

struct Phone {
  Phone() {
    RegisterGameTypes();
    RegisterActions();
    sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // no log needed
  }

  // Answers come over real sockets; game time stands still meanwhile.
  template <class Until>
  void runUntil(Until until, kit::Place place = kit::Place::current()) {
    const auto step = [&] {
      stage.frame(0);
      if (packages) packages->Update(0);
      if (session) session->Update(0);
    };
    kit::waitUntil(until, step, place);
  }
  void start(const base::LocalAddress& services) {
    packages.emplace(services, preferences, folder.path());
    session.emplace(db, *packages, engine::makeObject("session"), folder.path());
    packages->Start();
    runUntil([&] { return packages->LoginAttempted.Value(); });
    const auto checking = session->PerformStartupBlobCheckAsync();
    runUntil([&] { return checking.ended() && session->Root.GameboardModel->City(); });
    checking.value();
  }
  // From the login until nothing is left to send: after its start the board still looks for visitors.
  void syncUntilAgreed(kit::Place place = kit::Place::current()) {
    runUntil([&] { return packages->LoggedIn.Value(); });
    for (const kit::WaitLimit limit(place);; limit.check()) {
      const auto syncing = session->Root.TransactionProcessor->SynchronizeAsync();
      runUntil([&] { return syncing.ended(); });
      if (!session->Root.TransactionProcessor->Batcher.GetFirstTransaction()) return;
    }
  }
  void stop() { session.reset(), packages.reset(), stage.restart(); }
  void buildHouse() {
    int32_t plot = 0;
    for (const auto& [index, tile] : *session->Root.GameboardModel->AllTiles())
      plot = tile->Id == TileData::kEmptyPlotId ? index : plot;
    const TileCoordinates tile(plot);
    const auto home = std::make_shared<TileData>("BuildingHomeBasic_0", plot);
    const auto building = session->Root.TransactionProcessor->CommitAsync(
        std::make_shared<ModifyCity>("0", std::vector{ModifyCityAction{tile.x, tile.y, home}}));
    runUntil([&] { return building.ended(); });
    EXPECT_TRUE(building.value()->IsSuccess());
  }

  kit::Stage stage;
  base::TempFolder folder;
  sdk::InMemoryPreferences preferences;
  ProtoDatabase db;
  std::optional<ClientPackages> packages;
  std::optional<Session> session;
  ModelRoot* operator->() { return &session->Root; }
};

TEST(Session, HasATimelineForGameTimeAndOneForRealTime) {
  Phone phone;
  ASSERT_TRUE(phone.db.LoadFile(kit::shippedDefinitions()));
  phone.start({});
  std::string rang;
  Timeline::RealtimeInstance().Insert(60, [&] { rang += "wall "; });
  Timeline::BogInstance().Insert(2, [&] { rang += "frames "; });
  phone.session->LateUpdate(1, 61);  // the game was in the background for a minute
  EXPECT_EQ(rang, "wall ");
  phone.session->LateUpdate(1, 1);
  EXPECT_EQ(rang, "wall frames ");
  phone.stop();
  EXPECT_THROW(Timeline::RealtimeInstance(), base::NoObject);
}

TEST(Session, StartsOfflineContinuesOnlineAndFindsTheCityAgain) {
  backend::Backend backend({.definitions = kit::shippedDefinitions()}, backend::allServices());
  Phone phone;
  ASSERT_TRUE(phone.db.LoadFile(kit::shippedDefinitions()));
  phone.start({});
  EXPECT_TRUE(phone->IsFirstLoad);
  std::vector<std::string> kingdoms;
  const auto subscription =
      CountTracked().on([&](const CountStat& stat) { kingdoms.push_back(stat.kingdom.value_or("")); });
  phone.buildHouse();
  EXPECT_NE(std::ranges::find(kingdoms, "city_score"), kingdoms.end()) << "the city's score must be tracked";
  const int32_t homes = phone->GameboardModel->GetExactZoneCount("BuildingHomeBasic_0");
  const auto coins = [&] { return phone->LocalPlayerInfo->Blob.GetInventoryAmount("Coin"); };
  const int32_t before = coins();
  phone->CitySim->Earnings.Grant(CityEarnings::CollectReason::NORMAL, "Coin", 7);
  phone.session->OnPaused(true);
  EXPECT_GE(coins(), before + 7) << "the coins that were shown must be saved";
  const std::string inTheWay = phone.folder.file("PlayerBlob.json.temp");
  const auto actWithoutSaving = [&](int32_t value) {
    base::removeFile(inTheWay);
    base::makeFolder(inTheWay);
    const auto acting = phone->TransactionProcessor->CommitAsync(std::make_shared<SetBlobFlag>("seen", value));
    phone.runUntil([&] { return acting.ended(); });
    EXPECT_TRUE(phone->TransactionProcessor->Unsaved.Value());
    base::removeFolder(inTheWay);
  };
  const auto isSaved = [&](const char* text) {
    return base::readFile(phone.folder.file("PlayerBlob.json")).find(text) != std::string::npos;
  };
  actWithoutSaving(6);
  phone.session->OnPaused(true);
  EXPECT_TRUE(isSaved("\"seen\":6")) << "the phone may end a paused game";
  actWithoutSaving(7);
  phone.stop();
  EXPECT_TRUE(isSaved("\"seen\":7")) << "the end of the session is the last chance to save it";

  phone.start(backend.address());
  EXPECT_FALSE(phone->IsFirstLoad);
  EXPECT_TRUE(phone->GameboardModel->GetExactZoneCount("BuildingHomeBasic_0") == homes);
  phone.syncUntilAgreed();
  phone.buildHouse();
  phone.session->OnPaused(true);
  phone.syncUntilAgreed();
  const sdk::Pid player = phone.packages->Pid.Value();
  for (const bool hasExpired : {false, true}) {  // the login, in the background
    SCOPED_TRACE(hasExpired);
    const std::string flag = hasExpired ? "again" : "elsewhere";
    backend.loop().call([&] {  // meanwhile the player plays on another device
      auto& players = *backend.find<backend::Players>();
      backend::StoredSave save = players.readSave(player);
      PlayerBlob changed(player, &phone.db, nullptr);
      changed.Deserialize(save.BlobText);
      changed.SetFlag(flag, 1);
      save.BlobText = changed.Serialize();
      ++save.Cas;
      players.writeSave(player, save);
    });
    if (hasExpired) phone.packages->LoggedIn.SetValue(false);
    phone.session->OnPaused(false);
    phone.packages->Update(60);  // until the next login
    phone.runUntil([&] { return phone->LocalPlayerInfo->Blob.Flags.ContainsKey(flag); });
    phone.syncUntilAgreed();
  }
  const int32_t built = phone->GameboardModel->GetExactZoneCount("BuildingHomeBasic_0");
  phone.stop();

  // The same account, also with actions that the last session had not sent yet, and with all settings lost.
  phone.preferences.DeleteAll();
  phone.start(backend.address());
  EXPECT_TRUE(phone.packages->Pid.Value() == player);
  phone.syncUntilAgreed();
  EXPECT_TRUE(phone->GameboardModel->GetExactZoneCount("BuildingHomeBasic_0") == built);
  const int32_t sum = phone->LocalPlayerInfo->Blob.ComputeChecksum();  // its people have moved since
  PlayerBlob blob(player, &phone.db, nullptr);
  backend.loop().call([&] { blob.Deserialize(backend.find<backend::Players>()->readSave(player).BlobText); });
  EXPECT_TRUE(blob.ComputeChecksum() == sum);
  phone.stop();
}

TEST(Session, RebuildsASaveThatDoesNotFitItsPendingActions) {
  backend::Backend backend({.definitions = kit::shippedDefinitions()}, backend::allServices());
  Phone phone;
  ASSERT_TRUE(phone.db.LoadFile(kit::shippedDefinitions()));
  phone.start(backend.address());
  phone.syncUntilAgreed();
  phone.stop();
  phone.start({});
  phone.buildHouse();
  const auto coins = [&] { return phone->LocalPlayerInfo->Blob.GetInventoryAmount("Coin"); };
  const int32_t before = coins();
  phone.stop();
  const std::string save = phone.folder.file("PlayerBlob.json"), text = base::readFile(save),
                    changed = base::replaceAll(text, "\"Coin\":" + std::to_string(before), "\"Coin\":1");
  ASSERT_NE(changed, text);
  base::writeFile(save, changed);
  for (const char* name : {"Seal.bin", "Flushed.bin"}) base::removeFile(phone.folder.file(name));  // they have its sum
  phone.start({});
  EXPECT_EQ(coins(), before);
  phone.stop();
}

TEST(Session, ImportsTheAccountOfAnOlderGame) {
  backend::Backend backend({.definitions = kit::shippedDefinitions()}, backend::allServices());
  Phone phone;
  const auto login = [&] {
    phone.packages.emplace(backend.address(), phone.preferences);
    phone.packages->Start();
    phone.runUntil([&] { return phone.packages->LoggedIn.Value(); });
    return phone.packages->Pid.Value();
  };
  const sdk::Pid player = login();
  const sdk::AccountDetails account = *phone.packages->Sdk().Authentication()->Flow()->Account();
  phone.packages.reset();
  phone.preferences.DeleteAll();
  phone.preferences.SetString("install.id", std::to_string(account.InstallCredentials->Identifier));
  phone.preferences.SetString("install.secret", account.InstallCredentials->Secret);
  phone.preferences.SetString("install.token", account.QisToken->Token);
  EXPECT_TRUE(login() == player);
  EXPECT_FALSE(phone.preferences.HasKey("install.secret"));
  phone.packages.reset();
}

}  // namespace
}  // namespace game
