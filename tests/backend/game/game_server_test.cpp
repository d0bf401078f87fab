/*
 * Plays devices against a game server and compares what each side ends up with. An action changes
 * the blob on its device first, waits in a batch, goes over the link with a push and is settled
 * against the stored save; a pull brings back what the device lacks. The function in
 * link.nextFault decides for each request whether it goes through, loses its answer or finds no
 * connection. Other tests pass a handmade batch straight to the server, so that the result of a
 * single action can be checked.
 */
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "game/transactions/actions/cheat_grants.h"
#include "game/transactions/actions/cheat_saves.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/transactions/actions/grant_purchased_goods.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/actions/paint_building.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/actions/set_city_currency_per_hour.h"
#include "game/transactions/actions/shared_blob_list.h"
#include "game/transactions/actions/visit_city.h"
#include "game/transactions/actions/visit_text.h"
#include "tests/kit/full_disk.h"
#include "tests/kit/game_server/world.h"

namespace backend {
namespace {

using game::PullResultType;
using game::PushResultType;
using enum game::TransactionResultType;

// gtest builds a new fixture for each test, so no save or fault is carried over. At the start the
// phone has a new player that still has to be pushed, which is why many tests begin with a push.
class GameServers : public testing::Test, protected kit::World {
 protected:
  // Without seedCitizens the server adds no citizens of its own. With them, the first push of a
  // new city would end in a mismatch, as the last test shows.
  GameServers() : World({.seedCitizens = false}) {
    createPlayer(phone);
    phone.processor().PullAsync().value();  // the server has no save, so this one may be sent
  }
  static PushResultType push(kit::Device& device) { return device.processor().PushAsync().value().ResultType; }
  // Equal checksums do not prove equal blobs: what the checksum leaves out has to be compared by
  // itself.
  void expectServerAgrees(kit::Device& device) { EXPECT_EQ(device.blob().ComputeChecksum(), storedChecksum()); }
};

TEST_F(GameServers, AgreeWithTheDeviceToTheBit) {
  EXPECT_EQ(push(phone), PushResultType::PushedAllChanges);
  expectServerAgrees(phone);
  EXPECT_EQ(phone.run<game::SetBlobFlag>("intro", 1)->ResultType, Success);
  EXPECT_EQ(push(phone), PushResultType::PushedAllChanges);
  EXPECT_EQ(phone.processor().PullAsync().value().ResultType, PullResultType::AlreadyInSync);
  expectServerAgrees(phone);
}

TEST_F(GameServers, SettleABatchOnceThoughItsAnswerIsLost) {
  push(phone);
  phone.run<game::SetBlobFlag>("intro", 1);
  auto fault = kit::Link::Fault::ResponseLost;
  link.nextFault = [&] { return std::exchange(fault, kit::Link::Fault::None); };
  EXPECT_EQ(push(phone), PushResultType::Exception);
  // Read after the lost answer, so it already counts the first batch. Sending that batch again
  // must not write the save a second time; only the batch with "second" may, which gives cas + 1
  // and not cas + 2.
  const int64_t cas = players.readSave(player).Cas;
  phone.kill();
  phone.start();
  phone.run<game::SetBlobFlag>("second", 1);  // must not join the batch that the server already has
  EXPECT_EQ(push(phone), PushResultType::PushedAllChanges);
  EXPECT_EQ(players.readSave(player).Cas, cas + 1);
  expectServerAgrees(phone);
}

TEST_F(GameServers, UndoARefusedActionThoughTheResponseWasLost) {
  push(phone);
  phone.processor().PullAsync().value();
  const int32_t before = phone.blob().GetInventoryAmount("gold");
  phone.run<game::CollectCityCurrency>("0", game::CollectCityCurrency::CollectReason::NORMAL,
                                       std::vector<game::CurrencyPair>{{"gold", 5}}, now());
  // The device adds the gold at once, before the server has judged the action. The server refuses
  // it, so these 5 must be gone again at the end.
  ASSERT_EQ(phone.blob().GetInventoryAmount("gold"), before + 5);
  using enum kit::Link::Fault;
  // Call 1 is carried out but its answer is lost, call 2 goes through, and calls 3 and 4 fail. The
  // device thus hears of the refusal before it can fetch the state without the gold.
  link.nextFault = [calls = 0]() mutable {
    ++calls;
    return calls == 1 ? ResponseLost : calls == 3 || calls == 4 ? Offline : None;
  };
  phone.processor().SynchronizeAsync().value();
  phone.processor().SynchronizeAsync().value();  // sent again; the pull after it finds no connection
  phone.processor().PullAsync().value();
  EXPECT_EQ(phone.blob().GetInventoryAmount("gold"), before);
}

// After a long time offline, the phone dies while it sends everything.
TEST_F(GameServers, SettleManyBatchesOnceEvenIfTheDeviceIsKilledWhileSending) {
  push(phone);
  // One action per batch, so the 150 markers become 150 batches.
  phone.processor().Batcher.MaxTransactionsPerBatch = 1;
  constexpr int kBatches = 150;
  for (int i = 0; i < kBatches; ++i) addMarker(phone);
  std::map<std::string, std::string> left;
  int sent = 0;
  // Copies the phone's files at request 150, before its answer can arrive. The push then runs on,
  // so the server gets further than the copied files know.
  link.nextFault = [&] {
    if (++sent == kBatches) {
      for (const std::string& name : base::listFiles(phone.folder.path()))
        left[name] = base::readFile(phone.folder.file(name));
    }
    return kit::Link::Fault::None;
  };
  push(phone);
  phone.kill();
  // The files go back while the phone is off, so that the next start finds the state from the
  // middle of sending. A batch settled twice would give more than 150 markers, a lost one fewer.
  for (const auto& [name, bytes] : left) base::writeFile(phone.folder.file(name), bytes);
  phone.start();
  phone.processor().PullAsync().value();
  EXPECT_EQ(markersOf(phone), kBatches);
}

// The player comes back after a long time offline, and leaves the game during a lesson.
TEST_F(GameServers, ReceiveAllPartsOfALargeBatchFromBeforeALesson) {
  push(phone);
  for (int i = 0; i < 5; ++i) addMarker(phone);
  phone.processor().SuspendAsync().value();
  link.maxActions = 1;
  // The markers were added before the suspension, so they still have to reach the server although
  // the push reports Suspended.
  EXPECT_EQ(push(phone), PushResultType::Suspended);
  expectServerAgrees(phone);
}

TEST_F(GameServers, BringTwoDevicesTogether) {
  push(phone);
  EXPECT_EQ(tablet.processor().PullAsync().value().ResultType, PullResultType::FastForward);
  phone.run<game::SetBlobFlag>("phone", 1);
  tablet.run<game::SetBlobFlag>("tablet", 1);
  // The phone's flag reaches the server first, so the tablet syncs with an unsent change on top of
  // an outdated state. It has to take in "phone" without losing "tablet"; the phone then needs one
  // more pull for the reverse.
  push(phone);
  tablet.processor().SynchronizeAsync().value();
  phone.processor().PullAsync().value();
  expectServerAgrees(phone);
  expectServerAgrees(tablet);
  EXPECT_TRUE(phone.blob().Flags.ContainsKey("tablet"));
  EXPECT_TRUE(tablet.blob().Flags.ContainsKey("phone"));
}

// Paint is in no checksum. The connection breaks when the phone has sent its own and asks for the tablet's.
TEST_F(GameServers, SendNewPaintToADeviceThatWasAway) {
  push(phone);
  tablet.processor().PullAsync().value();
  // The indices are taken once, from the phone, and used for both devices, so that they mean the
  // same tiles on each. Two tiles that aren't empty are needed, or at() throws.
  std::vector<int32_t> tiles;
  for (const auto& [index, tile] : phone.blob().Cities["0"]->TileDict) {
    if (!tile->IsEmptyPlot()) tiles.push_back(index);
  }
  const auto paint = [&](kit::Device& device, int tile, const char* palette) {
    const game::TileCoordinates coordinates(tiles.at(tile));
    device.run<game::PaintBuilding>("0", coordinates.x, coordinates.y, palette);
  };
  for (const char* palette : {"red", "blue"}) {
    SCOPED_TRACE(palette);
    paint(tablet, 0, palette);
    tablet.processor().SynchronizeAsync().value();
    paint(phone, 1, palette);
    // Only the first request goes through: the phone's own paint arrives, but the pull fails, so
    // the phone doesn't learn of the tablet's paint yet.
    link.nextFault = [calls = 0]() mutable {
      return calls++ == 0 ? kit::Link::Fault::None : kit::Link::Fault::Offline;
    };
    phone.processor().SynchronizeAsync().value();
    link.nextFault = [] { return kit::Link::Fault::None; };
    if (palette == std::string_view("blue")) {  // this time it sends more before it asks again
      addMarker(phone);
      EXPECT_EQ(push(phone), PushResultType::PushedAllChanges);
    }
    phone.processor().PullAsync().value();
    // The phone itself paints only tiles[1], so this palette can have come only from the tablet.
    // The second round uses another colour, so that "red" left over from the first can't pass for
    // it.
    EXPECT_EQ(phone.blob().Cities["0"]->TileDict[tiles[0]]->PaletteId, palette);
  }
}

TEST_F(GameServers, NeverWipeACityForASecondNewPlayer) {
  phone.run<game::SetBlobFlag>("intro", 1);
  push(phone);
  createPlayer(tablet);  // started offline
  tablet.run<game::SetBlobFlag>("tablet", 1);
  tablet.processor().SynchronizeAsync().value();
  expectServerAgrees(tablet);
  // "intro" belongs to the city that was there first, and "tablet" was set on the tablet's own new
  // city. Having both shows that the old city was kept and the later action was done on it.
  EXPECT_TRUE(tablet.blob().Flags.ContainsKey("intro"));
  EXPECT_TRUE(tablet.blob().Flags.ContainsKey("tablet"));
}

// Changes the save, and fails only after that.
struct BrokenAction : game::Transaction {
  base::Task<game::TransactionResultPtr> ProcessAsync(game::OperationContext& operation) override {
    operation.BlobContext().GetPrimaryPlayerBlobOrThrow().SetFlag("half", 1);
    throw base::NotFound("the other half");
    // Never reached, but it makes this function a coroutine. Without it the exception would leave
    // the call itself instead of passing through the task.
    co_return nullptr;
  }
  game::ProgressLossInfo GetProgressLossInfo(const game::TransactionResult&) const override { return {}; }
};

// Needs a service that may be down.
struct AskingAction : game::Transaction {
  explicit AskingAction(const bool& isDown) : isDown(isDown) {}
  base::Task<game::TransactionResultPtr> ProcessAsync(game::OperationContext&) override {
    co_return std::make_shared<game::TransactionResult>(isDown ? ServiceNotResponding : Success);
  }
  game::ProgressLossInfo GetProgressLossInfo(const game::TransactionResult&) const override { return {}; }
  // A reference, so that the test can bring the service back between two attempts with the same
  // action object. The bool must outlive the action.
  const bool& isDown;
};

TEST_F(GameServers, SettleNothingWhileAServiceIsDown) {
  push(phone);
  bool isDown = true;
  game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
  args.Batch->Guid = base::Guid::random();
  args.DeviceId = 1001;
  args.Batch->Transactions = {std::make_shared<game::SetBlobFlag>("before", 1), std::make_shared<AskingAction>(isDown),
                              std::make_shared<game::SetBlobFlag>("after", 1)};
  // Searches the save as plain text, so the flag names must not occur in it for another reason.
  const auto isStored = [&](const char* flag) {
    return players.readSave(player).BlobText->find(flag) != std::string::npos;
  };
  // "before" would succeed by itself, but the action after it can't be judged yet. The whole batch
  // must be dropped, not just the part from there on.
  EXPECT_EQ(server.batch(player, args).ResultType, game::BatchResultType::Exception);
  EXPECT_FALSE(isStored("before"));
  isDown = false;  // the device sends the same batch again
  // The Guid and the actions are those of the failed attempt, yet all three get a result now: a
  // batch that ended in Exception must not count as settled.
  EXPECT_EQ(server.batch(player, args).TransactionResults.size(), 3u);
  EXPECT_TRUE(isStored("before") && isStored("after"));
}

TEST_F(GameServers, RefuseWhatDevicesMustNotDo) {
  phone.run<game::SetBlobFlag>("intro", 1);
  push(phone);
  const sdk::Pid host{20000000002};
  addCityFor(host);
  const auto visit = std::make_shared<game::VisitCity>(host.Value(), "0", 7,
                                                       std::vector<game::VisitCityAction>{{4, -2, "like"}}, 0, now());
  const auto income = [&](const char* currency) {
    return std::make_shared<game::SetCityCurrencyPerHour>("0", std::vector<game::CurrencyPair>{{currency, 5}}, now());
  };
  const auto collected = [&](const char* currency) {
    return std::make_shared<game::CollectCityCurrency>("0", game::CollectCityCurrency::CollectReason::NORMAL,
                                                       std::vector<game::CurrencyPair>{{currency, 5}}, now());
  };
  // Refused actions stand between accepted ones, so the server must go on with the batch after
  // each refusal.
  const std::pair<game::TransactionPtr, game::TransactionResultType> actions[] = {
      {visit, Success},
      {std::make_shared<game::CheatInventoryItem>("Coin", 5000), CheatsNotAllowed},
      {std::make_shared<game::NewPlayer>(false), BlobAlreadyInitialized},
      {std::make_shared<game::GrantPurchasedGoods>("p1", "pack1", "play", now()), InvalidPurchase},
      {income("Coin"), Success},
      {income("Marker"), UnrecoverableError},
      {collected("Coin"), Success},
      {collected("gold"), UnrecoverableError},
      {std::make_shared<BrokenAction>(), UnrecoverableError}};
  game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
  args.Batch->Guid = base::Guid::random();
  args.DeviceId = 1001;
  for (const auto& [action, result] : actions) args.Batch->Transactions.push_back(action);
  // A visit is written to a blob of the host, apart from the visitor's save. One can therefore be
  // stored without the other, which the full disk below tries to provoke.
  const auto visits = [&] {
    return players.readBlob(host, sdk::BlobType::Append, game::VisitText::BlobName("0", game::VisitText::Week(now())));
  };
  {
    // The block limits how long the disk is full, so the second attempt finds room again.
    const kit::FullDisk full(1000);  // enough for the visit, but not for the save
    EXPECT_THROW(server.batch(player, args), base::IoError);
  }
  EXPECT_FALSE(visits()) << "the host sees a visit that the server has forgotten";
  const game::BatchResult result = server.batch(player, args);
  // One refused action is enough for this result, but the accepted ones still count. Each action
  // has its own result at the same index.
  EXPECT_EQ(result.ResultType, game::BatchResultType::TransactionFailure);
  for (size_t i = 0; i < std::size(actions); ++i)
    EXPECT_EQ(result.TransactionResults.at(i)->ResultType, actions[i].second) << i;
  EXPECT_THAT(*players.readSave(player).BlobText, testing::HasSubstr("intro")) << "the city is still there";
  // BrokenAction had set this flag before it threw. Its change must be undone alone, while the
  // rest of the batch is kept.
  EXPECT_THAT(*players.readSave(player).BlobText, testing::Not(testing::HasSubstr("half")));
  EXPECT_EQ(visits().value().Text, "~1|7|1|20000000001|4,-2,like") << "only once, although the batch was tried twice";
}

TEST_F(GameServers, KeepSavesThatDevelopersShare) {
  push(phone);
  // A second server on the same players, this time with cheats allowed. What it writes can
  // therefore be read through players below.
  GameServer open(players, definitions, {.seedCitizens = false, .allowCheats = true});
  const auto run = [&](int64_t playerId, const game::TransactionPtr& cheat) {
    game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
    // A new Guid for each call, so that no batch can pass for a repeated one.
    args.Batch->Guid = base::Guid::random();
    args.Batch->Transactions = {cheat};
    args.DeviceId = 1001;
    return open.batch(sdk::Pid(playerId), args).TransactionResults.at(0);
  };
  EXPECT_TRUE(run(player.Value(), std::make_shared<game::CheatSaveSharedBlob>("my town"))->IsSuccess());
  // The blank in "my town" has become an underscore, so the shared save is loaded, and listed
  // below, as "my_town".
  EXPECT_TRUE(run(20000000002, std::make_shared<game::CheatLoadSharedBlob>("my_town"))->IsSuccess());
  EXPECT_THAT(*players.readSave(sdk::Pid(20000000002)).BlobText, testing::HasSubstr("\"Coin\":300"));
  const auto blobList = std::dynamic_pointer_cast<game::GetSharedBlobListTransactionResult>(
      run(player.Value(), std::make_shared<game::CheatGetSharedBlobList>()));
  EXPECT_EQ(blobList->SharedBlobList->ToString(), "my_town");
  const std::string save = players.readSave(player).BlobText.value();
  EXPECT_TRUE(run(20000000003, std::make_shared<game::CheatSetBlob>(save))->IsSuccess()) << "a save is a long text";
}

TEST_F(GameServers, SendTheFirstCitizensIntoANewCity) {
  // Uses the default options, in which the server seeds citizens.
  GameServer kind(players, definitions, {});
  for (const bool together : {true, false}) {  // player and city, in one batch
    // The bool counts as 0 or 1: the first round uses 20000000008, the second 20000000007. So the
    // second round doesn't meet the city of the first.
    const sdk::Pid player(int64_t{20000000007} + together);
    kit::Link toKind(kind, player);
    kit::Device device(toKind, *definitions.get({}, {}), player, 7);
    device.expressions = &expressions;
    device.start();
    device.run<game::NewPlayer>(true);
    if (!together) device.processor().SynchronizeAsync().value();
    device.run<game::NewCity>("0", now());
    const game::SyncResult synced = device.processor().SynchronizeAsync().value();
    // The server adds citizens that the device doesn't know of, so the first push can't simply
    // agree. The same sync has to fetch them, and a further pull finds nothing new.
    EXPECT_EQ(synced.Iterations[0].Push.ResultType, PushResultType::HandledCASMismatch)
        << synced.Iterations[0].Push.ToString();
    EXPECT_EQ(device.blob().Citizens.Count(), 16);
    EXPECT_EQ(device.processor().PullAsync().value().ResultType, PullResultType::AlreadyInSync);
  }
}

}  // namespace
}  // namespace backend
