/*
 * Runs the stores of Google Play, Apple and Amazon, and the purchase service behind them, without
 * a device. The fixture plays both neighbours of a store: it hands out the native plugin, which
 * merely notes its calls, and it receives the outcome of each purchase. A test starts something on
 * a store, sends the native reply through answer, and then looks at the returned task, the last
 * transaction, the counted steps or the log. Where the service matters, a local web server gives
 * prepared replies and the connection has to be stepped or waited for. Kept requests lie in a
 * temporary folder, so a second repository can read them again.
 */
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "sdk/core/json.h"
#include "sdk/services/payments/stores/amazon_store.h"
#include "sdk/services/payments/stores/apple_store.h"
#include "sdk/services/payments/stores/google_play_store.h"
#include "tests/kit/connection/connection.h"
#include "tests/kit/web_server.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk::payments {
namespace {

using base::Value;

// Records how purchases end, and how often each native method was called.
class Stores : public testing::Test, protected IPurchaseOutcomes, protected NativePlugins {
 protected:
  // Never answers by itself, so a task stays open until the test calls answer. It keeps the first
  // argument of a call, which has to be a text, and ignores the others.
  struct Plugin : NativeObject {
    std::vector<std::pair<std::string, std::string>> calls;
    NativeValue Call(const std::string& method, const NativeArguments& arguments) override {
      calls.emplace_back(method, arguments.empty() ? "" : std::get<std::string>(arguments[0]));
      return {};
    }
  };
  // Stores made in the same test share this one plugin, so its calls add up until the test clears
  // them.
  NativeObjectPtr Create(const std::string&, const NativeArguments&) override { return plugin; }

  // The empty owner makes a shared_ptr that never deletes the fixture, which belongs to the test
  // framework.
  Stores() { NativePlugins::SetCurrent(std::shared_ptr<NativePlugins>(std::shared_ptr<void>(), this)); }
  // The pointer does not keep the fixture alive, so it has to be taken back before the fixture is
  // gone.
  ~Stores() override { NativePlugins::SetCurrent(nullptr); }

  // The lambdas hold this, so a store made from these needs must not outlive the fixture.
  StoreNeeds needs() {
    InAppPurchaseSettings settings;
    settings.Folder = folder.path();
    const auto built = settings.Build();
    return {*this,
            std::make_shared<InAppPurchaseService>(offlineConnection.client, built),
            built,
            requests,
            [this](const PurchaseCount& one) {
              // A missing part is written as "-", which differs from a part that is present but
              // empty: "- ios_store" has no product, " start" has an empty one.
              countedSteps.push_back(one.class_.value_or("-") + " " + one.family.value_or("-"));
            },
            [this] { return callbacks; }};
  }
  // Calls back the store under test. Its callbacks, from 1 on: start-up, products, purchase, restore, finish, log.
  void answer(int callback, const std::string& data) {
    // Each answer carries error code 3 beside its data. The stores merge it into the response,
    // which is why a 3 turns up in expected messages whose data contain no such code.
    callbacks->InvokeCallback(Json::Serialize(
        Value::map({{"callbackId", std::to_string(callback)}, {"data", data}, {"error", R"({"errorCode":3})"}})));
  }

  const std::string& SessionId() const override { return session; }
  PurchasableItemPtr ItemByProductId(const std::string&) const override { return nullptr; }
  void GetSubscriptionIntroductoryPricingEligibility() override {}
  void OnPurchaseWarning(const TransactionData&, const Passthrough&, const std::string& warning) override {
    lastWarning = warning;
  }
  void OnPurchaseCompleted(const TransactionData& transaction, const Passthrough&) override {
    // Kept before the error is thrown, so the transaction can be examined in either case.
    lastTransaction = transaction;
    if (fails) throw base::Error("the disk is full");
  }
  void OnPurchaseCancelled(const TransactionData& transaction, const Passthrough&) override {
    lastTransaction = transaction;
  }
  void OnPurchaseFailed(const TransactionData& transaction, const Passthrough&) override {
    lastTransaction = transaction;
  }
  void OnPurchasePendingApproval(const TransactionData& transaction, const Passthrough&) override {
    lastTransaction = transaction;
  }
  void OnPurchasePending(const TransactionData&, const Passthrough&, bool) override {}
  void OnPurchaseRestored(bool restored) override { restores.push_back(restored); }

