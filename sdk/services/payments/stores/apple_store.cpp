/*
 * Runs the purchase flow of NativeStore over an IAppleStoreAdapter. Requests go out as plain
 * calls, and the responses are read into the shared transaction data. Initialize and
 * FinishPurchase report success without waiting for the plugin, so a finish that fails later is
 * only logged and counted. Restored receipts are passed to the service to reclaim subscriptions.
 * The native queue of unfinished products tells which stored requests are still of use.
 */
#include "sdk/services/payments/stores/apple_store.h"

#include "base/text/format.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/tasks/task.h"

namespace sdk::payments {

using base::Value;
using Util = CollectionsUtil;
using AppleLog = Log<IOSStore>;

namespace {

// The plugin sends these states as numbers, so the order is fixed: 1 is Purchased, 4 is Deferred.
// kStateNames must keep the same order.
enum class PaymentState { Purchasing, Purchased, Failed, Restored, Deferred };
// Has this meaning only within SKErrorDomain, so the domain is compared as well.
constexpr int32_t kCancelledByPlayer = 2;
constexpr const char* kStateNames[] = {"Purchasing", "Purchased", "Failed", "Restored", "Deferred"};

constexpr StoreTexts kAppleTexts{
    .Name = "ios_store",
    .Brand = "iOS",
    .Late = "iOS FetchProducts timeout occurred. code=ios_fetch_products_timeout",
    .Unreadable = "error response: {0}",
    .Refused = "invalid response from itune (no response or status = false): {0}",
    .NoList = "invalid response from itune (no products): {0}",
    .NoProduct =
        "Object cannot be cast to Dictionary<string,object>. Object={0} code={1} category=product_not_dictionary",
    .Incomplete = "StoreProducts is not valid. ProductId={0} code={1} category=store_product_not_valid",
    .Unasked =
        "Unable to find PassthroughData for productId={0}, transaction state={4}, transactionId={1} response={2} "
        "code={3}",
    .Reclaimed = "SubscriptionReclaimIos"};

}  // namespace

IOSStore::IOSStore(StoreNeeds needs, std::shared_ptr<IAppleStoreAdapter> adapter)
    : NativeStore(kAppleTexts, std::move(needs)), adapter_(std::move(adapter)) {}
IOSStore::~IOSStore() { AppleLog::Info("Entered IOSStore.Dispose()"); }

Task<Result<>> IOSStore::Initialize() {
  adapter_->Initialize("PluginCallbackBridge", callbackIds());
  // Succeeds at once, without a response from the plugin, unlike AmazonStore, which has one to
  // read in readStart.
  return base::finished(Result<>::Success());
}
void IOSStore::PostInitialize() {
  adapter_->PostInitialize();
  needs_.Purchaser.GetSubscriptionIntroductoryPricingEligibility();
}

// Sends all ids in one request, joined by commas without spaces: "a" and "b" become "a,b". Unlike
// Amazon's, the list is not split.
void IOSStore::askProducts(const std::vector<std::string>& productIds) {
  std::string joinedIds;
  for (const std::string& id : productIds) joinedIds += (joinedIds.empty() ? "" : ",") + id;
  adapter_->GetProducts(joinedIds);
}

StoreProduct IOSStore::readProduct(const Value& product) const {
  return {.ProductId = Util::GetString(product, "product_identifier"),
          .Name = Util::GetNullableString(product, "localized_name"),
          .Description = Util::GetNullableString(product, "localized_desc"),
          .DisplayPrice = Util::GetNullableString(product, "price"),
          .Currency = Util::GetString(product, "currency"),
          .PriceAmount = PriceIn(product, "price_amount")};
}

void IOSStore::askPurchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) {
  adapter_->Purchase(request.ProductId, params.UserHash);
}

