#include <gtest/gtest.h>
#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

#include "backend/services/table.h"
#include "base/io/files.h"
#include "base/io/http.h"
#include "base/tasks/clock.h"
#include "engine/device/facts.h"
#include "sdk/services/payments/purchaser/purchaser.h"
#include "sdk/services/payments/stores/simulation_store.h"
#include "sdk/services/payments/validation/receipt_lookup.h"
#include "tests/kit/connection/connection.h"
#include "tests/kit/web_server.h"
#include "tests/sdk/services/payments/shop.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk::payments {
namespace {

using base::Value;

constexpr const char* kGems = "com.example.gems.pack1";

// Builds a catalogue of one product. Its digest is made with the same key that the fixture sets as
// the shared key, and the two have to change together.
std::string catalogue() {
  const Value list = Value::list({Value::map({{"product_code", "pack1"},
                                              {"name", "Gems"},
                                              {"usd_amount", 1.99},
                                              {"product_id", kGems},
                                              {"adjustments", Value::map({{"gems", 100}})}})});
  return Json::Serialize(
      Value::map({{"digest", CatalogDigestOf(list, "sealed")}, {"generatedTimestamp", 1700000000}, {"catalog", list}}));
}

// A third-party store that has already sold whatever it is asked for.
struct StandIn final : StoreBase {
  using StoreBase::StoreBase;
  // Keeps requests in a set, so repeated ones show up once. A test that waits for the same request
  // again has to clear the set first.
  Task<Result<>> noteRequest(const std::string& request) {
    heardRequests.insert(request);
    return base::finished(Result<>::Success());
  }
  Task<Result<>> Initialize() override { return base::finished(Result<>::Success()); }
  Task<StoreProductsResult> FetchProducts(std::vector<std::string>) override {
    return base::cancelled<StoreProductsResult>();
  }
  // Reports the purchase as completed before its own task ends. The order number is the same each
  // time, so a second purchase looks like the first one being repeated.
  Task<Result<>> Purchase(const PurchaseRequest& request, const AdditionalPurchaseParams&) override {
    TransactionData bought{.ProductId = request.ProductId, .State = TransactionState::Completed};
    bought.Purchase.emplace(TransactionData::PurchaseData{"order", "", ""});
    saver_.Save(bought, std::nullopt);
    return noteRequest("buy" + request.ProductUrl);
  }
  Task<Result<>> FinishPurchase(const TransactionData&) override { return noteRequest("finish"); }
  bool CanAccessInflightPurchases() const override { return true; }
  bool IsPurchaseInflight(const std::string&) override { return isBusy; }
  std::set<std::string> heardRequests;
  bool isBusy = false;
};

// What outlasts a single run of the game: the shop with the purchases paid there, the backend, and
// the settings. The runs themselves are Game objects, made and dropped by the tests.
class Purchases : public testing::Test {
#ifdef __SANITIZE_ADDRESS__
  __lsan::ScopedDisabler killed_;  // a killed game leaves its requests running
#endif
 protected:
  // The game server's record of a player's purchases.
  using Ledger = std::map<std::string, int>;

  // One run of the game, until it ends or is killed.
  class Game {
   public:
    // Starts a run and makes it the one that the shared shop calls back. The last argument counts
    // the purchaser's reports, not calls of step, and its default is large enough to mean a run
    // that is not killed.
    Game(Purchases& test, const base::TempFolder& folder, const std::string& token, Pid player, Ledger& ledger,
         int stepsToLive = 1000000)
        : shop_(*test.shop_), connection_(test.backend_.url()), stepsLeft_(stepsToLive) {
      connection_.login(token, player);
      // The shop knows one game at a time, so a newer Game takes it over from an older one that
      // still exists.
      shop_.game = callbacks_.get();
      shop_.dead = false;
      shop_.forget();
      InAppPurchaseSettings settings = test.settings_;
      settings.Folder = folder.path();
      purchaser_ = std::make_unique<InAppPurchaser>(
          InAppPurchaser::Needs{.Client = connection_.client,
                                .Web = connection_.web,
                                .Settings = settings.Build(),
                                .Count =
                                    [this](const PurchaseCount& count) {
                                      counted.push_back(count);
                                      // Each report uses up one step of life: with stepsToLive of
                                      // 1 the game dies at its first report. Dying just marks the
                                      // shop, and play() then stops.
                                      if (--stepsLeft_ <= 0) shop_.dead = true;
                                    },
                                .Callbacks = [this] { return callbacks_; },
                                .FindResource = [](const std::string&) { return catalogue(); }});
      subscriptions_ += purchaser_->PurchaseCompleted.on([this, &ledger](const PurchaseEventArgs& bought) {
        // A killed game must not grant or finish anything, even if an event still arrives.
        if (shop_.dead) return;
        // Setting the entry to 1 instead of adding keeps the size of the ledger equal to the
        // number of different transactions, however often one is reported.
        ledger[bought.Transaction.TransactionId()] = 1;  // the server grants a transaction once
        if (bought.Request) boughtFrom = bought.Request->Metadata["from"].asText();
        // Finished after it is entered. The other way round, a purchase could be closed without
        // having been granted.
        purchaser_->FinishTransaction(bought.Transaction.TransactionId());
      });
      subscriptions_ += purchaser_->PurchaseFailed.on(
          [this](const PurchaseEventArgs& failed) { failures.push_back(failed.Transaction.Failed->Error); });
    }

