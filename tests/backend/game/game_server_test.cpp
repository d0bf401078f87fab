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
#include "tests/kit/line/world.h"

namespace backend {
namespace {

using game::PullResultType;
using game::PushResultType;
using enum game::TransactionResultType;

class GameServers : public testing::Test, protected kit::World {
 protected:
  GameServers() : World({.seedCitizens = false}) {
    Begin(Phone);
    Phone.Processor().PullAsync().value();  // the server has no save, so this one may be sent
  }
  static PushResultType push(kit::Device& device) { return device.Processor().PushAsync().value().ResultType; }
  void expectSame(kit::Device& device) { EXPECT_EQ(device.Blob().ComputeChecksum(), StoredChecksum()); }
};

TEST_F(GameServers, AgreeWithTheDeviceToTheBit) {
  EXPECT_EQ(push(Phone), PushResultType::PushedAllChanges);
  expectSame(Phone);
  EXPECT_EQ(Phone.Do<game::SetBlobFlag>("intro", 1)->ResultType, Success);
  EXPECT_EQ(push(Phone), PushResultType::PushedAllChanges);
  EXPECT_EQ(Phone.Processor().PullAsync().value().ResultType, PullResultType::AlreadyInSync);
  expectSame(Phone);
}

TEST_F(GameServers, SettleABatchOnceThoughItsAnswerIsLost) {
  push(Phone);
  Phone.Do<game::SetBlobFlag>("intro", 1);
  auto trouble = kit::Line::Trouble::AnswerLost;
  Line.Next = [&] { return std::exchange(trouble, kit::Line::Trouble::None); };
  EXPECT_EQ(push(Phone), PushResultType::Exception);
  const int64_t cas = Players.save(Player).Cas;
  Phone.Kill();
  Phone.Start();
  Phone.Do<game::SetBlobFlag>("second", 1);  // must not join the batch that the server already has
  EXPECT_EQ(push(Phone), PushResultType::PushedAllChanges);
  EXPECT_EQ(Players.save(Player).Cas, cas + 1);
  expectSame(Phone);
}

// After a long time offline, the phone dies while it sends everything.
TEST_F(GameServers, SettleManyBatchesOnceEvenIfTheDeviceIsKilledWhileSending) {
  push(Phone);
  Phone.Processor().Batcher.MaxTransactionsPerBatch = 1;
  constexpr int kBatches = 150;
  for (int i = 0; i < kBatches; ++i) Mark(Phone);
  std::map<std::string, std::string> left;
  int sent = 0;
  Line.Next = [&] {
    if (++sent == kBatches) {
      for (const std::string& name : base::listFiles(Phone.Folder.path()))
        left[name] = base::readFile(Phone.Folder.file(name));
    }
    return kit::Line::Trouble::None;
  };
  push(Phone);
  Phone.Kill();
  for (const auto& [name, bytes] : left) base::writeFile(Phone.Folder.file(name), bytes);
  Phone.Start();
  Phone.Processor().PullAsync().value();
  EXPECT_EQ(MarksOf(Phone), kBatches);
}

TEST_F(GameServers, BringTwoDevicesTogether) {
  push(Phone);
  EXPECT_EQ(Tablet.Processor().PullAsync().value().ResultType, PullResultType::FastForward);
  Phone.Do<game::SetBlobFlag>("phone", 1);
  Tablet.Do<game::SetBlobFlag>("tablet", 1);
  push(Phone);
  Tablet.Processor().SynchronizeAsync().value();
  Phone.Processor().PullAsync().value();
  expectSame(Phone);
  expectSame(Tablet);
  EXPECT_TRUE(Phone.Blob().Flags.ContainsKey("tablet"));
  EXPECT_TRUE(Tablet.Blob().Flags.ContainsKey("phone"));
}

// Paint is in no checksum. The connection breaks when the phone has sent its own and asks for the tablet's.
TEST_F(GameServers, SendNewPaintToADeviceThatWasAway) {
  push(Phone);
  Tablet.Processor().PullAsync().value();
  std::vector<int32_t> tiles;
  for (const auto& [index, tile] : Phone.Blob().Cities["0"]->TileDict) {
    if (!tile->IsEmptyPlot()) tiles.push_back(index);
  }
  const auto paint = [&](kit::Device& device, int tile, const char* palette) {
    const game::TileCoordinates at(tiles.at(tile));
    device.Do<game::PaintBuilding>("0", at.x, at.y, palette);
  };
  for (const char* palette : {"red", "blue"}) {
    SCOPED_TRACE(palette);
    paint(Tablet, 0, palette);
    Tablet.Processor().SynchronizeAsync().value();
    paint(Phone, 1, palette);
    Line.Next = [calls = 0]() mutable { return calls++ == 0 ? kit::Line::Trouble::None : kit::Line::Trouble::Down; };
    Phone.Processor().SynchronizeAsync().value();
    Line.Next = [] { return kit::Line::Trouble::None; };
    if (palette == std::string_view("blue")) {  // this time it sends more before it asks again
      Mark(Phone);
      EXPECT_EQ(push(Phone), PushResultType::PushedAllChanges);
    }
    Phone.Processor().PullAsync().value();
    EXPECT_EQ(Phone.Blob().Cities["0"]->TileDict[tiles[0]]->PaletteId, palette);
  }
}

TEST_F(GameServers, NeverWipeACityForASecondNewPlayer) {
  Phone.Do<game::SetBlobFlag>("intro", 1);
  push(Phone);
  Begin(Tablet);  // started offline
  Tablet.Do<game::SetBlobFlag>("tablet", 1);
  Tablet.Processor().SynchronizeAsync().value();
  expectSame(Tablet);
  EXPECT_TRUE(Tablet.Blob().Flags.ContainsKey("intro"));
  EXPECT_TRUE(Tablet.Blob().Flags.ContainsKey("tablet"));
}

// Changes the save, and fails only after that.
struct BrokenAction : game::Transaction {
  base::Task<game::TransactionResultPtr> ProcessAsync(game::OperationContext& operation) override {
    operation.BlobContext().GetPrimaryPlayerBlobOrThrow().SetFlag("half", 1);
    throw base::NotFound("the other half");
    co_return nullptr;
  }
  game::ProgressLossInfo GetProgressLossInfo(const game::TransactionResult&) const override { return {}; }
};

TEST_F(GameServers, RefuseWhatDevicesMustNotDo) {
  Phone.Do<game::SetBlobFlag>("intro", 1);
  push(Phone);
  const sdk::Pid host{20000000002};
  Settle(host);
  const auto visit = std::make_shared<game::VisitCity>(host.Value(), "0", 7,
                                                       std::vector<game::VisitCityAction>{{4, -2, "like"}}, 0, Now());
  const auto income = [&](const char* currency) {
    return std::make_shared<game::SetCityCurrencyPerHour>("0", std::vector<game::CurrencyPair>{{currency, 5}}, Now());
  };
  const auto collected = [&](const char* currency) {
    return std::make_shared<game::CollectCityCurrency>("0", game::CollectCityCurrency::CollectReason::NORMAL,
                                                       std::vector<game::CurrencyPair>{{currency, 5}}, Now());
  };
  const std::pair<game::TransactionPtr, game::TransactionResultType> actions[] = {
      {visit, Success},
      {std::make_shared<game::CheatInventoryItem>("Coin", 5000), CheatsNotAllowed},
      {std::make_shared<game::NewPlayer>(false), BlobAlreadyInitialized},
      {std::make_shared<game::GrantPurchasedGoods>("p1", "pack1", "play", Now()), InvalidPurchase},
      {income("Coin"), Success},
      {income("Marker"), UnrecoverableError},
      {collected("Coin"), Success},
      {collected("gold"), UnrecoverableError},
      {std::make_shared<BrokenAction>(), UnrecoverableError}};
  game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
  args.Batch->Guid = base::Guid::random();
  args.DeviceId = 1001;
  for (const auto& [action, result] : actions) args.Batch->Transactions.push_back(action);
  const game::BatchResult result = Server.Batch(Player, args);
  EXPECT_EQ(result.ResultType, game::BatchResultType::TransactionFailure);
  for (size_t i = 0; i < std::size(actions); ++i)
    EXPECT_EQ(result.TransactionResults.at(i)->ResultType, actions[i].second) << i;
  EXPECT_NE(Players.save(Player).User->find("intro"), std::string::npos) << "the city is still there";
  EXPECT_EQ(Players.save(Player).User->find("half"), std::string::npos);
  const auto visits =
      Players.blob(host, sdk::BlobType::Append, game::VisitText::BlobName("0", game::VisitText::Week(Now())));
  EXPECT_EQ(visits.value().Text, "~1|7|1|20000000001|4,-2,like") << "only once, although the batch was tried twice";
}

TEST_F(GameServers, KeepSavesThatDevelopersShare) {
  push(Phone);
  GameServer open(Players, Shelf, {.seedCitizens = false, .allowCheats = true});
  const auto run = [&](int64_t who, const game::TransactionPtr& cheat) {
    game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
    args.Batch->Guid = base::Guid::random();
    args.Batch->Transactions = {cheat};
    args.DeviceId = 1001;
    return open.Batch(sdk::Pid(who), args).TransactionResults.at(0);
  };
  EXPECT_TRUE(run(Player.Value(), std::make_shared<game::CheatSaveSharedBlob>("my town"))->IsSuccess());
  EXPECT_TRUE(run(20000000002, std::make_shared<game::CheatLoadSharedBlob>("my_town"))->IsSuccess());
  EXPECT_TRUE(Players.save(sdk::Pid(20000000002)).User->find("\"Coin\":300") != std::string::npos);
  const auto listed = std::dynamic_pointer_cast<game::GetSharedBlobListTransactionResult>(
      run(Player.Value(), std::make_shared<game::CheatGetSharedBlobList>()));
  EXPECT_EQ(listed->SharedBlobList->ToString(), "my_town");
  const std::string save = Players.save(Player).User.value();
  EXPECT_TRUE(run(20000000003, std::make_shared<game::CheatSetBlob>(save))->IsSuccess()) << "a save is a long text";
}

TEST_F(GameServers, SendTheFirstCitizensIntoANewCity) {
  GameServer kind(Players, Shelf, {});
  for (const bool together : {true, false}) {  // player and city, in one batch
    const sdk::Pid player(int64_t{20000000007} + together);
    kit::Line toKind(kind, player);
    kit::Device device(toKind, *Shelf.Get({}, {}), player, 7);
    device.Expressions = &Expressions;
    device.Start();
    device.Do<game::NewPlayer>(true);
    if (!together) device.Processor().SynchronizeAsync().value();
    device.Do<game::NewCity>("0", Now());
    const game::SyncResult synced = device.Processor().SynchronizeAsync().value();
    EXPECT_EQ(synced.Iterations[0].Push.ResultType, PushResultType::HandledCASMismatch)
        << synced.Iterations[0].Push.ToString();
    EXPECT_EQ(device.Blob().Citizens.Count(), 16);
    EXPECT_EQ(device.Processor().PullAsync().value().ResultType, PullResultType::AlreadyInSync);
  }
}

}  // namespace
}  // namespace backend