  const std::string session = "s-1";
  // Must stand before requests, whose initializer asks for the path. It is also destroyed after
  // it, so the folder outlasts the member that writes there.
  base::TempFolder folder;
  const std::shared_ptr<PluginCallbacks> callbacks = std::make_shared<PluginCallbacks>();
  kit::Connection offlineConnection{"http://127.0.0.1:1"};  // no services
  std::shared_ptr<RequestRepository> requests =
      std::make_shared<RequestRepository>(std::make_shared<FileStorage>(folder.path()), "kept");
  std::shared_ptr<Plugin> plugin = std::make_shared<Plugin>();
  std::optional<TransactionData> lastTransaction;
  std::string lastWarning;
  bool fails = false;  // whether the handler of a purchase fails
  std::vector<bool> restores;
  std::vector<std::string> countedSteps;  // steps of purchases: product and step
};

// A purchase counts as successful if status, RESULT_CODE and RESPONSE_CODE all agree on it. The
// second half follows one "already owned" answer through the whole store.
TEST_F(Stores, GooglePlayTellsPurchasesApart) {
  const char* receipt = R"("INAPP_PURCHASE_DATA":"{\"productId\":\"gems\",\"purchaseToken\":\"secret\"}")";
  const auto kindOf = [&](const std::string& answer) {
    return GooglePlayResponse(Json::Deserialize("{" + answer + "," + receipt + "}")).Classify();
  };
  using Kind = GooglePlayResponse::Kind;
  // The receipt is the same in each row, so the codes alone decide. The second row lacks
  // RESPONSE_CODE and the last contradicts itself, with status false beside two codes of success;
  // both must count as failed, not as bought.
  const std::pair<const char*, Kind> answers[] = {
      {R"("status":true,"RESULT_CODE":-1,"RESPONSE_CODE":0)", Kind::Success},
      {R"("status":true,"RESULT_CODE":-1)", Kind::Failed},
      {R"("status":false,"RESULT_CODE":0,"RESPONSE_CODE":1)", Kind::Cancelled},
      {R"("status":false,"RESULT_CODE":0,"RESPONSE_CODE":7)", Kind::AlreadyOwned},
      {R"("status":false,"RESULT_CODE":-1,"RESPONSE_CODE":0)", Kind::Failed}};
  for (const auto& [answer, kind] : answers) EXPECT_EQ(kindOf(answer), kind) << answer;
  // The receipt breaks off inside its first key. Classify still has to return a kind instead of
  // throwing.
  const GooglePlayResponse damaged(
      Value::map({{"status", true}, {"RESULT_CODE", -1}, {"INAPP_PURCHASE_DATA", "{\"or"}}));
  EXPECT_EQ(damaged.Classify(), Kind::Failed);
  // A gift has no order, but always the same id.
  const GooglePlayResponse gift(Json::Deserialize("{" + std::string(receipt) + "}"));
  // The exact text is fixed here because kept requests are looked up by this id, as happens
  // further down. If its calculation changed, requests kept under the former id would no longer be
  // found.
  EXPECT_EQ(gift.OrderId, "e5e9fa1ba31ecd1ae84f75caaa474f3a663f05f4");

  GooglePlayStore store(needs());
  requests->Add(PassthroughData(PurchaseRequest("gems")));
  const auto buying = store.Purchase(PurchaseRequest("gems"), {});
  // This row is the AlreadyOwned case. The transaction fails, while the task succeeds, because the
  // two say different things: how the purchase ended, and whether the store replied.
  answer(3, "{" + std::string(answers[3].first) + "," + receipt + "}");
  EXPECT_EQ(lastTransaction->Failed->ErrorMessage, "Item already owned");
  EXPECT_EQ(plugin->calls.back().first, "getPurchases") << "the item was paid for, but never finished";
  EXPECT_TRUE(buying.value().IsSuccessful()) << "the store has answered";
  EXPECT_TRUE(requests->FindByTransactionId(gift.OrderId)) << "the next report belongs to the same request";
  // Having nothing to restore is a success too, so an empty set of receipts is reported as true
  // and just the false status as false.
  answer(4, R"({"status":true,"receipts":{}})");
  answer(4, R"({"status":false})");
  EXPECT_EQ(restores, (std::vector{true, false}));
}

// Support has to tell "billing unavailable" from "item unavailable".
TEST_F(Stores, GooglePlaySaysWhyItRefuses) {
  GooglePlayStore store(needs());
  // The rows show where a message comes from. Without an errorMessage a general sentence is used,
  // and with one that text stands first. A RESPONSE_CODE of 0 explains no failure, so code 3 from
  // the error part takes its place and the native text moves to the end. An unexpected RESULT_CODE
  // prints the whole response, with the signature masked.
  const std::pair<const char*, const char*> answers[] = {
      {R"("RESULT_CODE":0,"RESPONSE_CODE":3)", "GooglePlay reported an error. ResponseCode=3"},
      {R"("RESULT_CODE":0,"RESPONSE_CODE":6,"errorMessage":"why")", "why ResponseCode=6"},
      {R"("RESULT_CODE":0,"RESPONSE_CODE":0,"errorMessage":"why")",
       "Billing unavailable ResponseCode=3 NativeMessage=why"},
      {R"("RESULT_CODE":5,"INAPP_DATA_SIGNATURE":"0123456789")",
       R"(Purchase failed due to invalid result code. ResultCode=5, response={"status":false,"RESULT_CODE":5,)"
       R"("INAPP_DATA_SIGNATURE":"***","errorCode":3})"}};
  // This one request serves all four refusals: they name no product, so the store has to take
  // "gems" from here, and a refusal must not use the request up.
  requests->Add(PassthroughData(PurchaseRequest("gems")));
  for (const auto& [answer, message] : answers) {
    // The loop variable hides the method of the same name, hence this.
    this->answer(3, R"({"status":false,)" + std::string(answer) + "}");
    EXPECT_EQ(lastTransaction->Failed->ErrorMessage, message);
    EXPECT_EQ(lastTransaction->ProductId, "gems") << "the answer does not name it";
  }
  EXPECT_EQ(lastTransaction->Error(), TransactionError::PurchaseError);
}

// An empty description is valid, a missing one is not. Products that are listed twice are still for sale.
TEST_F(Stores, OfferOnlyCompleteProducts) {
  // The clock has to be replaced before the store starts a listing, so that its time limit runs on
  // the clock which is advanced below.
  const auto clock = std::make_shared<base::ManualClock>();
  const base::Hold usesClock = base::useClock(clock);
  GooglePlayStore store(needs());
  const auto listing = store.FetchProducts({"gems", "coins"});
  // Gems comes twice and stays twice, which makes two products. Coins has no description and
  // becomes the single invalid entry.
  answer(2, R"({"status":true,"products":[{"productId":"gems","title":"Gems","description":"","price":"2,50 €"},)"
            R"({"productId":"gems","title":"Gems","description":"","price":"2,50 €"},)"
            R"({"productId":"coins","title":"Coins","price":"1 €"}]})");
  const StoreProducts& found = listing.value().SuccessValue();
  ASSERT_EQ(found.Products.size(), 2u);
  EXPECT_EQ(found.Products[0].DisplayPrice, "2,50 €");
  EXPECT_EQ(found.Invalid.size(), 1u);
  const auto silent = store.FetchProducts({"gems"});
  // Empty data are no list at all, so the caller hears that the store was out of reach, not that
  // its products were wrong.
  answer(2, "");
  EXPECT_EQ(silent.value().ErrorValue(), StoreProductsError::CouldNotReachStore);
  plugin->calls.clear();
  // With no ids the task has already ended when FetchProducts returns, so value can be read
  // without an answer.
  EXPECT_EQ(store.FetchProducts({}).value().ErrorValue(), StoreProductsError::EmptyResponse);
  EXPECT_EQ(plugin->calls.size(), 1u) << "the plugin must be asked all the same";
  const auto unanswered = store.FetchProducts({"gems"});
  // The time limit for a listing is at most 11 seconds. Running into it cancels the task; it does
  // not produce an error value.
  clock->advance(11);
  offlineConnection.step();
  EXPECT_EQ(unanswered.outcome(), base::Outcome::Cancelled) << "the shop would wait for ever";
}

// The disk may be full just when the purchase has to be saved.
TEST_F(Stores, EndTheirTaskIfAnAnswerCannotBeUsed) {
  static constexpr StoreTexts words{.Name = "broken_store", .Brand = "Broken"};
  struct Broken final : NativeStore {
    explicit Broken(StoreNeeds needs) : NativeStore(words, std::move(needs)) { callbackIds(); }
    Task<Result<>> Initialize() override { return base::finished(Result<>::Success()); }
    Task<Result<>> FinishPurchase(const TransactionData&) override { return base::finished(Result<>::Success()); }
    void askProducts(const std::vector<std::string>&) override {}
    StoreProduct readProduct(const Value&) const override { return {}; }
    void askPurchase(const PurchaseRequest&, const AdditionalPurchaseParams&) override {}
    // Names the product and then throws, as if saving failed halfway. The caller's task must still
    // end, carrying the text of the error, or the game would wait for a purchase that nobody
    // finishes.
    bool readPurchase(const Response&, PurchaseReport& report) override {
      report.Transaction.ProductId = "gems";
      throw base::Error("no room");
    }
  } store(needs());
  const auto buying = store.Purchase(PurchaseRequest("gems"), {});
  answer(3, "{}");
  ASSERT_TRUE(buying.ended());
  EXPECT_EQ(buying.value().ErrorInfo()->Message, "no room");
}

// If no verdict is available, the service is asked again; after the last try the failure is reported.
TEST_F(Stores, SaveWhatTheServiceHasJudged) {
  kit::WebServer services;
  kit::Connection connection(services.url());
  connection.login("mine", Pid(int64_t{20000000001}));
  InAppPurchaseSettings settings;
  // Without retries the first failed try is also the last, so each case reaches its end without a
  // pause between tries.
  settings.Transaction.MaxRetries = 0;
  const auto built = settings.Build();
  const auto service = std::make_shared<InAppPurchaseService>(connection.client, built);
  // Stands before the reason when the tries have run out. A final verdict is told without it,
  // which is how the rows below tell the two apart.
  const std::string tried = "Validate Transaction Retry Task was unsuccessful. errorInfo=Error=, Message=";
  struct Verdict {
    int status;
    bool fails;
    const char* lastWarning;
    // How the failure message begins, or empty if the purchase must be completed.
    std::string told;
  };
  // 428 is a verdict, so the purchase fails at once. 202 and 409 leave the matter open and count
  // as failed tries, but just 409 gives a warning. In the last row the service agrees and the
  // game's handler throws; that counts as a failed try as well, because a purchase that was not
  // stored must not pass as completed.
  const Verdict verdicts[] = {
      {200, false, "", ""},
      {428, false, "", "Server receipt validation failed"},
      {202, false, "", tried + "Validate Transaction Pending."},
      {409, false, "Validation failed.", tried + "Validation failed."},
      {200, true, "Exception during saving transaction.", tried + "Exception during saving transaction."}};
  for (const Verdict& verdict : verdicts) {
    SCOPED_TRACE(verdict.status);
    services.on("iap/v3/transactions", {verdict.status, "{}"});
    fails = verdict.fails;
    // The handler overwrites this text but never empties it, so a warning from the row before
    // would remain.
    lastWarning.clear();
    // A new saver for each row, so that no sale of "gems" from the row before is still known to
    // it.
    TransactionSaver saver(*this, service, built, [](const PurchaseCount&) {});
    TransactionData sold{.ProductId = "gems", .State = TransactionState::Pending};
    sold.Purchase.emplace(TransactionData::PurchaseData{"t", "receipt", ""});
    saver.Save(sold, std::nullopt);
    // Save returns before the service has replied. The connection has to be stepped until no save
    // is pending, otherwise lastTransaction would still be that of the row before.
    kit::waitUntil([&] { return saver.PendingSaves() == 0; }, [&] { connection.step(); });
    EXPECT_EQ(lastWarning, verdict.lastWarning);
    EXPECT_EQ(lastTransaction->State, verdict.told.empty() ? TransactionState::Completed : TransactionState::Failed);
    const std::string message = lastTransaction->Failed ? lastTransaction->Failed->ErrorMessage : "";
    // Compares the beginning only. With an empty expectation both sides are empty, and the check
    // of the state above decides alone.
    EXPECT_EQ(message.substr(0, verdict.told.size()), verdict.told);
  }
}

// Support finds a player's purchase by these lines. They must not contain receipts.
TEST_F(Stores, TellTheLogWhatWentWrong) {
  struct Line {
    int callback;
    const char *answer, *logged;
  };
  // The recorder is made before the answer and ends with this call, so a line is compared with
  // nothing but its own log output. In the answers the word "secret" stands where a token or
  // receipt would be.
  const auto check = [&](const Line& line) {
    LogRecorder log;
    answer(line.callback, line.answer);
    std::string text;
    for (const std::string& entry : log.take()) text += entry + "\n";
    EXPECT_THAT(text, testing::HasSubstr(line.logged));
    EXPECT_THAT(text, testing::Not(testing::HasSubstr("secret")));
  };
  {
    GooglePlayStore google(needs());
    // The numbers are those listed at answer: 3 for a purchase, 5 for finishing, 6 for the log.
    // The second answer has no product id, so the line shows an empty one and then the response,
    // whose purchase token has to be masked.
    const Line lines[] = {
        {3, "damaged", "ERROR Purchase callback response is null. response_string=damaged code=google_play_purchase"},
        {3, R"({"status":true,"INAPP_PURCHASE_DATA":"{\"orderId\":\"o\",\"purchaseToken\":\"secret\"}"})",
         "INFO Unable to find PurchaseRequest for productId=, transactionId=o, response={"},
        {5, R"({"status":true,"token":"other"})", "WARN CheckAndSetFinishTaskResult: completion source was null"},
        {6, R"({"logCode":7,"logLevel":2})",
         "INFO OnNativeLogCallback:: UndefinedTag: Item already owned ResponseCode=7"},
        {6, R"({"logCode":7,"logLevel":9})", "WARN OnNativeLogCallback:: invalid log level 9"}};
    for (const Line& line : lines) check(line);
    const auto listing = google.FetchProducts({"gems"});
    // A number stands where the list belongs. The task must end with an error that quotes the 7,
    // not with an empty listing.
    answer(2, R"({"status":true,"products":7})");
    EXPECT_EQ(listing.value().ErrorInfo()->Message,
              "FetchProducts: missing list of products, response_string=7 code=google_play_get_products_failure "
              "category=products_list_missing");
  }
  IOSStore apple(needs(), std::make_shared<IAppleStoreAdapter>());
  apple.Initialize();
  // Callback ids go on counting within one PluginCallbacks. The Google store took 1 to 6, so the
  // purchase callback of this second store is 6 + 3 = 9.
  check({6 + 3, R"({"product_identifier":"gems","transaction_state":9,"transaction_receipt":"12345678secret"})",
         "WARN Unrecognized iOS transactionState=9 response={"});
}