    InAppPurchaser* operator->() { return purchaser_.get(); }
    const kit::Connection& connection() const { return connection_; }
    // Nobody waits for the result here, since the outcome comes through the events. The metadata
    // has to come back with the completed purchase, where boughtFrom picks it up.
    void buy() { LogExceptions(purchaser_->Purchase(PurchaseRequest(kGems, Value::map({{"from", "shop"}})))); }
    // Runs until the game is killed, or until `reached`.
    template <class F>
    void play(F&& reached, kit::Place place = kit::Place::current()) {
      // Also ends when the game dies, so a caller that kills games cannot take `reached` for
      // granted afterwards.
      kit::waitUntil([&] { return shop_.dead || reached(); }, [&] { step(); }, place);
    }
    void step() {
      connection_.step();
      shop_.step();
    }
    bool started() { return purchaser_->GetDiagnosticInfo().IsStoreInitialized; }
    // This is also true before anything was bought, so tests that wait for a purchase combine it
    // with a check that the shop was paid or the ledger filled.
    bool settled() {  // nothing is pending
      const DiagnosticInfo now = purchaser_->GetDiagnosticInfo();
      return started() && shop_.unused.empty() && now.PendingSave == 0 && now.PendingComplete == 0;
    }
    std::vector<PurchaseCount> counted;
    std::vector<PurchaseError> failures;
    std::string boughtFrom;

   private:
    Shop& shop_;
    const std::shared_ptr<PluginCallbacks> callbacks_ = std::make_shared<PluginCallbacks>();
    kit::Connection connection_;
    int stepsLeft_;
    std::unique_ptr<InAppPurchaser> purchaser_;
    // Declared last and so destroyed first: the handlers are gone before the purchaser, and the
    // purchaser before the connection it works with.
    base::Subscriptions subscriptions_;
  };

  Purchases() {
    // The purchaser finds the shop through this global entry, so it has to be set before a Game is
    // made.
    NativePlugins::SetCurrent(shop_);
    // The tokens belong to the backend's loop and are changed there. Games log in with these two
    // names.
    backend_.loop().call([&] {
      backend_.tokens().allow("anna", anna_.ToString());
      backend_.tokens().allow("ben", ben_.ToString());
    });
    settings_.Environment = Environment::Production;
    settings_.AssetHost = "127.0.0.1:1";  // no server there
    settings_.ClientSharedKey = "sealed";
    settings_.StoreOverride = Store::GooglePlay;
    // Two milliseconds for both time spans of each policy, so that repeated attempts do not slow
    // the tests down.
    const base::TimeSpan moment = base::TimeSpan::exactSeconds(0.002);
    settings_.Catalog = {0, moment, moment};
    settings_.Transaction = {1000, moment, moment};
    settings_.CompleteTransaction = {10, moment, moment};
  }
  // The entry is global, and would otherwise hand this test's shop to the next one.
  ~Purchases() override { NativePlugins::SetCurrent(nullptr); }