bool IOSStore::readPurchase(const Response& response, PurchaseReport& report) {
  TransactionData& transaction = report.Transaction;
  transaction.ProductId = Util::GetString(response, "product_identifier");
  const int32_t state = Util::GetInt(response, "transaction_state");
  const std::string id = report.TransactionId = Util::GetString(response, "transaction_identifier");
  // Purchasing is only a step on the way. Leaving before requestFor keeps the request untouched
  // for the outcome that follows; the transaction id is already in the report.
  if (PaymentState(state) == PaymentState::Purchasing) return report.HasNoOutcome = true;
  const auto paid = [&] {
    // The values are given by position, so they must follow the order of the fields in
    // PurchaseData: id, receipt, date.
    return TransactionData::PurchaseData{id, Util::GetString(response, "transaction_receipt"),
                                         Util::GetString(response, "transaction_date")};
  };
  switch (PaymentState(state)) {
    case PaymentState::Purchased:
    // A restored purchase is treated like a new one and also ends as Completed.
    case PaymentState::Restored:
      transaction.State = TransactionState::Completed;
      transaction.Purchase = paid();
      break;
    case PaymentState::Deferred:  // needs another person's approval
      transaction.State = TransactionState::PendingApproval;
      // The purchase data is filled in although approval is pending, so code that uses it must
      // look at State and not just at whether Purchase is set.
      transaction.Purchase = paid();
      break;
    case PaymentState::Failed: {
      const int32_t code = Util::GetInt(response, "error_code");
      const std::string domain = Util::GetString(response, "error_domain");
      // Starts as Cancelled and is raised to Failed unless the player cancelled. Code 2 in
      // SKErrorDomain stays Cancelled without a reason; code 2 in another domain becomes Failed
      // with "SKError=2, Domain=...".
      transaction.State = TransactionState::Cancelled;
      if (code == kCancelledByPlayer && domain == "SKErrorDomain") break;
      transaction.State = TransactionState::Failed;
      const std::string message = Util::GetString(response, "error_message", "unknown");
      AppleLog::Warn(
          "Purchase failed with ErrorCode={0} Message={1} Domain={2} Response={3} code={4}", code, message, domain,
          [&] { return TextForLog(response); }, this->failureCode("purchase_failure"));
      transaction.Failed = {PurchaseError::PurchaseError,
                            base::format("SKError={0}, Domain={1}, Message={2}", code, domain, message)};
      break;
    }
    // An unknown state leaves State at its default but still goes through the matching below.
    default:
      AppleLog::Warn("Unrecognized iOS transactionState={0} response={1} code=ios_store_unknown_txn_state", state,
                     [&] { return TextForLog(response); });
  }
  // A negative state becomes a huge index and so fails the range check too. State 1 gives "1 -
  // Purchased"; 7 has no name and gives "7 - 7".
  const size_t index = static_cast<size_t>(state);
  const std::string name = index < std::size(kStateNames) ? kStateNames[index] : std::to_string(state);
  report.Request = requestFor(id, transaction.ProductId);
  report.Genus = std::to_string(state) + " - " + name;
  return true;
}

Task<Result<>> IOSStore::FinishPurchase(const TransactionData& transaction) {
  if (!Preconditions::True(transaction.Purchase.has_value(), "There is no purchase to finish."))
    return base::finished(FailedResult("Unable to Finish Transaction. TransactionId was not available."));
  // The adapter returns nothing, so the success below means only that the command was sent. Its
  // outcome arrives in onFinished.
  adapter_->FinishPurchase(transaction.Purchase->TransactionId);
  return base::finished(Result<>::Success());
}