// A missing date is read as the first of all dates: the subscription is active.
TEST_F(Stores, KnowWhichSubscriptionsRun) {
  kit::WebServer services;
  services.on("iap/v3/subscriptions/getUserSubscriptions",
              {200, R"({"subscriptions":[{"product_id":"running","cancelled_at":"0001-01-01T00:00:00Z"},)"
                    R"({"product_id":"ended","cancelled_at":"2024-01-02T03:04:05Z"},)"
                    R"({"product_id":"damaged","cancelled_at":"soon"}]})"});
  kit::Connection connection(services.url());
  connection.login("mine", Pid(int64_t{20000000001}));
  const InAppPurchaseService service(connection.client, InAppPurchaseSettings().Build());
  const auto subscriptions = connection.wait(service.GetUserSubscriptionsInformation(true)).SuccessValue();
  // Three subscriptions were sent. The date "soon" cannot be read, so that entry is left out, and
  // the other two still arrive.
  ASSERT_EQ(subscriptions.size(), 2u);
  EXPECT_EQ(subscriptions.at("running").CancelledAt.ticks, 0);
  EXPECT_GT(subscriptions.at("ended").CancelledAt.ticks, 0);
}

// The game asks to save the card in both rounds, but a card that is saved already must not be
// saved again. The same id also travels under another key: card_to_charge for a saved card,
// payment_source_id for a new one.
TEST_F(Stores, InABrowserSaveOnlyNewCards) {
  kit::WebServer services;
  services.on("iap/v3/purchases", {200, "{}"});
  kit::Connection connection(services.url());
  connection.login("mine", Pid(int64_t{20000000001}));
  const InAppPurchaseService service(connection.client, InAppPurchaseSettings().Build());
  for (const bool isSaved : {false, true}) {
    connection.wait(service.MakeWebPurchase({.Id = "card", .IsUsingSavedCard = isSaved, .ShouldSaveCard = true}));
    const Value request = Json::Deserialize(services.requests().back().body);
    EXPECT_EQ(request["save_card"].asBool(), !isSaved);
    EXPECT_EQ(request[isSaved ? "card_to_charge" : "payment_source_id"].asText(), "card");
  }
}