  InAppPurchaseSettings settings_;
  const Pid anna_{int64_t{20000000001}}, ben_{int64_t{20000000002}};
  const std::shared_ptr<Shop> shop_ = std::make_shared<Shop>();
  // The backend is given the shop's own key, so that both sides agree about its receipts.
  backend::Backend backend_{backend::Options{.storeKey = Shop::kKey}, backend::allServices()};
};

TEST_F(Purchases, AreGivenOnceWhereverTheGameIsKilled) {
  bool killed = true;
  // Kills the game one report later in each round, until a run gets through alive. This covers
  // each point between two reports without listing them.
  for (int steps = 1; killed; ++steps) {
    const base::TempFolder folder;
    Ledger ledger;
    // The folder and the ledger are new in each round but the shop is not, so its purchases are
    // counted from here.
    const size_t before = shop_->paid.size();
    {
      Game game(*this, folder, "anna", anna_, ledger, steps);
      game.play([&] { return game.started(); });
      // A game killed while starting has bought nothing, and both sides of the comparison below
      // are then 0.
      if (!shop_->dead) game.buy();
      game.play([&] { return shop_->paid.size() > before && game.settled(); });
      killed = shop_->dead;
    }
    // The first run is gone by now. This one has the same folder and ledger, buys nothing itself,
    // and has to complete whatever was left open.
    Game nextGame(*this, folder, "anna", anna_, ledger);
    nextGame.play([&] { return nextGame.settled(); });
    // As many grants as payments: fewer would mean a lost purchase, more would mean one that
    // nobody paid for.
    ASSERT_EQ(ledger.size(), shop_->paid.size() - before) << "killed at step " << steps;
    // The run that was not killed must have bought something, or the loop could end without having
    // tested a purchase.
    ASSERT_TRUE(killed || ledger.size() == 1);
    // Ends the test if the game is killed in each round, which would otherwise go on forever.
    ASSERT_LT(steps, 100);
  }
}

TEST_F(Purchases, ArriveHoweverTheStoreAndTheServiceAnswer) {
  // How often the shop answers a purchase, together with an optional fault of the payments service
  // and its detail.
  struct Mood {
    const char* name;
    Shop::Answers answers;
    const char* fault = nullptr;
    Value detail = {};
  };
  const Mood moods[] = {{"late", Shop::Answers::Once, "pending", 3},
                        {"twice", Shop::Answers::Twice},
                        {"the service is down", Shop::Answers::Once, "503"},
                        {"never: the next start tells", Shop::Answers::Never}};
  for (const Mood& mood : moods) {
    SCOPED_TRACE(mood.name);
    const base::TempFolder folder;
    Ledger ledger;
    shop_->purchases = mood.answers;
    const size_t before = shop_->paid.size();
    std::optional<Game> game(std::in_place, *this, folder, "anna", anna_, ledger);
    game->play([&] { return game->started(); });
    // Set after the start, so that the fault meets the purchase and not the opening of the store.
    if (mood.fault) backend_.fault("payments", mood.fault, 2, mood.detail);
    game->buy();
    game->play([&] { return shop_->paid.size() > before; });
    if (mood.answers == Shop::Answers::Never) {
      // The shop has been paid but stays silent, so even many more steps must not produce a grant.
      for (int i = 0; i < 200; ++i) game->step();
      EXPECT_TRUE(ledger.empty());
      game.reset();
      // The second run has the same folder and nobody buys again: the purchase has to come from
      // the store's own list at the start.
      game.emplace(*this, folder, "anna", anna_, ledger);
    }
    game->play([&] { return game->settled(); });
    EXPECT_EQ(ledger.size(), 1u);
    EXPECT_TRUE(game->failures.empty());
    // This also holds after the restart, so the request must have been kept in the folder and
    // matched to the purchase.
    EXPECT_EQ(game->boughtFrom, "shop") << "what the game asked for";
  }
}

TEST_F(Purchases, CountOnlyWhenTheServiceFindsThemGenuine) {
  const base::TempFolder phone, tablet;
  Ledger annas, bens;
  Game game(*this, phone, "anna", anna_, annas);
  game.play([&] { return game.started(); });
  game.buy();
  game.play([&] { return annas.size() == 1 && game.settled(); });
  const std::string order = annas.begin()->first;

  // The same purchase also appears on the player's second device, and on another player's.
  shop_->unused[order] = kGems;
  // The tablet has its own folder and knows nothing of the purchase, but it grants into the same
  // ledger. The order is the same key there, so the size stays 1.
  Game second(*this, tablet, "anna", anna_, annas);
  second.play([&] { return second.settled(); });
  EXPECT_EQ(annas.size(), 1u);
  // The second run has used the purchase up, so it is put back for Ben to find.
  shop_->unused[order] = kGems;
  Game stranger(*this, tablet, "ben", ben_, bens);
  stranger.play([&] { return !stranger.failures.empty(); });
  // The receipt is real, but the service already knows it as Anna's. Ben gets an error and his
  // ledger stays empty.
  EXPECT_EQ(stranger.failures, (std::vector{PurchaseError::ReceiptValidationError}));

  // A refunded purchase no longer counts.
  backend_.fault("payments", "refund", 1, order);
  // This run buys nothing, so the failure it waits for concerns the purchase that was refunded.
  Game later(*this, phone, "anna", anna_, annas);
  later.play([&] { return !later.failures.empty(); });
  EXPECT_TRUE(bens.empty());
  PaymentsValidationService lookup(game.connection().client);
  // Validation no longer finds a refunded order, while the history still lists it with its new
  // status.
  EXPECT_EQ(game.connection().wait(lookup.ValidateReceipt(order)).ErrorValue(), ValidationError::NotFound);
  const TransactionEntry transaction =
      game.connection().wait(lookup.GetTransactionHistory(anna_, 250)).SuccessValue().at(0);
  EXPECT_EQ(transaction.Status, "refunded");
  // Unix time 1700000000 written as text.
  EXPECT_EQ(transaction.TransactionDate, "2023-11-14T22:13:20Z");
  EXPECT_EQ(game.connection().wait(game->FetchTransactionHistory({})).SuccessValue().at(0).TransactionId, order);
  EXPECT_TRUE(game.connection().wait(game->FetchTransactionHistory({2, 50})).SuccessValue().empty());
}

// All players can read the number of a purchase in the save of its buyer.
TEST_F(Purchases, AreGoneOnceTheBuyersAccountIsDeleted) {
  const base::TempFolder folder;
  Ledger annas;
  Game game(*this, folder, "anna", anna_, annas);
  game.play([&] { return game.started(); });
  game.buy();
  game.play([&] { return annas.size() == 1 && game.settled(); });
  backend_.loop().call([&] {
    auto& payments = *backend_.find<backend::Payments>();
    // Checked before deleting as well, or the second check could pass because the purchase had not
    // been there at all.
    EXPECT_FALSE(payments.find(annas.begin()->first).isNull());
    payments.forgetPlayer(anna_.ToString());
    EXPECT_TRUE(payments.find(annas.begin()->first).isNull());
  });
}

TEST_F(Purchases, ShowTheStoresPricesAndKeepThem) {
  const base::TempFolder folder;
  Ledger ledger;
  const auto priceIn = [&](Game& game) { return game->ItemByProductCode("pack1")->DisplayPrice; };
  Game game(*this, folder, "anna", anna_, ledger);
  // Until the store has answered, the price comes from the catalogue's amount in dollars. The
  // store's own price then takes its place.
  EXPECT_EQ(priceIn(game), "$1.99");
  game.play([&] { return priceIn(game) == "2,50 €"; });
  EXPECT_EQ(game->ItemByProductCode("pack1")->PriceAmount, base::Decimal::fromDouble(2.5));
  EXPECT_EQ(game->ItemByProductCode("pack1")->Description, "of gems");
  const auto fetching = game->FetchProducts();
  // Played instead of waited for, because the shop has to be stepped too, which waiting on the
  // connection alone would not do.
  game.play([&] { return fetching.ended(); });
  EXPECT_EQ(fetching.value().SuccessValue().PurchasableItems.size(), 1u);
  // The token is unknown to the backend and no step is made before the check, so the price must
  // come from what the first run left in the folder.
  Game offline(*this, folder, "nobody", anna_, ledger);
  EXPECT_EQ(priceIn(offline), "2,50 €");
}

// However a download ends, the next one comes after five minutes.
TEST_F(Purchases, AreOfferedAgainAfterABrokenDownload) {
  // A web client whose requests end in an exception at once, and which counts how often it was
  // asked. Both endings throw, so its return is not reached.
  struct Broken final : WebClientNoOp {
    int asked = 0;
    std::function<void()> end;
    WebRequestPtr CreateRequest(WebMethod, const base::OptText&, base::OptText) override {
      ++asked;
      end();
      return nullptr;
    }
  };
  const std::pair<std::function<void()>, std::string> ends[] = {
      {[] { throw base::Cancelled("ended"); }, "catalog_products_canceled"},
      {[] { throw base::Error("broken"); }, "catalog_products_exception"}};
  const auto clock = std::make_shared<base::ManualClock>();
  // Puts the manual clock in place for as long as this object lives, so that twenty minutes pass
  // without waiting.
  const base::Hold usesClock = base::useClock(clock);
  kit::Connection connection("http://127.0.0.1:1");
  settings_.ThreadDispatcher = connection.dispatcher;
  for (const auto& [end, reason] : ends) {
    const base::TempFolder folder;
    const auto web = std::make_shared<Broken>();
    web->end = end;
    settings_.Folder = folder.path();
    settings_.StoreOverride = Store::Simulator;
    int matches = 0;
    // Counts the reports that carry the reason expected for this way of failing.
    const auto count = [&, &reason = reason](const PurchaseCount& event) { matches += event.class_ == reason; };
    const InAppPurchaser purchaser({.Client = connection.client,
                                    .Web = web,
                                    .Settings = settings_.Build(),
                                    .Count = count,
                                    .FindResource = [](const std::string&) { return catalogue(); }});
    // Six steps of ten seconds make a minute, and twenty of these hold four downloads that are
    // five minutes apart. More would mean that a failure is repeated too early, fewer that it
    // stopped the downloads.
    for (int minutes = 0; minutes < 20; ++minutes) {
      for (int i = 0; i < 6; ++i) {
        clock->advance(10);
        connection.step();
      }
    }
    EXPECT_EQ(web->asked, 4) << reason;
    EXPECT_EQ(matches, 4) << reason;
    EXPECT_EQ(purchaser.PurchasableItems().size(), 1u) << "the previous products must be kept";
  }
}

TEST_F(Purchases, NeverReachTheStoreIfTheServiceRejectsThem) {
  const base::TempFolder folder;
  Ledger ledger;
  Game game(*this, folder, "anna", anna_, ledger);
  game.play([&] { return game.started(); });
  // Set after the start, so that it is the purchase that gets refused.
  backend_.fault("payments", "risk");
  game.buy();
  game.play([&] { return !game.failures.empty(); });
  EXPECT_EQ(game.failures, (std::vector{PurchaseError::RiskScreenFailed}));
  // The service is asked before the store, so a refused player has not paid.
  EXPECT_TRUE(shop_->paid.empty());
}

// The services don't answer then, but the store itself can start.
TEST_F(Purchases, CanBeShownWithoutTheServices) {
  const base::TempFolder folder;
  settings_.Folder = folder.path();
  settings_.StoreOverride = Store::Simulator;
  const kit::Connection connection("http://127.0.0.1:1");
  // No client for the services is passed at all, and the address of the connection has no server.
  // The simulated store needs neither.
  InAppPurchaser purchaser(
      {.Web = connection.web, .Settings = settings_.Build(), .Count = [](const PurchaseCount&) {}});
  kit::waitUntil([&] { return purchaser.GetDiagnosticInfo().IsStoreInitialized; }, [&] { connection.step(); });
  // Has to end with an error instead of waiting for a service that is not there.
  EXPECT_FALSE(connection.wait(purchaser.FetchTransactionHistory({})).IsSuccessful());
}

// Only a clear refusal blocks a purchase.
TEST_F(Purchases, AreRefusedByWhatTheServiceSaysOfThem) {
  // An answer of the service, the error that it must lead to, or none if the purchase goes on, and
  // the start of the line that must be logged.
  struct Screening {
    backend::Response answer;
    std::optional<PurchaseError> refused;
    const char* logged;
  };
  // A missing success counts as a refusal in the first two rows: one has just an error, the other
  // an empty result. A failed location or a failed request is merely logged, and the purchase goes
  // on.
  const Screening screenings[] = {
      {{200, R"({"screen_result":{"error":"stolen"}})"},
       PurchaseError::RiskScreenFailed,
       "ERROR Risk rejected transactions. code=risk_rejected_transaction method=purchase message=stolen"},
      {{200, R"({"screen_result":{"success":true},"auth_result":{}})"},
       PurchaseError::PrePurchaseAuthFailed,
       "ERROR Unauthorized transaction. code=unauthorized_transaction method=purchase message=auth error message not"},
      {{200, R"({"location_result":{"success":false,"error":"far"},"screen_result":{"success":true}})"},
       std::nullopt,
       "WARN Initialize Purchase Location - Failed msg=far"},
      {{409, "{}"}, std::nullopt, "INFO Risk Check - Initialize purchase task was unsuccessful."}};
  kit::WebServer services;
  kit::Connection connection(services.url());
  connection.login("anna", anna_);
  settings_.StoreOverride = Store::Simulator;
  for (const auto& [answer, expected, logged] : screenings) {
    services.on("iap/v3/transactions/initialize", answer);
    LogRecorder log;
    // A new folder for each row, so that the purchase of one cannot turn up in the next.
    const base::TempFolder folder;
    settings_.Folder = folder.path();
    bool sold = false;
    std::optional<PurchaseError> failed;
    InAppPurchaser purchaser(
        {.Client = connection.client,
         .Web = connection.web,
         .Settings = settings_.Build(),
         .Count = [&](const PurchaseCount& event) { sold |= event.phylum == "store_purchase_started"; }});
    const auto failing =
        purchaser.PurchaseFailed.on([&](const PurchaseEventArgs& event) { failed = event.Transaction.Failed->Error; });
    LogExceptions(purchaser.Purchase(PurchaseRequest(kGems)));
    // One of the two happens in each row, so a wrong outcome ends the wait and is shown by the
    // comparison below.
    kit::waitUntil([&] { return sold || failed; }, [&] { connection.step(); });
    EXPECT_EQ(failed, expected) << logged;
    const auto lines = log.take();
    EXPECT_TRUE(std::ranges::any_of(lines, [&logged = logged](const std::string& line) {
      return line.starts_with(logged);
    })) << logged;
  }
}

TEST_F(Purchases, GoToTheStoreThatStandsInForAllOthers) {
  const base::TempFolder folder;
  Ledger ledger;
  {
    Game game(*this, folder, "anna", anna_, ledger);
    // Made with the game's purchaser as the receiver of its outcomes, so what it sells arrives in
    // the game's handlers.
    const auto other = std::make_shared<StandIn>(
        StoreNeeds{*game.operator->(), nullptr, settings_.Build(), nullptr, [](const PurchaseCount&) {}, {}});
    // Its order number is made up, and the payments service would not recognise it.
    other->Saver().ValidatedElsewhere = true;
    // Set after the purchaser is made but before the first step, in which the game could begin to
    // open its store.
    InAppPurchaser::OverrideStore() = other;
    game.play([&] { return game.started(); });
    other->isBusy = true;
    game.buy();
    // Waits for either outcome, so that a purchase which is wrongly let through fails the check
    // instead of hanging.
    game.play([&] { return !game.failures.empty() || !other->heardRequests.empty(); });
    EXPECT_EQ(game.failures, std::vector{PurchaseError::PurchaseAlreadyInProgress}) << "players must not pay twice";
    other->isBusy = false;
    game.buy();
    game.play([&] { return other->heardRequests == std::set<std::string>{"buy", "finish"}; });
    // Without this the next wait would be over at once, as both requests are still in the set.
    other->heardRequests.clear();
    game.buy();  // the store reports the same order again, as if it had not noticed the end
    game.play([&] { return other->heardRequests == std::set<std::string>{"buy", "finish"}; });
    // The native shop was still installed, so an empty list shows that the other store took its
    // place entirely.
    EXPECT_TRUE(shop_->paid.empty());
  }
  EXPECT_FALSE(InAppPurchaser::OverrideStore()) << "the store override must not outlive its purchaser";
}

// It sells through the payments service itself, which would refuse an unknown purchase.
TEST_F(Purchases, FromABrowserShopNeedNoValidation) {
  const base::TempFolder folder;
  // The purchaser owns the store. This pointer is good as long as the game lives.
  StandIn* page = nullptr;
  // Registers a maker under the name by which the purchaser looks up this optional store. It has
  // to be there before the game is made.
  OptionalStores()["Qorvane.Payments.IAP.Impl.StripeStore"] = [&](const StoreNeeds& needs) {
    auto store = std::make_unique<StandIn>(needs);
    page = store.get();
    return store;
  };
  settings_.StoreOverride = Store::Stripe;
  Ledger ledger;
  Game game(*this, folder, "anna", anna_, ledger);
  // The registry is global and the maker refers to variables of this test. The store already
  // exists, so the entry is no longer needed.
  OptionalStores().clear();
  game.play([&] { return game.started(); });
  PurchaseRequest request(kGems);
  request.ProductUrl = " at its page";  // the service's answer names no other
  LogExceptions(game->Purchase(request));
  // Two requests are the purchase and its finish. The store's order is unknown to the payments
  // service, so validating it would end in a failure instead.
  game.play([&] { return page->heardRequests.size() == 2 || !game.failures.empty(); });
  EXPECT_EQ(page->heardRequests, (std::set<std::string>{"buy at its page", "finish"}));
}

TEST_F(Purchases, AreReportedOnlyWithAReceiptAndWhileTheShopIsOpen) {
  const base::TempFolder folder;
  base::makeFolder(folder.file("IAP"));
  base::writeFile(folder.file("IAP/SIMULATOR.json"), catalogue());
  // The purchaser reads the packed catalogue from this folder while it is made. The setting is
  // global, so it is cleared right afterwards.
  engine::deviceFacts().contentFolder = folder.path();
  settings_.StoreOverride = Store::Simulator;
  settings_.Folder = folder.file("player");
  // Plays a player who cancels each purchase in the simulated store.
  struct Leaving final : ISimulatorStoreController {
    Task<SimulatorPurchaseConfig> OnPurchase(const PurchaseRequest&, const AdditionalPurchaseParams&) override {
      return base::finished(SimulatorPurchaseConfig{.Status = SimulatorPurchaseConfig::Cancelled});
    }
  };
  settings_.SimulatorStoreController = std::make_shared<Leaving>();
  kit::Connection connection(backend_.url());
  connection.login("anna", anna_);
  InAppPurchaser purchaser({.Client = connection.client,
                            .Web = connection.web,
                            .Settings = settings_.Build(),
                            .Count = [](const PurchaseCount&) {}});
  engine::deviceFacts().contentFolder.clear();
  EXPECT_TRUE(purchaser.ItemByProductId(kGems)) << "the catalogue was packed with the game";

  int eventCount = 0;
  base::Subscriptions subscriptions;
  subscriptions += purchaser.PurchasePending.on([&](const PurchaseEventArgs&) { ++eventCount; });
  subscriptions += purchaser.PurchasePendingApprovalOccurred.on([&](const PurchaseEventArgs&) { ++eventCount; });
  TransactionData sold{.ProductId = kGems, .State = TransactionState::Pending};
  // The first round has no purchase data, so neither call raises an event. The second has it, and
  // both calls do, which brings the count to 2.
  for (const int expected : {0, 2}) {
    // Calls the purchaser through the interface by which stores report to it.
    IPurchaseOutcomes& store = purchaser;
    store.OnPurchasePending(sold, std::nullopt, true);
    store.OnPurchasePendingApproval(sold, std::nullopt);
    EXPECT_EQ(eventCount, expected);
    sold.Purchase = TransactionData::PurchaseData();
  }

  // Disposes the shop as soon as the purchase is cancelled, while the store is still calling back.
  subscriptions += purchaser.PurchaseCancelled.on([&](const PurchaseEventArgs&) { purchaser.Dispose(); });
  LogExceptions(purchaser.Purchase(PurchaseRequest(kGems)));
  kit::waitUntil([&] { return purchaser.IsDisposed(); }, [&] { connection.step(); });
  const auto settings = settings_.Build();
  // Reads the kept requests from the files, as the next run of the game would.
  const RequestRepository requests(std::make_shared<FileStorage>(settings->FilesFolder()),
                                   settings->PassthroughDataRepositoryFileKey);
  EXPECT_TRUE(requests.Open([](const auto&) { return true; }).empty())
      << "a later purchase could be taken for the cancelled one";
  // The shop is already disposed. Doing it again and calling it afterwards must do no harm: the
  // tasks end with errors, and the rest has no effect.
  purchaser.Dispose();
  EXPECT_EQ(connection.wait(purchaser.FetchProducts()).ErrorValue(), FetchProductsError::NotInitialized);
  EXPECT_FALSE(connection.wait(purchaser.Purchase(PurchaseRequest(kGems))).IsSuccessful());
  purchaser.OnResume();
  purchaser.SubscriptionManualReclaim();
  EXPECT_EQ(purchaser.GetDiagnosticInfo().PendingSave, 0);
}

// Anybody can make up a simulated purchase: it only counts where cheats are allowed.
TEST_F(Purchases, FromTheSimulatedStoreAreValidated) {
  settings_.StoreOverride = Store::Simulator;
  backend::Backend cheating(backend::Options{.allowCheats = true}, backend::allServices());
  // The same purchase is made at a backend with default options and at one that allows cheats, so
  // the difference lies in the backend alone.
  for (backend::Backend* backend : {&backend_, &cheating}) {
    const base::TempFolder folder;
    backend->loop().call([&] { backend->tokens().allow("anna", anna_.ToString()); });
    kit::Connection connection(backend->url());
    connection.login("anna", anna_);
    InAppPurchaseSettings settings = settings_;
    settings.Folder = folder.path();
    InAppPurchaser purchaser({.Client = connection.client,
                              .Web = connection.web,
                              .Settings = settings.Build(),
                              .Count = [](const PurchaseCount&) {}});
    int bought = 0, failed = 0;
    const auto good = purchaser.PurchaseCompleted.on([&](const PurchaseEventArgs&) { ++bought; });
    const auto bad = purchaser.PurchaseFailed.on([&](const PurchaseEventArgs&) { ++failed; });
    LogExceptions(purchaser.Purchase(PurchaseRequest(kGems)));
    // Either event ends the wait, so a wrong decision shows up in the count below.
    kit::waitUntil([&] { return bought + failed > 0; }, [&] { connection.step(); });
    // The comparison counts as 1 for the backend with cheats and 0 for the other.
    EXPECT_EQ(bought, backend == &cheating);
    // Nobody finishes the purchase here, so the accepted one is still open at the service, while
    // the refused one was not recorded as open.
    const auto open = connection.wait(InAppPurchaseService(connection.client, settings.Build()).FetchUnconsumed());
    EXPECT_EQ(open.SuccessValue().size(), backend == &cheating ? 1u : 0u);
  }
}

TEST_F(Purchases, WaitUntilTheServerGrantsThem) {
  backend::Backend backend(backend::Options{.allowCheats = true}, backend::allServices());
  backend.loop().call([&] { backend.tokens().allow("anna", anna_.ToString()); });
  const base::TempFolder folder;
  settings_.StoreOverride = Store::Simulator;
  settings_.Folder = folder.path();
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = base::useClock(clock);
  kit::Connection connection(backend.url());
  connection.login("anna", anna_);
  std::optional<InAppPurchaser> purchaser;
  std::set<std::string> steps;
  // Replaces the purchaser by a new one with the same folder and connection, as if the game had
  // been restarted. The steps are cleared so that the next wait sees the new run's reports.
  const auto start = [&] {
    steps.clear();
    purchaser.emplace(
        InAppPurchaser::Needs{.Client = connection.client,
                              .Web = connection.web,
                              .Settings = settings_.Build(),
                              .Count = [&](const PurchaseCount& count) { steps.insert(count.phylum.value_or("")); }});
  };
  // Steps the connection and moves the clock on by a millisecond when no request is open. Time
  // therefore stands still while the backend works, and nothing runs out on a slow machine.
  const auto until = [&](const auto& reached) {
    kit::waitUntil(reached, [&] {
      connection.step();
      if (base::openHttpRequests() == 0) clock->advance(0.001);  // or a busy machine would answer too late
    });
  };
  start();
  LogExceptions(purchaser->Purchase(PurchaseRequest(kGems)));
  until([&] { return steps.contains("complete_queued"); });
  // Nothing has listened for the completed purchase yet, so the new run has to find it again and
  // queue it once more.
  start();  // before any event was handled
  until([&] { return steps.contains("complete_queued"); });
  // A tenth of a second on the manual clock, which is about a hundred steps. The purchase has to
  // wait through it without a listener and without being lost.
  const base::TimeSpan patience = base::steadyNow() + base::TimeSpan::exactSeconds(0.1);
  until([&] { return base::steadyNow() > patience; });
  int completions = 0, finished = 0;
  TransactionData sold;
  const InAppPurchaseService service(connection.client, settings_.Build());
  // Subscribes long after the purchase was queued, and must still receive it.
  const auto completed = purchaser->PurchaseCompleted.on([&](const PurchaseEventArgs& bought) {
    sold = bought.Transaction;
    const std::string id = sold.TransactionId();
    if (++completions == 1) {
      backend.fault("payments", "503");  // it stays unfinished, and is reported again
      return purchaser->FinishTransaction(id);
    }
    // The service has closed the purchase by the time it is finished here. The purchaser has to
    // take that for a success, or it would report the purchase forever.
    service.Consume(id).onEnd([&, id] { purchaser->FinishTransaction(id); });  // as if this answer had been lost
  });
  const auto end = purchaser->PurchaseFinished.on([&](const PurchaseEventArgs&) { ++finished; });
  until([&] { return finished > 0; });
  // The purchase is already finished, so this repetition must not raise another event: the count
  // stays at 2, one for each attempt to finish.
  static_cast<IPurchaseOutcomes&>(*purchaser).OnPurchaseCompleted(sold, std::nullopt);  // some stores repeat it
  EXPECT_EQ(completions, 2);
  const auto open = connection.wait(service.FetchUnconsumed());
  EXPECT_TRUE(open.SuccessValue().empty());
}

}  // namespace
}  // namespace sdk::payments
