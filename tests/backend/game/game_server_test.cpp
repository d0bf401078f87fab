#include "backend/game/game_server.h"

#include <gtest/gtest.h>

#include "base/tasks/clock.h"
#include "game/data/expressions/simple_functions.h"
#include "game/transactions/actions/cheat_grants.h"
#include "game/transactions/actions/cheat_saves.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/actions/new_city.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/actions/registry.h"
#include "game/transactions/actions/set_blob_flag.h"
#include "game/transactions/actions/shared_blob_list.h"
#include "tests/kit/device/device.h"
#include "tests/kit/line/line.h"

namespace backend {
namespace {

using game::PullResultType;
using game::PushResultType;
using enum game::TransactionResultType;

class GameServers : public testing::Test {
 protected:
  static void SetUpTestSuite() { game::registerActions(); }
  void SetUp() override {
    for (kit::Device* device : {&phone, &tablet}) {
      device->Expressions = &expressions;
      device->Start();
    }
    game::TransactionExpressionFunctionRegistry::RegisterFunctions(*expressions.FunctionTable);
    begin(phone);
  }
  static base::OffsetDate now() { return base::OffsetDate::utc(base::utcNow()); }
  static void begin(kit::Device& device) {
    ASSERT_EQ(device.Do<game::NewPlayer>(true)->ResultType, Success);
    ASSERT_EQ(device.Do<game::NewCity>("0", now())->ResultType, Success);
  }
  PushResultType push(kit::Device& device) { return device.Processor().PushAsync().value().ResultType; }
  void expectSame(kit::Device& device) {
    game::PlayerBlob stored(player, device.Blob().protodb(), nullptr);
    stored.Deserialize(players.save(player).User, true);
    EXPECT_EQ(stored.ComputeChecksum(), device.Blob().ComputeChecksum());
  }

  const sdk::Pid player{20000000001};
  base::TempFolder folder;
  Players players{folder.path()};
  DefinitionsShelf shelf{folder.path(), kit::shippedDefinitions()};
  GameServer server{players, shelf, {.seedCitizens = false}};
  kit::Line line{server, player};
  game::ProtoExpressionBaseEvalContext expressions;
  kit::Device phone{line, shelf.Get({}, {}), player, 1001};
  kit::Device tablet{line, shelf.Get({}, {}), player, 1002};
};

TEST_F(GameServers, AgreeWithTheDeviceToTheBit) {
  EXPECT_EQ(push(phone), PushResultType::PushedAllChanges);
  expectSame(phone);
  EXPECT_EQ(phone.Do<game::SetBlobFlag>("intro", 1)->ResultType, Success);
  EXPECT_EQ(push(phone), PushResultType::PushedAllChanges);
  EXPECT_EQ(phone.Processor().PullAsync().value().ResultType, PullResultType::AlreadyInSync);
  expectSame(phone);
}

TEST_F(GameServers, SettleABatchOnceThoughItsAnswerIsLost) {
  push(phone);
  phone.Do<game::SetBlobFlag>("intro", 1);
  auto trouble = kit::Line::Trouble::AnswerLost;
  line.Next = [&] { return std::exchange(trouble, kit::Line::Trouble::None); };
  EXPECT_EQ(push(phone), PushResultType::Exception);
  const int64_t cas = players.save(player).Cas;
  phone.Kill();
  phone.Start();
  phone.Do<game::SetBlobFlag>("second", 1);  // must not join the batch that the server knows
  EXPECT_EQ(push(phone), PushResultType::PushedAllChanges);
  EXPECT_EQ(players.save(player).Cas, cas + 1);
  expectSame(phone);
}

TEST_F(GameServers, BringTwoDevicesTogether) {
  push(phone);
  EXPECT_EQ(tablet.Processor().PullAsync().value().ResultType, PullResultType::FastForward);
  phone.Do<game::SetBlobFlag>("phone", 1);
  tablet.Do<game::SetBlobFlag>("tablet", 1);
  push(phone);
  tablet.Processor().SynchronizeAsync().value();
  phone.Processor().PullAsync().value();
  expectSame(phone);
  expectSame(tablet);
  EXPECT_TRUE(phone.Blob().Flags.ContainsKey("tablet"));
  EXPECT_TRUE(tablet.Blob().Flags.ContainsKey("phone"));
}

TEST_F(GameServers, NeverWipeACityForASecondNewPlayer) {
  phone.Do<game::SetBlobFlag>("intro", 1);
  push(phone);
  begin(tablet);  // started offline
  tablet.Do<game::SetBlobFlag>("tablet", 1);
  tablet.Processor().SynchronizeAsync().value();
  expectSame(tablet);
  EXPECT_TRUE(tablet.Blob().Flags.ContainsKey("intro"));
  EXPECT_TRUE(tablet.Blob().Flags.ContainsKey("tablet"));
}

TEST_F(GameServers, RefuseCheatsWhateverTheDeviceSays) {
  const auto cheat = std::make_shared<game::CheatInventoryItem>("Coin", 5000);
  game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
  args.Batch->Guid = base::Guid::random();
  args.Batch->Transactions = {cheat};
  args.DeviceId = 1001;
  const game::BatchResult result = server.Batch(player, args);
  EXPECT_EQ(result.ResultType, game::BatchResultType::TransactionFailure);
  EXPECT_EQ(result.TransactionResults.at(0)->ResultType, CheatsNotAllowed);
}

TEST_F(GameServers, KeepSavesThatDevelopersShare) {
  push(phone);
  GameServer open(players, shelf, {.seedCitizens = false, .allowCheats = true});
  const auto run = [&](int64_t who, const game::TransactionPtr& cheat) {
    game::BatchEndpointArgs args{std::make_shared<game::TransactionBatch>()};
    args.Batch->Guid = base::Guid::random();
    args.Batch->Transactions = {cheat};
    args.DeviceId = 1001;
    return open.Batch(sdk::Pid(who), args).TransactionResults.at(0);
  };
  EXPECT_TRUE(run(player.Value(), std::make_shared<game::CheatSaveSharedBlob>("my town"))->IsSuccess());
  EXPECT_TRUE(run(20000000002, std::make_shared<game::CheatLoadSharedBlob>("my_town"))->IsSuccess());
  EXPECT_TRUE(players.save(sdk::Pid(20000000002)).User->find("\"Coin\":300") != std::string::npos);
  const auto listed = std::dynamic_pointer_cast<game::GetSharedBlobListTransactionResult>(
      run(player.Value(), std::make_shared<game::CheatGetSharedBlobList>()));
  EXPECT_EQ(listed->SharedBlobList->ToString(), "my_town");
}

TEST_F(GameServers, SendTheFirstCitizensIntoANewCity) {
  GameServer kind(players, shelf, {});
  kit::Line toKind(kind, sdk::Pid(20000000007));
  kit::Device device(toKind, shelf.Get({}, {}), sdk::Pid(20000000007), 7);
  device.Expressions = &expressions;
  device.Start();
  begin(device);
  const game::SyncResult synced = device.Processor().SynchronizeAsync().value();
  EXPECT_EQ(synced.Iterations[0].Push.ResultType, PushResultType::HandledCASMismatch);
  EXPECT_EQ(device.Blob().Citizens.Count(), 4);
  EXPECT_EQ(device.Processor().PullAsync().value().ResultType, PullResultType::AlreadyInSync);
}

}  // namespace
}  // namespace backend
