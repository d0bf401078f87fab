// From the simulated store through the payments service to the game server and back.
#include "game/account/purchased_goods.h"

#include <gtest/gtest.h>

#include "backend/services/table.h"
#include "base/tasks/clock.h"
#include "game/account/client_packages.h"
#include "game/data/definitions/proto_database_file.h"
#include "game/data/expressions/simple_functions.h"
#include "game/data/records/loot.h"
#include "game/data/records/register_records.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/actions/grant_purchased_goods.h"
#include "game/transactions/actions/new_player.h"
#include "game/transactions/actions/registry.h"
#include "game/transactions/remote/service_client_endpoint_caller.h"
#include "sdk/services/payments/purchaser/purchaser.h"
#include "tests/kit/connection/connection.h"
#include "tests/kit/device/device.h"
#include "tests/kit/game_server/game_calls.h"
#include "tests/kit/game_server/link.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace game {
namespace {

using namespace sdk::payments;

constexpr const char* kPack = "com.example.city.pack1";

// Holds what outlives a single run of the game: the content, the server, the connection and the
// device. A test starts and ends Game objects on top of it, so it can close the game in the middle
// of a purchase and open it again with the same save and store.
class BoughtGoods : public testing::Test {
 protected:
  BoughtGoods() {
    RegisterRecords();
    RegisterActions();
    // The shipped content, and something to buy.
    auto content = GeneratedSerializer::Deserialize<ProtoDatabaseFile>(base::readFile(kit::shippedDefinitions()));
    const auto chest = std::make_shared<ProtoChestLootTable>();
    chest->FixedDrops.resize(1);
    chest->FixedDrops[0].ItemName = "gold";
    chest->FixedDrops[0].Amount = 50;
    content.Data.set("chest_gold", chest);
    // The product joins the two ends: its code is the last part of the id in kPack, and its grant
    // is the chest above, so one purchase is worth 50 gold.
    const auto product = std::make_shared<ProtoInAppPurchase>();
    product->ProductCode = "pack1";
    product->ChestGrantId = "chest_gold";
    content.Data.set("gold_pack", product);
    const std::string file = folder_.file("content.protodb");
    base::writeFile(file, GeneratedSerializer::Serialize(content));
    // Device and server load the same file, so an action gives both of them the same goods.
    db_.LoadFile(file);
    backend_.emplace(backend::Options{.definitions = file, .allowCheats = true}, backend::allServices());
    // The token must be allowed before the login below, and this is done on the server's own loop.
    backend_->loop().call([&] { backend_->tokens().allow("anna", anna_.ToString()); });
    connection_.emplace(backend_->url(), ClientPackages::AppId);
    connection_->login("anna", anna_);
    server_.emplace(connection_->client, ClientPackages::BaseEndpointURL);
    device_.emplace(*server_, db_, anna_, 1001);
    TransactionExpressionFunctionRegistry::RegisterFunctions(*expressions_.FunctionTable);
    device_->expressions = &expressions_;
  }

