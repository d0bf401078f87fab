/*
 * Connects the common flow of NativeStore to the Google Play plugin. Requests leave as plugin
 * calls by method name, mostly with JSON arguments, and the answers come back through the
 * callbacks that NativeStore registers, which then call the read and on methods here. A purchase
 * answer is first parsed into a GooglePlayResponse and classified, then turned into a transaction
 * and matched with the request behind it. Finishing a purchase is a second round trip, matched by
 * purchase token instead of product id. The constructor must register the callbacks before the
 * plugin object exists, because their ids are among its arguments.
 */
#include "sdk/services/payments/stores/google_play_store.h"

#include "base/data/guid.h"
#include "base/data/hash.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/core/time_util.h"
#include "sdk/tasks/task.h"

namespace sdk::payments {

using base::Value;
using Util = CollectionsUtil;
using GoogleLog = Log<GooglePlayStore>;

namespace {

// Replaces MaxRetries of the configured transaction policy when found receipts are sent.
constexpr int32_t kReclaimRetries = 5;
// Prices arrive in millionths of the currency unit, so 4990000 stands for 4.99.
constexpr int64_t kMicroUnits = 1'000'000;

// A null item counts as "inapp", so a product that the Purchaser does not find is still finished,
// as a one-time purchase.
const char* itemType(const PurchasableItemPtr& item) { return item && item->Subscription ? "subs" : "inapp"; }

// Name also supplies the prefix of all failure codes: failureCode cuts it at the last "store", so
// it has to keep that ending.
constexpr StoreTexts kGooglePlayTexts{
    .Name = "google_play_store",
    .Brand = "GooglePlay",
    .Late = "GooglePlay FetchProducts timeout occurred, code=google_play_fetch_products_timeout.",
    .Unreadable = "FetchProducts: bad response={0} code={1} category=fetch_products_bad_response",
    .Refused =
        "FetchProducts: response has status false, response_string={0} code={1} "
        "category=fetch_products_response_status_false",
    .NoList = "FetchProducts: missing list of products, response_string={2} code={1} category=products_list_missing",
    .NoProduct =
        "Product's object cannot be cast to Dictionary<string,object>. Object={0}, code={1} "
        "category=product_not_dictionary",
    .Incomplete = "StoreProduct is not valid. ProductId={0}. Reason: {2}, code={1} category=store_product_not_valid",
    .Unasked = "Unable to find PurchaseRequest for productId={0}, transactionId={1}, response={2}, code={3}",
    .Reclaimed = "GooglePlayStore.OnRestorePurchaseCallback()",
    .ReclaimedLevel = LogLevel::Debug};

}  // namespace

// A missing RESPONSE_CODE becomes -1 instead of 0, because 0 is what Classify requires for a
// success.
GooglePlayResponse::GooglePlayResponse(const Value& response)
    : Status(Util::GetBool(response, "status")),
      ResultCode(Util::GetInt(response, "RESULT_CODE")),
      ResponseCode(Util::GetInt(response, "RESPONSE_CODE", -1)),
      PurchaseData(Util::GetString(response, "INAPP_PURCHASE_DATA")),
      Signature(Util::GetString(response, "INAPP_DATA_SIGNATURE")),
      ErrorCode(Util::GetInt(response, "errorCode")),
      ErrorMessage(Util::GetString(response, "errorMessage")),
      DoNotCreateTransaction(Util::GetBool(response, "no_transaction")) {
  // The purchase is JSON text nested in the response, so it needs a second parse.
  const Value purchase = Json::TryDeserialize(PurchaseData);
  if (!purchase.isMap()) {
    // Without readable purchase data there can be no success. Classify tests Status for Success
    // only, so a cancelled or already owned purchase, which may come without data, is still
    // recognised.
    Status = false;
    return;
  }
  OrderId = Util::GetString(purchase, "orderId");
  PackageName = Util::GetString(purchase, "packageName");
  ProductId = Util::GetString(purchase, "productId");
  PurchaseTime = Util::GetLong(purchase, "purchaseTime");
  PurchaseToken = Util::GetString(purchase, "purchaseToken");
  // Gifts have no order id, so a stable one is derived from the token.
  if (!OrderId.empty()) return;
  GoogleLog::Info("Order id is empty. Using a hash of the purchase token instead.");
  // The hash gives the same id each time the same token is reported, which keeps later lookups by
  // transaction id working. If the token is empty too, the id stays empty and readPurchase deals
  // with it.
  if (!PurchaseToken.empty()) OrderId = base::hex(base::sha1(PurchaseToken));
}

std::string GooglePlayResponse::ISO8601_PurchaseTime() const {
  // The integer division drops the milliseconds before the conversion: 1700000000999 becomes
  // 1700000000 seconds.
  return ToServiceDate(TimeUtil::TimestampToDateTime(static_cast<double>(PurchaseTime / 1000)));
}

// Needs both codes, as neither decides alone. Result -1 with response 0 is Success if Status
// holds, -1 or 0 with response 1 is Cancelled, and 0 with response 7 is AlreadyOwned. Other pairs,
// such as -1 with 7, are Failed.
auto GooglePlayResponse::Classify() const -> Kind {
  if (Status && ResultCode == -1 && ResponseCode == 0) return Kind::Success;
  if ((ResultCode == -1 || ResultCode == 0) && ResponseCode == 1) return Kind::Cancelled;
  return ResultCode == 0 && ResponseCode == 7 ? Kind::AlreadyOwned : Kind::Failed;
}

GooglePlayStore::GooglePlayStore(StoreNeeds needs) : NativeStore(kGooglePlayTexts, std::move(needs)) {
  // Uses needs_ because the parameter was moved into the base class. callbackIds() registers the
  // callbacks and returns their ids as one text, so the plugin knows from the start where to
  // answer.
  billing_ = NativePlugins::Current().Create(
      PluginClass, {std::string("PluginCallbackBridge"), needs_.Settings->GooglePublicKey, callbackIds()});
}

std::string GooglePlayStore::messageOf(int32_t code) const {
  static const std::map<int32_t, const char*> messages = {
      {-2, "Billing is not supported for this device"},
      {3, "Billing unavailable"},
      {7, "Item already owned"},
      {10000, "Unexpected Exception occurred in the native plugin"},
      {10001, "Remote Exception occurred in the native plugin due to connection error"},
      {10002, "Json parse exception occurred in the native plugin"},
      {10004, "Receipt signature validation failed. Please make sure the GooglePlayKey is valid"},
      {10010, "InAppBillingService is null"},
      {10011, "Google Billing service disconnected"},
      {10012, "Google Billing service reconnected"},
      {10013, "Google Billing service connected"}};
  const auto found = messages.find(code);
  // An unlisted code stays visible in the log, because describe appends the number: "Error message
  // not found ResponseCode=5".
  return found == messages.end() ? "Error message not found" : found->second;
}

Task<Result<>> GooglePlayStore::Initialize() {
  // A second call during a start shares the running task, so the plugin is asked to connect only
  // once. After that task has ended, with success or failure, a new call starts again.
  if (const auto running = starting()) {
    GoogleLog::Warn("Called GooglePlayStore.Initialize twice before the first one finished.");
    return *running;
  }
  return start([this] { CallNative(billing_, "startServiceConnection"); });
}

Result<> GooglePlayStore::readStart(const Response& response) {
  if (Util::GetBool(response, "status")) return Result<>::Success();
  const int32_t code = Util::GetInt(response, "errorCode");
  const std::string message = Util::GetString(response, "errorMessage");
  // Code -2 puts the plugin's message under its own label. With the message "x" it gives "Billing
  // is not supported for this device ResponseCode=-2, SubMessage : x", while code 3 gives "Billing
  // unavailable ResponseCode=3 NativeMessage=x".
  return FailedResult(code == -2 ? describe(code, "") + ", SubMessage : " + message : describe(code, message));
}

// The store reports every unfinished purchase.
void GooglePlayStore::PostInitialize() {
  needs_.Purchaser.GetSubscriptionIntroductoryPricingEligibility();
  // Purchases reported without an open request are still saved by processPurchase, so nobody has
  // to wait for them here.
  CallNative(billing_, "getPurchases");
}

void GooglePlayStore::askProducts(const std::vector<std::string>& productIds) {
  // The ids travel as a single JSON array in one text argument, for example ["coins","gems"]. The
  // answer arrives in onListed.
  CallNative(billing_, "getItemSkus", {Json::Serialize(productIds)});
}

// Called by readProducts for entries that are maps. Missing values are not rejected here:
// readProducts fills in an empty currency and checks validity afterwards.
StoreProduct GooglePlayStore::readProduct(const Value& one) const {
  return {.ProductId = Util::GetString(one, "productId"),
          .Name = Util::GetNullableString(one, "title"),
          .Description = Util::GetNullableString(one, "description"),
          .DisplayPrice = Util::GetNullableString(one, "price"),
          .Currency = Util::GetString(one, "price_currency_code"),
          .PriceAmount = PriceIn(one, "price_amount_micros", kMicroUnits)};
}

// No request id is sent to the plugin. The answer is matched by order id or product id in
// requestFor, and the caller's task by product id.
void GooglePlayStore::askPurchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) {
  const Value arguments = Value::map({{"product_id", request.ProductId}, {"user_hash", params.UserHash}});
  CallNative(billing_, "purchase",
             {Json::Serialize(arguments), std::string(itemType(request.PurchasableItem)), std::string()});
}

