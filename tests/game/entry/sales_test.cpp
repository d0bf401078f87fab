// Features that are switched off in the game, switched on: purchases, advertisements, and reports of experiments.
#include "game/account/sales.h"

#include <algorithm>

#include "game/shell/local_player_info.h"
#include "game/social/compliance/consent.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/bootstrap/feature_switches.h"
#include "sdk/bootstrap/sdk.h"
#include "sdk/core/json.h"
#include "sdk/core/native_plugins.h"
#include "sdk/services/payments/purchaser/package.h"
#include "tests/kit/start/served.h"

namespace game {
namespace {

using base::Value;

// Must equal the `product_id` in the stored catalog below, as the purchase asks for it by this
// name.
constexpr const char* kPouch = "com.example.city.gold_pouch";

// The phone's plugins, as far as they are called.
struct PhoneWithStore final : sdk::NativePlugins {
  // One type plays all classes and objects of the phone: it notes the name of each called method
  // in the phone's list and returns an empty value. It holds a plain reference, so the phone has
  // to outlive it.
  struct Thing final : sdk::NativeObject {
    explicit Thing(PhoneWithStore& phone) : phone(phone) {}
    sdk::NativeValue Call(const std::string& method, const sdk::NativeArguments&) override {
      phone.calledMethods.push_back(method);
      return {};
    }
    PhoneWithStore& phone;
  };
  sdk::NativeObjectPtr Create(const std::string&, const sdk::NativeArguments&) override {
    return std::make_shared<Thing>(*this);
  }
  sdk::NativeObjectPtr Class(const std::string&) override { return std::make_shared<Thing>(*this); }
  // Counts the calls named "start" on whichever object; the test takes them as the sign that
  // advertisements have begun.
  int startCount() const { return static_cast<int>(std::count(calledMethods.begin(), calledMethods.end(), "start")); }
  std::vector<std::string> calledMethods;
};

// Members are initialised in the order of their declaration: the folder, the experiments file in
// it, the services that are given this file, and the game that needs their address. The
// constructor's body then sets the global switches before a test begins to play.
class Selling : public testing::Test {
 protected:
  Selling() {
    sdk::FeaturesEnabledSwitch::Current().AbexEnabled = true;
    engine::openPreferences(game.player.file("preferences.json"));
    sdk::NativePlugins::SetCurrent(phone);
    // The offer as the last run stored it, since the publisher's own address doesn't answer.
    const char* item = R"({"product_code":"gold_pouch","product_id":"com.example.city.gold_pouch","name":"Gold",)";
    base::makeFolder(game.player.file("IAP"));
    // `item` ends with a comma and its brace still open, so it can begin both the offer and the
    // `catalog_info` nested in it; the last line closes both. The test counts on the 100 gold
    // given here.
    base::writeFile(game.player.file("IAP/cachedCatalog.json"),
                    R"({"timestamp":1700000000,"catalog":[)" + std::string(item) +
                        R"("currency":"EUR","price_amount":2.5,"adjustments":{"gold":100},"catalog_info":)" + item +
                        R"("usd_amount":1.99,"adjustments":{"gold":100}}}]})");
    sdk::payments::InAppPurchaseSettings shop;
    shop.StoreOverride = sdk::payments::Store::Simulator;
    shop.GameVersion = shop.ClientSharedKey = "1";
    shop.AssetHost = "127.0.0.1:1";
    shop.Folder = game.player.path();
    Sales::Current() = {shop.Build(), true};
  }
  // The game ends first, while its shop and phone are still set. Then the globals are reset, so
  // that later tests don't find purchases switched on. The services are a member and outlive this
  // body.
  ~Selling() override {
    game.end();
    Sales::Current() = {};
    sdk::FeaturesEnabledSwitch::Current() = {};
    sdk::NativePlugins::SetCurrent(nullptr);
    engine::openPreferences({});
  }

  static int32_t gold() { return ModelRoot::Instance().LocalPlayerInfo->Blob.GetInventoryAmount("gold"); }
  // The number of events that contain all of these words.
  int countEventsWith(std::initializer_list<const char*> words) {
    // The words are sought in the event's JSON text, so one given with its quotes, like "payment",
    // matches only as a whole string.
    int events = 0;
    for (const Value& event : backend.received("tracking")) {
      const std::string text = sdk::Json::Serialize(event);
      events += std::all_of(words.begin(), words.end(),
                            [&](const char* word) { return text.find(word) != std::string::npos; });
    }
    return events;
  }

  const std::shared_ptr<PhoneWithStore> phone = std::make_shared<PhoneWithStore>();
  const base::TempFolder folder;
  const std::string experiments = [this] {
    base::writeFile(folder.file("experiments.json"), R"({"road_price":{"variants":["cheap"]}})");
    return folder.file("experiments.json");
  }();
  backend::Backend backend{{.definitions = kit::shippedDefinitions(), .allowCheats = true, .experiments = experiments},
                           backend::allServices()};
  kit::Start game{backend.address()};
};

TEST_F(Selling, APurchaseIsGivenAndReportedOnce) {
  game.acceptedTerms = false;
  const ModelRoot& root = game.play();
  game.run([&] { return root.ClientPackages->LoggedIn.Value(); });
  game.stage.frames(200);
  EXPECT_EQ(phone->startCount(), 0) << "the player has not agreed to advertisements";
  EXPECT_TRUE(backend.received("tracking").empty());

  base::Task<bool> accepting = AcceptTerms(*root.TransactionProcessor);
  game.run([&] { return accepting.ended() && phone->startCount() == 1; });
  const int32_t before = gold();
  sdk::payments::InAppPurchaser& purchaser = *root.ClientPackages->Sdk().Payments()->InAppPurchaser();
  std::string order;
  const auto finished = purchaser.PurchaseFinished.on(
      [&](const sdk::payments::PurchaseEventArgs& bought) { order = bought.Transaction.TransactionId(); });
  sdk::LogExceptions(purchaser.Purchase(sdk::payments::PurchaseRequest(kPouch)));
  // Waits for both the event and the gold, without relying on which comes first.
  game.run([&] { return !order.empty() && gold() > before; });
  EXPECT_EQ(gold(), before + 100);
  const auto isSettled = [&] {
    return countEventsWith({"\"payment\"", order.c_str()}) > 0 && countEventsWith({"finishPurchase", "completed"}) > 0;
  };
  // The reports must be in before the restart. Otherwise one that arrives in the second run could
  // be the belated first and not a repetition.
  game.run(isSettled);
  game.run([&] { return !backend.received("experiments").empty(); });

  game.play();
  game.run([&] { return ModelRoot::Instance().ClientPackages->LoggedIn.Value(); });
  // Leaves time for a second gift or report to show up, if the new run were to repeat the
  // purchase.
  game.stage.frames(200);
  EXPECT_EQ(gold(), before + 100) << "the purchase must survive a restart";
  EXPECT_EQ(countEventsWith({"\"payment\"", order.c_str()}), 1);
  EXPECT_EQ(countEventsWith({"finishPurchase", "completed"}), 1);
  EXPECT_EQ(phone->startCount(), 2);
  // Waits for at least two and then expects exactly two, so that a surplus report fails as well as
  // a missing one.
  game.run([&] { return backend.received("experiments").size() >= 2; });
  EXPECT_EQ(backend.received("experiments").size(), 2u) << "once per run";
}

}  // namespace
}  // namespace game