// An answer is counted once before it is read and once after. At the start no product is known, so
// that part is empty. The end names the product with its parts in reverse, "a.gems" as "gems.a",
// or "-" if the answer holds none.
TEST_F(Stores, CountTheStartAndTheEndOfEachAnswer) {
  IOSStore store(needs(), std::make_shared<IAppleStoreAdapter>());
  store.Initialize();
  const std::pair<const char*, const char*> answers[] = {{"[]", "- ios_store"},
                                                         {R"({"product_identifier":"a.gems"})", "gems.a ios_store"}};
  for (const auto& [answer, end] : answers) {
    countedSteps.clear();
    this->answer(3, answer);
    EXPECT_EQ(countedSteps, (std::vector<std::string>{" start", end}));
  }
  EXPECT_FALSE(lastTransaction) << "the purchase is still undecided";
}

TEST_F(Stores, AppleReportsAPurchase) {
  struct Phone : IAppleStoreAdapter {
    // Only gems is still in flight on this phone, which decides below whose request survives the
    // pruning.
    base::OptText GetInflightPurchases() override { return R"({"status":true,"product_identifiers":["gems"]})"; }
  };
  IOSStore store(needs(), std::make_shared<Phone>());
  store.Initialize();
  // The first two rows have the same numbers, and the error domain alone makes the difference:
  // code 2 means that the player cancelled in SKErrorDomain, and nothing of the kind elsewhere.
  const std::pair<const char*, TransactionState> answers[] = {
      {R"("transaction_state":2,"error_code":2,"error_domain":"SKErrorDomain")", TransactionState::Cancelled},
      {R"("transaction_state":2,"error_code":2,"error_domain":"other")", TransactionState::Failed},
      {R"("transaction_state":4)", TransactionState::PendingApproval}};
  for (const auto& [text, state] : answers) {
    const auto buying = store.Purchase(PurchaseRequest("gems"), {});
    answer(3, R"({"product_identifier":"gems","transaction_identifier":"t",)" + std::string(text) + "}");
    EXPECT_EQ(lastTransaction->State, state) << text;
    // A purchase that waits for approval is undecided, so its task stays open while the other two
    // end.
    EXPECT_EQ(buying.ended(), state != TransactionState::PendingApproval);
  }
  // Both answers concern transaction "t", first as restored and then as purchased. The services
  // are offline, so the first save is still pending when the second answer comes, and the count
  // stays at 1.
  answer(3, R"({"product_identifier":"gems","transaction_identifier":"t","transaction_state":3})");
  answer(3, R"({"product_identifier":"gems","transaction_identifier":"t","transaction_state":1})");
  EXPECT_EQ(store.Saver().PendingSaves(), 1) << "restored purchases are saved as well, but each only once";

  EXPECT_TRUE(store.IsPurchaseInflight("gems"));
  requests->Add(PassthroughData(PurchaseRequest("coins")));
  requests->Add(PassthroughData(PurchaseRequest("gems")));
  store.PruneNonInflightPassthroughData();
  // A second repository on the same folder and name reads what was really written. Coins is not in
  // flight and was pruned, so one of the two requests is left.
  const RequestRepository repository(std::make_shared<FileStorage>(folder.path()), "kept");
  EXPECT_EQ(repository.Open([](const PassthroughData&) { return true; }).size(), 1u);
}