  // One run of the game, from start to end.
  struct Game {
    // Uses the fixture's device and folder, so a second such Game in a test finds what the store
    // left unfinished in the first.
    explicit Game(BoughtGoods& test) : Game(test, *test.device_, test.folder_) {}
    Game(BoughtGoods& test, kit::Device& device, const base::TempFolder& folder) : device(device) {
      device.start();
      InAppPurchaseSettings settings;
      settings.Folder = folder.path();
      settings.AssetHost = "127.0.0.1:1";  // no server there
      settings.StoreOverride = Store::Simulator;
      purchaser.emplace(InAppPurchaser::Needs{.Client = test.connection_->client,
                                              .Web = test.connection_->web,
                                              .Settings = settings.Build(),
                                              .Count = [](const PurchaseCount&) {}});
      // Listens before the goods are connected, so that a purchase left from an earlier run is
      // counted however soon it finishes.
      finishedSubscription = purchaser->PurchaseFinished.on([this](const PurchaseEventArgs&) { ++finished; });
      goods.emplace(*purchaser, device.processor());
    }
    ~Game() {
      // In the reverse order of the constructor: the goods use the purchaser and the processor, so
      // they must go before both.
      goods.reset();
      purchaser.reset();
      device.kill();
    }
    kit::Device& device;
    std::optional<InAppPurchaser> purchaser;
    std::optional<PurchasedGoods> goods;
    int finished = 0;
    base::Subscription finishedSubscription;
  };
  template <class Until>
  void runUntil(Until until, kit::Place place = kit::Place::current()) {
    kit::waitUntil(
        until, [&] { connection_->step(); }, place);
  }
  void beginCity() {
    connection_->wait(device_->processor().CommitAsync(std::make_shared<NewPlayer>(true)));
    connection_->wait(device_->processor().SynchronizeAsync());
  }
  // The game has its goods, but the answer of the server is lost, so the store still reports the purchase.
  void buyWithoutAnswer(Game& game) {
    const int32_t before = purchaseCount();
    kit::loseNextVerdict(*backend_);
    sdk::LogExceptions(game.purchaser->Purchase(PurchaseRequest(kPack)));
    runUntil([&] { return purchaseCount() > before; });
    connection_->wait(device_->processor().GetSuspendStateAsync());  // waits for the sync whose answer was lost
  }
  int32_t purchaseCount() { return device_->blob().PurchaseHistory.Count(); }
  int32_t gold() { return device_->blob().GetInventoryAmount("gold"); }