void IOSStore::onFinished(const Response& response) {
  // No response at all counts as success here, the same as a true status.
  if (response.isNull() || Util::GetBool(response, "status")) return AppleLog::Trace("Finish purchase succeeded");
  // The code may come under either of two keys. If both are empty the error message takes its
  // place, so that the log and the count still show a cause.
  std::string code = Util::GetString(response, "errorCode", Util::GetString(response, "error_code"));
  if (code.empty()) code = Util::GetString(response, "error_message");
  const std::string message = Util::GetString(response, "errorMessage"),
                    domain = Util::GetString(response, "error_domain");
  AppleLog::Error("Finish purchase failed with ErrorCode={0} ErrorDomain={1} Message={2}", code, domain, message);
  needs_.Count({"finishPurchase", "failed", domain, code, message, ""});
}

void IOSStore::onRestored(const Response& response) {
  if (response.isNull()) return;
  const bool isRequested = Util::GetBool(response, "isUserInitiatedRefreshReceipt");
  const std::string receipt = Util::GetString(response, "transaction_receipt");
  // Both a failed status and a missing receipt end the restore, as there is nothing to send to the
  // service.
  if (!Util::GetBool(response, "status") || receipt.empty()) {
    if (Util::GetBool(response, "status")) {
      AppleLog::Trace("Entered IOSStore.OnRestorePurchaseCallback(). Receipt is null.");
    } else {
      AppleLog::Trace(
          "Entered IOSStore.OnRestorePurchaseCallback(). Status is false. error_message = {0}, "
          "isUserInitiatedRefreshReceipt = {1}",
          Util::GetString(response, "error_message"), isRequested);
    }
    // Only a restore the player asked for is answered with a failure; one that came by itself ends
    // with just the trace.
    if (isRequested) needs_.Purchaser.OnPurchaseRestored(false);
    return;
  }
  // The lambda holds copies because a retry can run after this method has returned and its locals
  // are gone. Nobody awaits the task, so its exceptions are logged here.
  LogExceptions(reclaim([service = needs_.Service, receipt] { return service->SubscriptionReclaim(receipt); },
                        needs_.Settings->Transaction.MaxRetries, isRequested));
}

// Asks the adapter and gets the answer in the same call. Each failure is logged and gives an empty
// list, so callers cannot tell it from an empty queue.
std::vector<std::string> IOSStore::inflight() const {
  const base::OptText text = adapter_->GetInflightPurchases();
  AppleLog::Trace("Received _QorvaneInAppPurchase_getUnfinishedProductIds with response {0}", text);
  const Value response = Json::TryDeserialize(text);
  if (Util::GetBool(response, "status")) return Util::GetListOrDefault<std::string>(response, "product_identifiers");
  // A map means that the plugin answered with a failure; anything else means there was no readable
  // answer.
  AppleLog::Error(response.isMap() ? "GetInflightPurchases has a failure status. response_string={0}, code={1}"
                                   : "GetInflightPurchases response is null. response_string={0}, code={1}",
                  text, failureCode("get_inflight_purchases_failure"));
  return {};
}

// Also false if the queue could not be read, so false does not prove that nothing is pending.
bool IOSStore::IsPurchaseInflight(const std::string& productId) {
  const auto products = inflight();
  return std::find(products.begin(), products.end(), productId) != products.end();
}

// Removes requests that never became a purchase, unless the store's queue is empty: then it may not be loaded yet.
void IOSStore::PruneNonInflightPassthroughData() {
  const auto products = inflight();
  // A failed read also gives an empty list, so it never leads to requests being deleted.
  if (products.empty()) return;
  // Compares product ids, not request ids: with only "a" in the queue, every open request for "a"
  // stays and one for "b" is removed.
  const auto obsolete = needs_.Requests->Open([&](const PassthroughData& request) {
    return std::find(products.begin(), products.end(), request.ProductId) == products.end();
  });
  needs_.Requests->Remove(obsolete, [this](const PassthroughData& request) {
    AppleLog::Info("Deleting passthrough data because it is not in the native queue {0}", request);
    needs_.Count({"synchronize_purchase_requests",
                  "delete",
                  sanitizedProductId(request.ProductId),
                  {},
                  {},
                  request.PurchaseRequestId});
  });
}

}  // namespace sdk::payments