TEST_F(Stores, AmazonListsProductsInPieces) {
  AmazonStore store(needs());
  // With "a" and "b" these are 250 ids. At a hundred per call they make pieces of 100, 100 and 50,
  // hence three calls.
  std::vector<std::string> many(248, "p");
  many.insert(many.end(), {"a", "b"});
  const auto listing = store.FetchProducts(many);
  const auto callCount = std::count_if(plugin->calls.begin(), plugin->calls.end(),
                                       [](const auto& call) { return call.first == "getItemSkus"; });
  ASSERT_EQ(callCount, 3);
  // The listing has to wait for as many answers as there were calls. The third repeats "a", which
  // is counted once here, so two products remain.
  for (const char* id : {"a", "b", "a"}) {
    EXPECT_FALSE(listing.ended());
    answer(2, R"({"status":true,"products":[{"product_id":")" + std::string(id) +
                  R"(","title":"t","description":"d","price":"1"}]})");
  }
  EXPECT_EQ(listing.value().SuccessValue().Products.size(), 2u);
  // No answer describes "p". Its 248 mentions count as one invalid product, not as 248.
  EXPECT_EQ(listing.value().SuccessValue().Invalid.size(), 1u);

  const auto full = store.FetchProducts(std::vector<std::string>(100, "a"));
  answer(2, R"({"status":true,"products":[{"product_id":"a","title":"t","description":"d","price":"1"}]})");
  EXPECT_TRUE(full.ended()) << "a hundred products fit into one piece";

  const auto damaged = store.FetchProducts({"a"});
  answer(2, "[]");
  EXPECT_EQ(damaged.value().ErrorValue(), StoreProductsError::InvalidResponse);

  // The answer to an abandoned request must not count for the next one.
  const auto next = store.FetchProducts({"new"});
  // Product "a" was not asked for this time, so its late answer leaves the task open; "new" ends
  // it.
  for (const char* id : {"a", "new"}) {
    EXPECT_FALSE(next.ended());
    answer(2, R"({"status":true,"products":[{"product_id":")" + std::string(id) +
                  R"(","title":"t","description":"d","price":"1"}]})");
  }
  EXPECT_EQ(next.value().SuccessValue().Products.at(0).ProductId, "new");

  // The data hold no error code, so the 3 in the message comes from the error part that answer
  // adds.
  answer(3, R"({"status":false,"product_id":"a"})");
  EXPECT_EQ(lastTransaction->State, TransactionState::Failed) << "the error code must be used";
  EXPECT_EQ(lastTransaction->Failed->ErrorMessage,
            "OnPurchaseCallback exception occurred: Error message not found ResponseCode=3. "
            "error=amazon_purchase_failure, category=purchase_exception");

  // The store reports a purchase until it is consumed.
  const auto buying = store.Purchase(PurchaseRequest("a"), {});
  // Both rounds bring receipt "r". The first is counted as complete; the second is recognised as a
  // repeat and counted under the store's name, so one sale is not counted as two.
  for (int twice = 0; twice < 2; ++twice) {
    countedSteps.clear();
    answer(3, R"({"status":true,"product_id":"a","receipt_id":"r"})");
    EXPECT_EQ(countedSteps.back(), twice ? "a amazon_store" : "a complete");
  }
  EXPECT_TRUE(buying.value().IsSuccessful());
  // Neither answer has a receipt. If the missing id were remembered like a real one, the second
  // answer would look like a repeat of the first and its task would never end.
  for (const char* status : {"true", "false"}) {
    const auto next = store.Purchase(PurchaseRequest("a"), {});
    answer(3, R"({"product_id":"a","status":)" + std::string(status) + "}");
    EXPECT_TRUE(next.ended()) << "an answer without a receipt must not count as a duplicate";
  }
}

}  // namespace
}  // namespace sdk::payments
