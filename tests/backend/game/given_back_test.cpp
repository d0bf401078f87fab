// The server loses a player's save, or has only an old one left. The device brings back the last common state, and
// nothing that was accepted is lost or counts twice.
#include <gtest/gtest.h>

#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/grant_purchased_goods.h"
#include "sdk/tasks/logging/config.h"
#include "tests/kit/game_server/world.h"

namespace backend {
namespace {

// Each test begins with one player whose 3 markers have been synced. The expected counts below
// start from this 3.
struct SaveFromTheDevice : testing::Test {
  SaveFromTheDevice() {
    sdk::Config::SetCurrent(std::make_shared<sdk::Config>());  // the errors are intended
    world.createPlayer(world.phone);
    addMarkers(3);
    sync(world.phone);
  }
  void addMarkers(int count) {
    while (count--) world.addMarker(world.phone);
  }
  static game::PushResultType sync(kit::Device& device) {
    return device.processor().SynchronizeAsync().value().GetLastPush().ResultType;
  }
  // The results of the three syncs are ignored, because a round after a loss may fail or only
  // bring the save back. What counts is where both sides stand afterwards.
  void expectAgreed(int32_t markers) {
    for (int i = 0; i < 3; ++i) sync(world.phone);
    EXPECT_EQ(world.markersOf(world.phone), markers);
    EXPECT_EQ(world.phone.processor().PullAsync().value().ResultType, game::PullResultType::AlreadyInSync);
    EXPECT_EQ(world.phone.blob().ComputeChecksum(), world.storedChecksum());
    EXPECT_FALSE(world.phone.processor().ServerIsBehind());
  }
  std::string saveFile() const { return world.folder.file("players/" + world.player.ToString() + "/save.bin"); }