// The reason for a failure, for the support team.
std::string GooglePlayStore::logFailure(const GooglePlayResponse& response, const Value& rawResponse,
                                        const Passthrough& request) const {
  const std::string codeText = " ResponseCode=" + std::to_string(response.ResponseCode);
  std::string reason;
  // The result code is checked first. One other than -1 or 0 fits no known outcome, so the whole
  // response is logged, with its receipt shortened.
  if (response.ResultCode != -1 && response.ResultCode != 0) {
    reason = "Purchase failed due to invalid result code. ResultCode=" + std::to_string(response.ResultCode) +
             ", response=" + TextForLog(rawResponse);
  } else if (response.ResponseCode <= 1) {
    // Response codes up to 1, including -1 for a missing one, do not explain a failure, so the
    // plugin's own error code is used. From 2 upwards the response code itself is part of the
    // reason.
    reason = describe(response.ErrorCode, response.ErrorMessage);
  } else {
    reason = (response.ErrorMessage.empty() ? "GooglePlay reported an error." : response.ErrorMessage) + codeText;
  }
  GoogleLog::Warn("{0}. request_id={1}, code={2}", reason, request ? request->PurchaseRequestId : "null",
                  failureCode("purchase_failure"));
  // The same text becomes the error message of the failed transaction.
  return reason;
}

