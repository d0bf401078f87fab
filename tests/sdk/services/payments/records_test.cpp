/*
 * Checks payment records from catalogue text to stored purchase requests, along with the retry
 * loop. Catalogue tests build a signed document and parse it, or fetch one through fake transfers
 * that the test ends by hand. Request tests write real files into a temporary folder and open
 * several repositories on the same storage, so what one leaves on disk is what the next one finds.
 * Timed tests share a pattern: install a manual clock, create the loop queue, start the work, then
 * advance the clock and run the queue, because nothing moves on without those steps.
 */
#include <gmock/gmock-matchers.h>
#include <gtest/gtest.h>

#include "base/io/files.h"
#include "sdk/core/json.h"
#include "sdk/net/web_client.h"
#include "sdk/services/payments/catalog.h"
#include "sdk/services/payments/request_repository.h"
#include "tests/kit/wait.h"
#include "tests/sdk/net/fake_transfer.h"

namespace sdk::payments {
namespace {

using base::Value;

TEST(Catalogues, AreAcceptedOnlyWithTheirDigest) {
  const Value gems = Json::Deserialize(
      R"({"id":"gems","product_id":"a.b.c.gems","usd_amount":1.99,"adjustments":{"gems":100,"x":"y"},)"
      R"("billing_period":{"unit_of_time":"month","duration":1,"introductory_pricing":{}}})");
  // Of the five entries only gems survives: 7 is not a map, the next has a number as its
  // product_code, "eon" is no known unit, and the last has no unit at all.
  const Value list = Value::list(
      {gems, 7, Value::map({{"product_code", 7}, {"product_id", "x"}}),
       Json::Deserialize(R"({"id":"bad","product_id":"bad","billing_period":{"duration":1,"unit_of_time":"eon"}})"),
       Json::Deserialize(R"({"id":"odd","product_id":"odd","billing_period":{"duration":1}})")});
  // The digest depends on both the catalogue and the key, so signing with another key yields a
  // well-formed file that must still be refused.
  const auto file = [&](const Value& catalog, const std::string& key) {
    return Json::Serialize(Value::map({{"digest", CatalogDigestOf(catalog, key)}, {"catalog", catalog}}));
  };
  const CatalogResult good = ParseCatalog(file(list, "key"), "key");
  // ASSERT leaves the test on failure, which keeps the index [0] below from reading an empty list.
  ASSERT_EQ(good.SuccessValue().Products.size(), 1u) << "one invalid product must not spoil the catalogue";
  // Without store details the price text comes from usd_amount, so 1.99 becomes "$1.99", and the
  // product code comes from "id".
  const PurchasableItem item(good.SuccessValue().Products[0], std::nullopt);
  EXPECT_EQ(item.DisplayPrice, "$1.99");
  EXPECT_EQ(item.ProductCode, "gems");
  EXPECT_EQ(item.BillingPeriod->UnitOfTime, TimeUnit::Month);
  // An empty introductory_pricing object counts as no introductory price.
  EXPECT_FALSE(item.BillingPeriod->IntroPricing);
  // Only "gems":100 is kept, since the value of "x" is not a number.
  EXPECT_EQ(item.Adjustments.size(), 1u);
  EXPECT_EQ(*ReadPurchasableItem(ToJson(item)), item);

  // An empty object is reported like empty text, whereas an array is invalid. The last case
  // carries a correct digest, so it gets past that check and fails only for having no products.
  const std::pair<std::string, CatalogError> bad[] = {{"", CatalogError::EmptyResponse},
                                                      {"[]", CatalogError::InvalidResponse},
                                                      {"{}", CatalogError::EmptyResponse},
                                                      {file(list, "other"), CatalogError::InvalidDigest},
                                                      {file(Value::list(), "key"), CatalogError::NoProducts}};
  for (const auto& [text, error] : bad) EXPECT_EQ(ParseCatalog(text, "key").ErrorValue(), error) << text;
}

TEST(Catalogues, AreAwaitedOnlyAsLongAsTheSettingsSay) {
  const auto usesClock = base::useClock(std::make_shared<base::ManualClock>());
  const auto queue = base::LoopQueue::make();
  const auto frames = std::make_shared<FrameThreadDispatcher>();
  FakeTransfers transfers;
  const auto web = std::make_shared<KilnWebClient>(std::make_shared<const NetSettings>(), frames);
  web->CreateKilnWebRequestProxy = transfers.factory();
  InAppPurchaseSettings settings;
  settings.AssetHost = "host";
  // With no retries a single failed transfer settles the fetch, so no delay has to be played
  // through on the clock.
  settings.Catalog.MaxRetries = 0;
  settings.CatalogTimeout = base::TimeSpan::exactSeconds(7);
  // The service is a temporary that is gone after this statement, so the fetch must be able to
  // finish without it.
  const auto fetching = CatalogService(web, settings.Build()).FetchProducts();
  ASSERT_EQ(transfers.all.size(), 1u);
  EXPECT_EQ(transfers.all[0].call.timeoutSeconds, 7);
  transfers.all[0].timedOut = true;
  // The frame update lets the client notice the timed-out transfer; the queue then runs what was
  // waiting for it.
  frames->Update();
  queue->run();
  EXPECT_EQ(fetching.value().ErrorValue(), CatalogError::RequestFailed);
}

TEST(ProductIds, AreReversedAndCutTo45Characters) {
  // Parts between dots swap order but keep their own spelling, and empty parts stay: "a." has the
  // parts "a" and "", giving ".a".
  const std::pair<const char*, const char*> ids[] = {
      {"com.example.gems.pack1", "pack1.gems.example.com"}, {"a..b", "b..a"}, {"a.", ".a"}, {"", ""}};
  for (const auto& [id, sanitized] : ids) EXPECT_EQ(sanitizedProductId(id), sanitized);
  EXPECT_EQ(sanitizedProductId(std::string(50, 'x')).size(), 45u);
}

TEST(PurchaseRequests, OutliveTheGameWithTheirTransactions) {
  const base::TempFolder folder;
  const auto storage = std::make_shared<FileStorage>(folder.path());
  base::writeFile(folder.file("old.json"),
                  R"([{"request_id":"r0","product_id":"p","start_time_8601":"2024-01-02T03:04:05Z",)"
                  R"("metadata":{},"transaction_id":"t0"},{"request_id":"without metadata"}])");
  // A folder that already has the repository's file name makes the write fail. This must come
  // before the "kept" repository below, whose successful import removes old.json.
  base::makeFolder(folder.file("blocked.json"));  // the new file cannot be written
  EXPECT_TRUE(RequestRepository(storage, "blocked", "old.json").FindByTransactionId("t0"));
  EXPECT_TRUE(storage->Exists("old.json")) << "nothing else holds the paid purchase";
  base::writeFile(folder.file("damaged.json"), R"([{"request_id":"r0",)");
  RequestRepository(storage, "other", "damaged.json");
  EXPECT_TRUE(storage->Exists("damaged.json")) << "it may be repaired later";
  // Here the damaged file is the repository's own, not an old one to import, so it is moved aside
  // under a new name.
  RequestRepository(storage, "damaged");
  EXPECT_TRUE(storage->Exists("damaged.json.damaged"));
  const PassthroughData first(PurchaseRequest("p", Value::map({{"from", "shop"}}))), second(PurchaseRequest("p"));
  {
    // The inner scope destroys this repository before the next one opens "kept", so the later
    // lookups can rely only on what was stored.
    RequestRepository requests(storage, "kept", "old.json");
    EXPECT_FALSE(storage->Exists("old.json")) << "the old file must be imported";
    EXPECT_TRUE(requests.Add(first) && requests.Add(second));
    EXPECT_TRUE(requests.Associate(first.PurchaseRequestId, "t1"));
    // Associating t1 again moves it from the first request to the second.
    EXPECT_TRUE(requests.Associate(second.PurchaseRequestId, "t1"));
    EXPECT_FALSE(requests.Associate("unknown", "t1"));
  }
  RequestRepository requests(storage, "kept");
  EXPECT_EQ(requests.FindByTransactionId("t0")->PurchaseRequestId, "r0");
  EXPECT_EQ(requests.FindByTransactionId("t1"), second) << "a transaction has only one request";
  EXPECT_EQ(requests.FindByRequestId(first.PurchaseRequestId)->Metadata, first.Metadata);
  EXPECT_EQ(requests.FindByRequestId(first.PurchaseRequestId)->StartTime, first.StartTime);
  EXPECT_TRUE(requests.Remove(second.PurchaseRequestId));
  // Once the second request is removed, t1 finds nothing; it does not fall back to the first
  // request, which had it earlier.
  EXPECT_FALSE(requests.FindByTransactionId("t1"));
}

TEST(Transactions, ShowNoSecretsInTheLog) {
  TransactionData sold{.ProductId = "p", .State = TransactionState::Completed};
  // Each sensitive value contains the word "secret", so one substring check covers them all, while
  // the plain ids may still be printed.
  sold.Purchase = TransactionData::PurchaseData{
      .TransactionId = "t",
      .ReceiptData = "receipt-secret",
      .GooglePlay = TransactionData::GooglePlayData{"signature-secret", "", 0, "tokentoken-secret"}};
  EXPECT_THAT(sold.ToString(), testing::Not(testing::HasSubstr("secret")));
}

TEST(Retries, WaitLongerEachTimeAndCanBeHurried) {
  const RetryLog trying{Log<RequestRepository>::Instance(), "Try"};
  const auto clock = std::make_shared<base::ManualClock>();
  const auto uses = base::useClock(clock);
  const auto queue = base::LoopQueue::make();
  // The attempt numbered good is the first to succeed, so 5 means four failures before it.
  int tries = 0, good = 5;
  const auto attempt = [&] {
    return base::finished(++tries < good ? Result<>::Error(base::Any(), "not yet") : Result<>::Success());
  };
  // Returns the total number of attempts so far, not just those made during this step.
  const auto after = [&](double seconds) {
    clock->advance(seconds);
    queue->run();
    return tries;
  };
  // Waits start at 1 second, double, and stop growing at 5: 1, 2, 4, 5.
  const Retry<Result<>> retry(trying, attempt, {10, base::TimeSpan::exactSeconds(1), base::TimeSpan::exactSeconds(5)});
  const auto run = retry.Run();
  queue->run();
  EXPECT_EQ(tries, 1);
  EXPECT_EQ(after(1), 2);
  EXPECT_EQ(after(1.9), 2);
  EXPECT_EQ(after(0.1), 3);
  // Skips the 4-second wait, yet that wait still counts as used, so the next one is 8 cut to 5
  // seconds.
  retry.ForceRetryNow();
  EXPECT_EQ(after(0), 4);
  EXPECT_EQ(after(4.9), 4) << "the delay must grow all the same";
  EXPECT_EQ(after(0.1), 5);
  EXPECT_TRUE(run.value().IsSuccessful());

  tries = 0, good = 100;
  const Retry<Result<>> stopped(trying, attempt,
                                {10, base::TimeSpan::exactSeconds(1), base::TimeSpan::exactSeconds(5)});
  const auto stoppedRun = stopped.Run();
  queue->run();
  stopped.Stop();
  // One more attempt is still made after Stop, and its failure ends the run although the limit of
  // 10 is far off.
  EXPECT_EQ(after(100), 2);
  EXPECT_FALSE(stoppedRun.value().IsSuccessful());

  tries = 0, good = 2;
  const auto frames = std::make_shared<ManualThreadDispatcher>(false);
  const Retry<Result<>> paced(trying, attempt, {10, base::TimeSpan::exactSeconds(1), base::TimeSpan::exactSeconds(5)},
                              frames);
  const auto last = paced.Run();
  queue->run();
  // The first attempt ran without the dispatcher, but the second needs both the elapsed delay and
  // a turn of ProcessQueue.
  EXPECT_EQ(after(100), 1) << "the dispatcher has not run yet";
  frames->ProcessQueue();
  queue->run();
  EXPECT_TRUE(last.value().IsSuccessful());
  TaskUtil::Cleanup();
}

}  // namespace
}  // namespace sdk::payments