  // With restored set, the server takes a save from a device even while it still has one itself.
  // UnaskedSave at the end shows that it refuses this otherwise.
  kit::World world{{.seedCitizens = false, .restored = true}};
};

TEST_F(SaveFromTheDevice, ReplacesALostOrDamagedOne) {
  // Stays at 3 markers for the whole test, so the backup gets older with each round. In the second
  // round the server falls from 9 markers to 3, in the fifth from 21 to 3.
  const std::string old = base::readFile(saveFile());
  const auto writeSave = [&](const std::string& bytes) {
    // The save is kept in two files, and both have to be overwritten: an intact twin could make up
    // for the other.
    for (const char* copy : {"", ".twin"}) base::writeFile(saveFile() + copy, bytes);
  };
  const std::pair<const char*, std::function<void()>> losses[] = {
      {"gone", [&] { world.players.removeSave(world.player); }},
      {"from a backup", [&] { writeSave(old); }},
      {"damaged", [&] { writeSave(old.substr(0, old.size() / 2)); }}};
  int32_t markers = 3;
  for (const bool restarted : {false, true}) {
    for (const auto& [name, lose] : losses) {
      SCOPED_TRACE(std::string(name) + (restarted ? ", then a new start" : ""));
      // Each round adds 4 markers: 2 that the server had accepted, 1 still waiting when the save
      // is lost, and 1 made after the loss.
      addMarkers(2);
      sync(world.phone);
      addMarkers(1);  // not sent yet
      lose();
      // After this the phone has only what its files hold, so the last common state must be in
      // them too.
      if (restarted) world.phone.kill(), world.phone.start();
      addMarkers(1);
      if (std::string_view(name) == "damaged") world.phone.processor().PullAsync().value();
      expectAgreed(markers += 4);
    }
  }
}

TEST_F(SaveFromTheDevice, IsStoredOnceEvenIfTheAnswerIsLost) {
  using Fault = kit::Link::Fault;
  world.players.removeSave(world.player);
  world.phone.processor().PullAsync().value();
  addMarkers(1);
  bool first = true;
  // The pull above has told the phone of the loss. Now the first answer is lost after the server
  // has done its work, so the phone repeats something that is already stored; the count must still
  // be 3 + 1.
  world.link.nextFault = [&] { return std::exchange(first, false) ? Fault::ResponseLost : Fault::None; };
  EXPECT_EQ(sync(world.phone), game::PushResultType::Exception);
  expectAgreed(4);
}

// The answer to a refused action is lost, and the pull after the repeated one fails.
TEST_F(SaveFromTheDevice, HoldsNothingThatTheServerHasRefused) {
  using enum kit::Link::Fault;
  const int32_t gold = world.phone.blob().GetInventoryAmount("gold");
  addMarkers(1);
  world.phone.run<game::CollectCityCurrency>("0", game::CollectCityCurrency::CollectReason::NORMAL,
                                             std::vector<game::CurrencyPair>{{"gold", 5}}, world.now());
  world.link.nextFault = [calls = 0]() mutable { return ++calls == 1 ? ResponseLost : calls == 2 ? None : Offline; };
  for (int i = 0; i < 2; ++i) sync(world.phone);
  world.link.nextFault = [] { return None; };
  // The save disappears while the phone has heard of the refusal but couldn't pull the corrected
  // state. The 5 gold that it had added for itself must not get into the save that it gives back.
  world.players.removeSave(world.player);
  world.phone.processor().PullAsync().value();
  expectAgreed(4);
  EXPECT_EQ(world.phone.blob().GetInventoryAmount("gold"), gold);
}

// Nothing is pulled during a lesson, so the refusal stays unknown until it ends. Then the home is built and removed in
// this order, although the server has lost both.
TEST_F(SaveFromTheDevice, KeepsTheOrderIfARefusalIsLostBeforeALesson) {
  using enum kit::Link::Fault;
  const int32_t gold = world.phone.blob().GetInventoryAmount("gold");
  world.phone.place({0, 4}, "BuildingHomeBasic_0");
  world.phone.run<game::CollectCityCurrency>("0", game::CollectCityCurrency::CollectReason::NORMAL,
                                             std::vector<game::CurrencyPair>{{"gold", 5}}, world.now());
  world.link.nextFault = [calls = 0]() mutable { return ++calls == 1 ? ResponseLost : None; };
  // Only a push, without the pull that a sync would add. The server has settled the batch and
  // refused the gold, but the phone knows nothing of this.
  world.phone.processor().PushAsync().value();
  // Needs the home from the first batch. If that batch were done again after this one, the home
  // would stand here at the end, which is why the last check looks at this tile.
  world.phone.place({0, 4}, "BuildingEmpty");
  addMarkers(1);
  world.phone.processor().SuspendAsync().value();
  for (int i = 0; i < 3; ++i) sync(world.phone);
  world.phone.processor().ResumeAsync(game::ResumeType::SaveChanges).value();
  world.players.removeSave(world.player);
  world.phone.processor().PullAsync().value();
  expectAgreed(4);
  EXPECT_EQ(world.phone.blob().GetInventoryAmount("gold"), gold);
  EXPECT_EQ(world.phone.blob().Cities["0"]->TileDict[game::TileCoordinates(0, 4).index]->Id, "BuildingEmpty");
}

// First the services are restored from a backup, then the game from another one, in which these actions still wait.
TEST_F(SaveFromTheDevice, CountsOnceEvenIfOlderFilesOfTheGameFollow) {
  using Fault = kit::Link::Fault;
  const std::string old = base::readFile(saveFile());
  int32_t markers = 3;
  for (const Fault fault : {Fault::None, Fault::ResponseLost}) {
    addMarkers(2);
    // The phone's files while two markers still wait to be sent. They return at the end of the
    // round, when the server has long counted both.
    std::map<std::string, std::string> waiting;
    for (const std::string& name : base::listFiles(world.phone.folder.path()))
      waiting[name] = base::readFile(world.phone.folder.file(name));
    world.link.nextFault = [&, first = true]() mutable { return std::exchange(first, false) ? fault : Fault::None; };
    sync(world.phone);
    world.phone.processor().PullAsync().value();
    for (const char* copy : {"", ".twin"}) base::writeFile(saveFile() + copy, old);
    world.phone.kill(), world.phone.start();
    addMarkers(1);
    // Each round makes 2 + 1 markers, so the counts are 6 and then 9.
    expectAgreed(markers += 3);
    world.phone.kill();
    for (const auto& [name, bytes] : waiting) base::writeFile(world.phone.folder.file(name), bytes);
    world.phone.start();
    // The count must not move. If the two waiting markers were accepted again, the first round
    // would end at 8 instead of 6.
    expectAgreed(markers);
  }
}

// Meanwhile the player has started a new city on another device. Its progress can't be sent, and the player must be
// told.
TEST_F(SaveFromTheDevice, BringsTheCityBackEvenIfANewOneWasStarted) {
  for (const char* copy : {"", ".twin"}) base::writeFile(saveFile() + copy, "%whole");
  kit::Device& tablet = world.tablet;
  world.createPlayer(tablet);
  sync(tablet);
  EXPECT_TRUE(tablet.processor().ServerIsBehind());
  // The phone still has the old city, and its pull starts the return of the save. Then the tablet
  // gives up its new city for that one, and so shows 3 markers although none was added on it.
  world.phone.processor().PullAsync().value();
  expectAgreed(3);
  sync(tablet);
  EXPECT_FALSE(tablet.processor().ServerIsBehind());
  EXPECT_EQ(world.markersOf(tablet), 3);
}

// The player has bought something on another device, and the store has not heard yet that the purchase is finished.
TEST_F(SaveFromTheDevice, KeepsThePurchasesOfTheSaveThatItReplaces) {
  using enum game::TransactionResultType;
  // Takes the place of the store and confirms any id as a purchase of the product that grant asks
  // for.
  world.server.findPurchase = [](const std::string& id) {
    return game::PurchaseRecord{.ProductId = "gold_pouch", .TransactionId = id};
  };
  const game::SaveGivenBack older{world.players.readSave(world.player).BlobText, sdk::Cas{1000}};
  const auto grant = [&] {
    game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
    // A new Guid each time, so a second grant is refused because of the purchase itself and not as
    // a repeated batch.
    args.Batch->Guid = base::Guid::random();
    args.Batch->Transactions = {
        std::make_shared<game::GrantPurchasedGoods>("p1", "gold_pouch", "google_play", world.now())};
    args.DeviceId = 1002;
    return world.server.batch(world.player, args).TransactionResults.at(0)->ResultType;
  };
  EXPECT_EQ(grant(), Success);
  EXPECT_EQ(grant(), GoodsAlreadyGranted);
  // With the list in the save emptied, the server can know the purchase only from a record kept
  // elsewhere.
  world.server.edit(world.player, [](game::PlayerBlob& blob) { blob.PurchaseHistory.Clear(); });
  EXPECT_EQ(grant(), GoodsAlreadyGranted) << "the save lists only the latest purchases";
  // This save is from before the purchase and lacks its goods. So the same purchase must be
  // granted once more, or the player would have paid for nothing.
  world.server.restoreSave(world.player, older);
  EXPECT_EQ(grant(), Success);
}

TEST_F(SaveFromTheDevice, IsAcceptedOnlyIfItIsNewerAndReadable) {
  const game::SaveGivenBack save{world.players.readSave(world.player).BlobText, sdk::Cas{1}};
  addMarkers(1);
  const int64_t cas = world.players.readSave(world.player).Cas;
  const auto& batch = world.phone.processor().Batcher.BatchList.Batches.at(0);
  EXPECT_EQ(world.server.batch(world.player, {batch, {}, sdk::Cas{cas + 1}, 1001}).ResultType,
            game::BatchResultType::Exception)
      << "it must wait until the save it belongs to is restored";
  EXPECT_EQ(world.players.readSave(world.player).Cas, cas);
  sync(world.phone);
  // Unlike the unreadable texts below, a save with the low Cas of 1 raises no error. The fourth
  // marker, synced just before, must still be there at the end.
  world.server.restoreSave(world.player, save);
  // The high Cas makes each of these look newer than the stored save, so it is the text that must
  // be refused, not its age.
  for (const char* text : {"", "{}", "{\"Ver\":999}", "nothing"})
    EXPECT_THROW(world.server.restoreSave(world.player, {text, sdk::Cas{1000}}), base::Error) << text;
  // A missing text or a missing Cas is reported as BadArgument. An empty text, as above, is a
  // different case from none at all.
  EXPECT_THROW(world.server.restoreSave(world.player, {{}, sdk::Cas{1000}}), base::BadArgument);
  EXPECT_THROW(world.server.restoreSave(world.player, {save.Blob, {}}), base::BadArgument);
  expectAgreed(4);
}

// A tampered device sends a city that nobody built.
TEST(UnaskedSave, IsRefusedIfTheServerHasLostNothing) {
  // Here restored is not set, so a device can't replace a save that the server still has.
  kit::World world({.seedCitizens = false});
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  world.createPlayer(world.phone);
  world.addMarker(world.phone);
  world.phone.processor().SynchronizeAsync().value();
  const base::OptText rich = world.players.readSave(world.player).BlobText;
  const sdk::Pid newPlayer(20000000002);
  EXPECT_THROW(world.server.restoreSave(world.player, {rich, sdk::Cas{1000}}), base::BadOperation);
  // This player never had a save, so nothing can have been lost. The check after it makes sure
  // that the refused city was not stored all the same.
  EXPECT_THROW(world.server.restoreSave(newPlayer, {rich, sdk::Cas{1000}}), base::BadOperation);
  EXPECT_EQ(world.players.readSave(newPlayer).BlobText, std::nullopt);
  // The same call with the same text is accepted now. The server must tell a player whose save has
  // disappeared from one who never had any.
  world.players.removeSave(world.player);
  world.server.restoreSave(world.player, {rich, sdk::Cas{1000}});
  EXPECT_EQ(world.players.readSave(world.player).BlobText, rich);
}

}  // namespace
}  // namespace backend