// Fills the report step by step: product and order id, then the request, then the state. The
// product comes early because onPurchase uses it to find the waiting caller if a later step
// throws.
bool GooglePlayStore::readPurchase(const Response& rawResponse, PurchaseReport& report) {
  GooglePlayResponse response(rawResponse);
  TransactionData& transaction = report.Transaction;
  transaction.ProductId = response.ProductId;
  report.TransactionId = response.OrderId;
  if (response.DoNotCreateTransaction) {
    logFailure(response, rawResponse, std::nullopt);
    // Ends the handling in onPurchase: nothing is saved and no request is closed.
    return false;
  }
  // A reference into the report, so that assigning the request here also passes it on to
  // processPurchase and the tracking.
  Passthrough& request = report.Request;
  request = requestFor(response.OrderId, response.ProductId);
  // A response without a product can only belong to the latest request.
  if (!request && response.ProductId.empty()) {
    // The filter accepts every open request, and the first one is the latest.
    const auto open = needs_.Requests->Open([](const PassthroughData&) { return true; });
    if (!open.empty()) request = open.front();
  }
  // A cancelled purchase may come without purchase data and so without a product. With an empty
  // product processPurchase would return before it ends the caller's task.
  if (request && response.ProductId.empty()) transaction.ProductId = request->ProductId;

  // The starting state for AlreadyOwned and Failed. Only Success and Cancelled replace it.
  transaction.State = TransactionState::Failed;
  switch (response.Classify()) {
    case GooglePlayResponse::Kind::Success:
      if (response.OrderId.empty()) {
        GoogleLog::Info(
            "Order id is empty. Assumed this is a Google promotion order, code=google_play_order_id_missing, "
            "category=assuming_google_promo");
        // Reached only if the token was empty as well, since the constructor would otherwise have
        // derived an id from it. The random part keeps two such orders from sharing an id.
        response.OrderId = "Google_Promo_" + base::Guid::random().text();
      }
      transaction.State = TransactionState::Completed;
      // Set for a success only, and FinishPurchase refuses a transaction without it. The receipt
      // stays the exact text from Google, because the signature was made for that text and JSON
      // written anew could differ.
      transaction.Purchase = TransactionData::PurchaseData{
          .TransactionId = response.OrderId,
          .ReceiptData = response.PurchaseData,
          .Date = response.ISO8601_PurchaseTime(),
          .GooglePlay = TransactionData::GooglePlayData{response.Signature, response.PackageName, response.PurchaseTime,
                                                        response.PurchaseToken}};
      break;
    case GooglePlayResponse::Kind::Cancelled:
      transaction.State = TransactionState::Cancelled;
      break;
    case GooglePlayResponse::Kind::AlreadyOwned:  // paid but not finished: the store will report it
      // This attempt still fails for the caller, while the owned purchase comes in as a report of
      // its own.
      CallNative(billing_, "getPurchases");
      transaction.Failed = {PurchaseError::PurchaseError, "Item already owned"};
      break;
    case GooglePlayResponse::Kind::Failed:
      transaction.Failed = {PurchaseError::PurchaseError, logFailure(response, rawResponse, request)};
      break;
  }
  // The screen's result code as text, such as "-1", for the tracking.
  report.Genus = std::to_string(response.ResultCode);
  return true;
}