  const sdk::Pid anna_{int64_t{20000000001}};
  const base::TempFolder folder_;
  ProtoDatabase db_;
  ProtoExpressionBaseEvalContext expressions_;
  // From the second on, each of these is built from the one above it. Members are destroyed from
  // the last to the first, so the device goes before its caller, and the connection before the
  // server.
  std::optional<backend::Backend> backend_;
  std::optional<kit::Connection> connection_;
  std::optional<ServiceClientEndpointCaller> server_;
  std::optional<kit::Device> device_;
};

TEST_F(BoughtGoods, AreGivenOnceAndFinishedWhenTheServerAgrees) {
  {
    Game game(*this);
    beginCity();
    buyWithoutAnswer(game);
    // Nothing marks the absence of an event, so the connection is stepped for a tenth of a second
    // to let a wrong finish show itself.
    for (const auto deadline = std::chrono::steady_clock::now() + std::chrono::milliseconds(100);
         std::chrono::steady_clock::now() < deadline;)
      connection_->step();
    ASSERT_EQ(game.finished, 0) << "as far as the game knows, the server has not received the purchase";
  }
  {
    Game game(*this);
    // The store reports the purchase again to the new run. It is already in the history, so it is
    // finished without being given a second time.
    runUntil([&] { return game.finished > 0; });
    EXPECT_EQ(purchaseCount(), 1);
    EXPECT_FALSE(device_->blob().GrantedChests.Contains("chest_gold"));
    EXPECT_EQ(gold(), 100) << "50 at the start, 50 bought";

    // Two at once: the second must not replace the first.
    for (int i = 0; i < 2; ++i) sdk::LogExceptions(game.purchaser->Purchase(PurchaseRequest(kPack)));
    // One finished above and two now make 3; the gold goes from 100 to 200 with 50 for each of the
    // two.
    runUntil([&] { return game.finished == 3; });
    EXPECT_EQ(gold(), 200);
    connection_->wait(device_->processor().SynchronizeAsync());
    EXPECT_EQ(gold(), 200) << "the server agrees";
    EXPECT_FALSE(device_->processor().Batcher.GetFirstTransaction());
  }
}

TEST_F(BoughtGoods, AreGivenWhenTheGameResumesIfTheServerRefusedThemAtFirst) {
  Game game(*this);
  beginCity();
  kit::refuseNextBatch(*backend_);
  sdk::LogRecorder log(sdk::LogLevel::Error);
  sdk::LogExceptions(game.purchaser->Purchase(PurchaseRequest(kPack)));
  // The logged error is the sign that the refusal has arrived. Only then is the purchase gone from
  // the save again, which the next check needs.
  runUntil([&] { return base::join(log.take(), "").find("cannot be granted") != std::string::npos; });
  EXPECT_EQ(purchaseCount(), 0);
  game.purchaser->OnResume();
  runUntil([&] { return game.finished == 1; });
  EXPECT_EQ(gold(), 100) << "50 at the start, 50 bought";
}

// The second phone buys before the server knows that the first one has opened its chest.
TEST_F(BoughtGoods, AreGivenTwiceIfTwoPhonesBuyThemInTheSameMinute) {
  Game phone(*this);
  beginCity();
  // Same player, but another device number and, below, another folder, so the two stores know
  // nothing of each other's purchases.
  kit::Device other(*server_, db_, anna_, 1002);
  other.expressions = &expressions_;
  const base::TempFolder folder;
  Game tablet(*this, other, folder);
  // The city was begun on the phone; the tablet must fetch it before it can buy.
  connection_->wait(other.processor().PullAsync(true));
  for (Game* game : {&phone, &tablet}) {
    sdk::LogExceptions(game->purchaser->Purchase(PurchaseRequest(kPack)));
    runUntil([&] { return game->finished == 1; });
  }
  // Two rounds are needed: in the first, the phone may synchronize before the tablet has sent its
  // purchase, so only the second surely brings it to the phone.
  for (int i = 0; i < 2; ++i) {
    for (kit::Device* device : {&*device_, &other}) {
      connection_->wait(device->processor().SynchronizeAsync());
      connection_->wait(device->processor().PullAsync(true));
    }
  }
  EXPECT_EQ(gold(), 150) << "50 at the start, twice 50 bought";
  EXPECT_EQ(other.blob().GetInventoryAmount("gold"), 150);
}

// Fifty more are bought elsewhere before the store can report the first five again.
TEST_F(BoughtGoods, AreNotGivenAgainOnceTheSaveNoLongerListsThem) {
  {
    Game game(*this);
    beginCity();
    for (int i = 0; i < 5; ++i) buyWithoutAnswer(game);
  }
  // Started without a Game, so there is no purchaser and the store cannot report anything while
  // the five purchases reach the server.
  device_->start();
  connection_->wait(device_->processor().SynchronizeAsync());
  device_->kill();
  kit::Device tablet(*server_, db_, anna_, 1002);
  tablet.expressions = &expressions_;
  tablet.start();
  connection_->wait(tablet.processor().PullAsync(true));
  for (int i = 0; i < 50; ++i) {
    // The ids differ, from "elsewhere 0" to "elsewhere 49", so none is taken for a repeat of
    // another.
    const auto purchase = std::make_shared<GrantPurchasedGoods>("elsewhere " + std::to_string(i), "pack1", "simulator",
                                                                base::offsetNow());
    EXPECT_TRUE(connection_->wait(tablet.processor().CommitAsync(purchase))->IsSuccess());
  }
  connection_->wait(tablet.processor().SynchronizeAsync());
  device_->start();
  connection_->wait(device_->processor().SynchronizeAsync());
  connection_->wait(device_->processor().PullAsync(true));
  device_->kill();
  Game game(*this);
  // The store now reports the first five again. They must be finished without more gold, which
  // leaves 50 + 5 * 50 + 50 * 50 = 2800.
  runUntil([&] { return game.finished == 5; });
  connection_->wait(device_->processor().SynchronizeAsync());
  EXPECT_EQ(gold(), 50 + 55 * 50) << "50 at the start, 55 times 50 bought";
}

}  // namespace
}  // namespace game
