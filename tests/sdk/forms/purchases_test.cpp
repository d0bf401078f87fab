/*
 * Checks the older purchase names, many of which wrap the newer payment types: transactions,
 * events, replies of services, catalogue entries, storage and settings. Data is built with
 * factories or read from maps and JSON, then looked at through the older names. The storage test
 * replaces the device information that the whole process shares, so it resets it before and after
 * use. Other tests record the log or stand in for the shop's resources.
 */
#include "sdk/forms/purchases.h"

#include <gtest/gtest.h>

#include "base/io/files.h"
#include "tests/kit/connection/connection.h"
#include "tests/sdk/tasks/logging/log_recorder.h"

namespace sdk::forms {
namespace {

TEST(OlderPurchases, ShowWhatAShopMayTellItsPlayers) {
  using Factory = GooglePlayTransactionFactory;
  payments::PurchaseRequest request("com.example.gems", base::Value::map({{"from", "shop"}}));
  // Two halves make a transaction: what the store returned, with token and receipt, and what was
  // passed through from the request, with its id and metadata.
  const GooglePlayTransaction sold = Factory::Create(
      Factory::CreateGooglePlayComplete("com.example.gems", "t", "r", "", "seal", "com.example", 1500, "token"),
      Factory::CreatePassthroughData(request));
  EXPECT_EQ(sold.PurchaseToken + sold.TransactionId() + sold.ReceiptData(), "tokentr");
  EXPECT_EQ(sold.RequestId(), request.RequestId);
  base::Value copy = sold.Metadata();
  copy.asMap().set("from", "elsewhere");
  EXPECT_EQ(sold.Metadata()["from"].asText(), "shop") << "the metadata must be a copy";
  // The parts between the dots are put in reverse order.
  EXPECT_EQ(sold.SanitizedProductId(), "gems.example.com");

  using enum payments::PurchaseError;
  // An error without an older counterpart gives none, but its message is kept.
  const std::pair<payments::PurchaseError, std::optional<payments::TransactionError>> failures[] = {
      {PrePurchaseAuthFailed, payments::TransactionError::RiskScreenFailed}, {StripeJsError, std::nullopt}};
  for (const auto& [error, shown] : failures) {
    const Transaction failed(Factory::CreateFailed("p", error, "why"));
    EXPECT_EQ(failed.Error(), shown);
    EXPECT_EQ(failed.ErrorMessage(), "why");
  }
  const PurchaseFailedEventArgs refused({Factory::CreateFailed("p", InvalidWebRequest, "why"), {}});
  // The older event has its own name for this error, while the text below still shows the newer
  // one. The missing request information is left blank there.
  EXPECT_EQ(refused.Error(), PurchaseFailedEventArgs::ErrorType::InvalidStripeRequest);
  EXPECT_EQ(refused.ToString(), "ProductId: p, PurchaseRequestInfo: , Error: InvalidWebRequest, ErrorMessage: why");
  const PurchaseCompleteEventArgs bought({sold.Data, sold.PassthoughData});
  EXPECT_EQ(bought.RequestInfo()->RequestId, request.RequestId);
  EXPECT_EQ(bought.GooglePlay()->Signature, "seal");
  // The Google Play part exists for a purchase completed through that store's factory call, not
  // for a plain one.
  EXPECT_FALSE(PurchaseCompleteEventArgs({Factory::CreateComplete("p", {"t", "r", ""}), {}}).GooglePlay());
}

TEST(OlderPurchases, ReadWhatTheirServicesAnswer) {
  using Answer = PurchaseGoogleCallbackResponse;
  // The result code is 0 in both replies, so the response code tells them apart: 1 for cancelled,
  // 7 for already owned. Text that is no JSON counts as a failure and does not throw.
  EXPECT_TRUE(Answer::Parse(R"({"RESULT_CODE":0,"RESPONSE_CODE":1})").IsPurchaseCancelled());
  EXPECT_TRUE(Answer::Parse(R"({"RESULT_CODE":0,"RESPONSE_CODE":7})").IsPurchaseAlreadyOwned());
  EXPECT_TRUE(Answer::Parse("damaged").IsPurchaseFailed());
  // The purchase data is JSON inside a JSON text. It has an order id but no product id, so the
  // first request below fills that in.
  Answer answer = Answer::Parse(R"({"INAPP_PURCHASE_DATA":"{\"orderId\":\"o\"}"})");
  answer.SetPurchaseRequestData(payments::PurchaseRequest("gems"));
  answer.SetPurchaseRequestData(payments::PurchaseRequest("coins"));
  EXPECT_EQ(answer.ProductId, "gems") << "a known product id must not be replaced";
  answer.PurchaseTime = 1500;
  // The time is in milliseconds, and 1500 is cut down to one second, not rounded up.
  EXPECT_EQ(answer.ISO8601_PurchaseTime(), "1970-01-01T00:00:01Z");
  // An empty key is read as no key at all.
  const std::pair<const char*, base::OptText> configurations[] = {{"key", "key"}, {"", std::nullopt}};
  for (const auto& [key, read] : configurations) {
    const auto map = base::Value::map({{"stripe", base::Value::map({{"pub_key", key}})}});
    EXPECT_EQ(WebConfigResult::FromDictionary(map).PublishableKey, read);
  }
}

TEST(OlderPurchases, ReadAndWriteTheCatalogue) {
  const auto product = CatalogProduct::FromDictionary(
      base::Value::map({{"id", "gems"}, {"billing_period", base::Value::map({{"unit_of_time", "week"}})}}));
  EXPECT_EQ(product.Id(), "gems");
  const base::Value map = product.AsDictionary();
  // The id is read from "id" but written as "product_code", and the unit of time comes back with a
  // capital letter.
  EXPECT_EQ(map["product_code"].asText(), "gems");
  EXPECT_TRUE(map["id"].isNull());
  EXPECT_EQ(map["billing_period"]["unit_of_time"].asText(), "Week");
}

TEST(OlderPurchases, ReadWhatIsKept) {
  const auto kept = std::make_shared<InMemoryPreferences>();
  // The storage and the catalogue share the same preferences. With an empty prefix the key is the
  // bare name, so what is saved here is what the catalogue loads.
  const auto storage = std::make_shared<PreferencesIOService>("", kept);
  const PrefsCatalogSerializer catalogue(kept, "catalogue");
  // An empty text counts as no cache, while an object without a catalogue is an error of its own.
  const std::pair<const char*, CatalogSerializerError> bad[] = {{"", CatalogSerializerError::NoCacheFound},
                                                                {"{}", CatalogSerializerError::Unknown}};
  for (const auto& [text, error] : bad) {
    storage->Save("catalogue", text);
    EXPECT_EQ(catalogue.Load().ErrorValue(), error);
  }

  storage->SaveString("requests", "{}", "json");
  EXPECT_EQ(storage->LoadString("requests", "").SuccessValue(), "{}") << "without a prefix, extensions are ignored";
  const auto preferences = std::make_shared<InMemoryPreferences>();
  PreferencesIOService("shop", preferences).SaveString("requests", "{}", "json");
  // With a prefix, the prefix, name and extension are joined by dashes.
  EXPECT_EQ(preferences->GetString("shop-requests-json"), "{}");
  const base::TempFolder folder;
  FileIOService files(folder.path());
  EXPECT_TRUE(files.SaveString("requests", "{}", "json"));
  EXPECT_TRUE(base::fileExists(folder.path() + "/requests.json"));
  EXPECT_FALSE(files.SaveString("requests", "", "json")) << "an empty text cannot be saved";
  // The refused save above has left the earlier text in place.
  EXPECT_EQ(files.LoadString("requests", "json").SuccessValue(), "{}");
  files.Delete("requests", "json");
  EXPECT_FALSE(files.LoadString("requests", "json").IsSuccessful());
  // A device that is known just by its data folder, here the temporary one.
  struct Phone : DeviceInfoDefault {
    explicit Phone(std::string folder) : folder(std::move(folder)) {}
    base::OptText PersistentDataPath() override { return folder; }
    const std::string folder;
  };
  DeviceInfo::Reset();
  const payments::InAppPurchaseSettings early;  // set up before the device is known
  DeviceInfo::InitializeWithCustomImplementation(std::make_shared<Phone>(folder.path()));
  // The folder is looked up when asked for, not when the settings are made, so settings made too
  // early still find it.
  EXPECT_EQ(early.FilesFolder(), folder.path());
  // An empty folder means the device's own data folder, and a plain name becomes a folder inside
  // it. Both files are looked for below.
  EXPECT_TRUE(FileIOService("").SaveString("requests", "{}", "json"));
  EXPECT_TRUE(FileIOService("shop").SaveString("requests", "{}", "json"));
  // The device information is shared, so the phone must be gone before other tests run.
  DeviceInfo::Reset();
  for (const char* file : {"/requests.json", "/shop/requests.json"})
    EXPECT_TRUE(base::fileExists(folder.path() + file)) << file;

  // Other names for the keys of the map. Reading must use the same names as writing, or it fails.
  constexpr PassthroughDataKeySchema own{"r", "p", "t", "m", "i"};
  payments::PurchaseRequest request("gems", base::Value::map({{"from", "shop"}}));
  const PassthroughData data{payments::PassthroughData(request)};
  const base::Value map = data.ToJsonDictionary(own);
  EXPECT_EQ(PassthroughData::FromJsonDict(map, own).SuccessValue().Metadata["from"].asText(), "shop");
  EXPECT_FALSE(PassthroughData::FromJsonDict(map).IsSuccessful()) << "the keys have different names";

  PassthroughDataRepository repository(storage, "requests");
  repository.Add(data);
  repository.Add(payments::PassthroughData(payments::PurchaseRequest("coins")));
  // Ties the first purchase to the transaction "t"; the second one stays without.
  repository.Associate(data.PurchaseRequestId, "t");
  // The pointer is null for a purchase without a transaction, so "coins" is found. The purchase
  // that has one is still kept, as the count below shows.
  const auto found = repository.Select([](const auto&, const std::string* transaction) { return !transaction; });
  EXPECT_EQ(found->ProductId, "coins");
  EXPECT_EQ(repository.SelectMany([](const auto&, const std::string*) { return true; }).size(), 2u);
}

// Such a setting still works; the log names a better way.
TEST(OlderPurchases, AreStillSetUpWithTheirOldNames) {
  InAppPurchaseSettings settings;
  (void)DeviceInfo::Platform();  // the first question logs that this is no phone
  // Begins after the platform was asked, which keeps that message out of the lines compared at the
  // end.
  LogRecorder log(LogLevel::Warn);
  settings.SetGameVersion("2");
  settings.SetStoreInitMaxRetryDelay(base::TimeSpan::exactSeconds(7));
  settings.AndroidStoreOverride(AndroidStore::Amazon);
  EXPECT_EQ(settings.ActiveStoreName(), "amazon");
  // No store has the number 5. It is logged, and the default store is used rather than the Amazon
  // store set before.
  settings.AndroidStoreOverride(AndroidStore(5));
  EXPECT_EQ(settings.ActiveStoreName(), "google_play") << "the platform's default store";
  EXPECT_EQ(settings.GameVersion, "2");
  EXPECT_EQ(settings.StoreInit.MaxDelay, base::TimeSpan::exactSeconds(7));
  // Choosing a valid store logs nothing, so there are three lines for the four calls.
  EXPECT_EQ(log.take(), (std::vector<std::string>{
                            "WARN Setting GameVersion directly is deprecated. Use the Builder instead.",
                            "WARN Setting StoreInitMaxRetryDelay directly is deprecated. Use the Builder instead.",
                            "WARN An AndroidStoreOverride value of 5 is not valid for the Android platform."}));
}

TEST(OlderPurchases, AreBuiltAgainFromOtherSettings) {
  InAppPurchaseSettings::Builder builder;
  builder.StoreInitMaxRetries = builder.CatalogMaxRetries = 5;
  const auto first = builder.Build();
  EXPECT_EQ(first->StoreInit.MaxRetries, 5);
  // Starting from finished settings keeps the catalogue's 5 retries, but the start of the store
  // goes back to trying forever.
  const auto second = InAppPurchaseSettings::Builder(*first).Build();
  EXPECT_EQ(second->StoreInit.MaxRetries, payments::RetryPolicy::Forever)
      << "a store that failed may become available again";
  EXPECT_EQ(second->Catalog.MaxRetries, 5);
}

TEST(OlderPurchases, BeginWithTheCatalogueInAnyFolder) {
  const base::TempFolder folder;
  // No answer is needed from this address, because the shop is only created and asked for what is
  // pending.
  kit::Connection connection("http://127.0.0.1:1");
  payments::InAppPurchaseSettings settings;
  settings.Folder = folder.path();
  // The simulator takes the place of a real store.
  settings.StoreOverride = payments::Store::Simulator;
  settings.ThreadDispatcher = connection.dispatcher;
  std::string read;
  // The resource callback notes the path it is asked for and finds nothing. The shop must still be
  // created without a catalogue, and the path is the given folder followed by the game's SKU, with
  // no extension.
  const auto shop = CreateWithCatalogFromFile({.Client = connection.client,
                                               .Web = connection.web,
                                               .Settings = settings.Build(),
                                               .Count = [](const auto&) {},
                                               .FindResource =
                                                   [&](const std::string& path) {
                                                     read = path;
                                                     return base::OptText();
                                                   }},
                                              "Shop");
  EXPECT_EQ(read, "Shop/" + settings.GameSku());
  EXPECT_TRUE(shop->GetPendingCompletion().empty());
}

TEST(OlderPurchases, SayWhatAProductLacks) {
  StoreProduct product = StoreProduct::FromDictionary(base::Value::map({{"productId", "p"}, {"currency", ""}}));
  // An empty currency becomes XXX, the standard code for no currency, so it is not among the
  // faults below.
  EXPECT_EQ(product.Currency, "XXX");
  EXPECT_EQ(product.GetErrorReasonString(), "Name is invalid. Description is invalid. DisplayPrice is invalid.");
  // Clearing the id puts a line for it at the front. This report has one line per fault, whereas
  // the one above is a single line and speaks of invalid values.
  product.ProductId.clear();
  EXPECT_EQ(product.ValidationErrorInfo(),
            "Product Id was null.\nName was null.\nDescription was null.\nDisplayPrice was null.\n");
  constexpr StoreProductKeySchema own{"id", "n", "d", "p", "c", "a"};
  // With its own key names, the map holds the currency under "c".
  EXPECT_EQ(product.ToDictionary(own)["c"].asText(), "XXX");
}

}  // namespace
}  // namespace sdk::forms