Task<Result<>> GooglePlayStore::FinishPurchase(const TransactionData& transaction) {
  const auto& purchase = transaction.Purchase;
  // Failed and cancelled transactions carry no purchase and end here, without a call to the
  // plugin.
  if (!Preconditions::True(purchase && purchase->GooglePlay, "The transaction is none of this store."))
    return base::finished(FailedResult("Unable to Finish Transaction. Preconditions were not met."));
  const std::string& token = purchase->GooglePlay->PurchaseToken;
  // Opened before the plugin is called, so that even an immediate answer finds it. The token is
  // the key because the plugin's answer names the token, not the product.
  const Task<Result<>> finishing = openRequest(finishRequests_, token);
  const Value arguments =
      Value::map({{"token", token}, {"itemType", itemType(needs_.Purchaser.ItemByProductId(transaction.ProductId))}});
  CallNative(billing_, "consumeAsync", {Json::Serialize(arguments)});
  return finishing;
}

void GooglePlayStore::onFinished(const Response& response) {
  // Without a response there is no token, so no waiting request could be found.
  if (response.isNull()) return;
  const bool hasSucceeded = Util::GetBool(response, "status");
  // The token must equal the one used in FinishPurchase. An empty or unknown one only leads to a
  // warning in completeFinish.
  completeFinish(
      Util::GetString(response, "token"),
      hasSucceeded ? Result<>::Success() : FailedResult("ErrorCode = " + Util::GetString(response, "errorCode")));
}

void GooglePlayStore::onRestored(const Response& response) {
  if (response.isNull())
    GoogleLog::Error("Entered GooglePlayStore.OnRestorePurchaseCallback(). restoreResponse is null.");
  if (!Util::GetBool(response, "status")) {
    GoogleLog::Trace("The store refuses to restore purchases: errorCode = {0}, errorMessage = {1}",
                     Util::GetInt(response, "errorCode", -1), Util::GetString(response, "errorMessage"));
    // The Purchaser has to hear the result on each path: false here, true if there is nothing to
    // send, and otherwise from reclaim once the service has answered.
    return needs_.Purchaser.OnPurchaseRestored(false);
  }
  Value receipts = Value::list();
  // The map has signatures as keys and purchase data as values. An entry "sig1": "data1" becomes
  // {"receipt_data": "data1", "receipt_signature": "sig1"} in the list.
  Util::SafeForEach<std::string>(response["receipts"], [&](std::string_view signature, std::string data) {
    receipts.asList().push_back(Value::map({{"receipt_data", data}, {"receipt_signature", signature}}));
  });
  if (receipts.size() == 0) {
    GoogleLog::Debug(
        "GooglePlayStore.OnRestorePurchaseCallback():: User has no purchases. Returning success without making a "
        "request.");
    return needs_.Purchaser.OnPurchaseRestored(true);
  }
  // The lambda owns its service pointer and receipts, since a retry can run long after this method
  // has returned.
  LogExceptions(reclaim([service = needs_.Service, receipts] { return service->SubscriptionReclaim(receipts); },
                        kReclaimRetries, true));
}

void GooglePlayStore::onNativeLog(int32_t code) {
  // Code -1 and code 10011 both count as a lost connection. The texts go to the tracking as they
  // stand, so changing their spelling would split the counts.
  const char* state = code == -1 || code == 10011 ? "disconnected"
                      : code == 10012             ? "Reconnected"
                      : code == 10013             ? "Connected"
                                                  : nullptr;
  if (!state) {
    return GoogleLog::Debug("TrackOnNativeStateChange:: Default switch case. Unknown log code. Log code = {0}", code);
  }
  needs_.Count({"native_plugin_android", "state_change", state, {}, {}, needs_.Purchaser.SessionId()});
}

}  // namespace sdk::payments
