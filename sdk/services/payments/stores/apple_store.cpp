#include "sdk/services/payments/stores/apple_store.h"

#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/tasks/task.h"

namespace sdk::payments {

using base::Value;
using Util = CollectionsUtil;
using AppleLog = Log<IOSStore>;

namespace {

enum class PaymentState { Purchasing, Purchased, Failed, Restored, Deferred };
constexpr int32_t kCancelledByPlayer = 2;
constexpr const char* kStateNames[] = {"Purchasing", "Purchased", "Failed", "Restored", "Deferred"};

}  // namespace

Task<Result<>> IOSStore::Initialize() {
  adapter_->Initialize("PluginCallbackBridge", callbackIds());
  return base::finished(Result<>::Success());
}
void IOSStore::PostInitialize() {
  adapter_->PostInitialize();
  needs_.Purchaser.GetSubscriptionIntroductoryPricingEligibility();
}

void IOSStore::askProducts(const std::vector<std::string>& productIds) {
  std::string all;
  for (const std::string& id : productIds) all += (all.empty() ? "" : ",") + id;
  adapter_->GetProducts(all);
}

StoreProductsResult IOSStore::readProducts(const Answer& answer) {
  if (!Util::GetBool(answer, "status"))
    return StoreProductsResult::Error(StoreProductsError::InvalidResponse, "The store's answer has the status false.");
  return listedProducts(answer["products"], [](const Value& one) {
    return StoreProduct{.ProductId = Util::GetString(one, "product_identifier"),
                        .Name = Util::GetNullableString(one, "localized_name"),
                        .Description = Util::GetNullableString(one, "localized_desc"),
                        .DisplayPrice = Util::GetNullableString(one, "price"),
                        .Currency = Util::GetString(one, "currency"),
                        .PriceAmount = priceIn(one, "price_amount")};
  });
}

void IOSStore::askPurchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) {
  adapter_->Purchase(request.ProductId, params.UserHash);
}

bool IOSStore::readPurchase(const Answer& answer, Sold& known) {
  TransactionData& sold = known.Transaction;
  sold.ProductId = Util::GetString(answer, "product_identifier");
  const int32_t state = Util::GetInt(answer, "transaction_state");
  const std::string id = Util::GetString(answer, "transaction_identifier");
  if (PaymentState(state) == PaymentState::Purchasing) return known.DecidesNothing = true;
  const auto paid = [&] {
    return TransactionData::PurchaseData{id, Util::GetString(answer, "transaction_receipt"),
                                         Util::GetString(answer, "transaction_date")};
  };
  switch (PaymentState(state)) {
    case PaymentState::Purchased:
    case PaymentState::Restored:
      sold.State = TransactionState::Completed;
      sold.Purchase = paid();
      break;
    case PaymentState::Deferred:  // somebody else has to allow it
      sold.State = TransactionState::PendingApproval;
      sold.Purchase = paid();
      break;
    case PaymentState::Failed: {
      const int32_t code = Util::GetInt(answer, "error_code");
      const std::string domain = Util::GetString(answer, "error_domain");
      sold.State = TransactionState::Cancelled;
      if (code == kCancelledByPlayer && domain == "SKErrorDomain") break;
      sold.State = TransactionState::Failed;
      sold.Failed = {PurchaseError::PurchaseError,
                     "SKError=" + std::to_string(code) + ", Domain=" + domain +
                         ", Message=" + Util::GetString(answer, "error_message", "unknown")};
      break;
    }
    default:
      AppleLog::Warn("Unrecognized iOS transactionState={0} code=ios_store_unknown_txn_state", state);
  }
  const size_t place = static_cast<size_t>(state);
  const std::string name = place < std::size(kStateNames) ? kStateNames[place] : std::to_string(state);
  known.Request = requestFor(id, sold.ProductId);
  known.Genus = std::to_string(state) + " - " + name;
  return true;
}

Task<Result<>> IOSStore::FinishPurchase(const TransactionData& transaction) {
  if (!Preconditions::True(transaction.Purchase.has_value(), "There is no purchase to finish."))
    return base::finished(failure("Unable to Finish Transaction. TransactionId was not available."));
  adapter_->FinishPurchase(transaction.Purchase->TransactionId);
  return base::finished(Result<>::Success());
}

void IOSStore::onFinished(const Answer& answer) {
  if (answer.isNull() || Util::GetBool(answer, "status")) return;
  std::string code = Util::GetString(answer, "errorCode", Util::GetString(answer, "error_code"));
  if (code.empty()) code = Util::GetString(answer, "error_message");
  const std::string message = Util::GetString(answer, "errorMessage"), domain = Util::GetString(answer, "error_domain");
  AppleLog::Error("Finish purchase failed with ErrorCode={0} ErrorDomain={1} Message={2}", code, domain, message);
  needs_.Count({"finishPurchase", "failed", domain, code, message, ""});
}

void IOSStore::onRestored(const Answer& answer) {
  if (answer.isNull()) return;
  const bool asked = Util::GetBool(answer, "isUserInitiatedRefreshReceipt");
  const std::string receipt = Util::GetString(answer, "transaction_receipt");
  if (!Util::GetBool(answer, "status") || receipt.empty()) {
    if (asked) needs_.Purchaser.OnPurchaseRestored(false);
    return;
  }
  LogExceptions(reclaim([service = needs_.Service, receipt] { return service->SubscriptionReclaim(receipt); },
                        needs_.Settings->Transaction.MaxRetries, asked));
}

std::vector<std::string> IOSStore::inflight() const {
  const base::OptText text = adapter_->GetInflightPurchases();
  try {
    const Value answer = text ? Json::Deserialize(*text) : Value();
    if (Util::GetBool(answer, "status")) return Util::GetListOrDefault<std::string>(answer, "product_identifiers");
  } catch (const base::Error&) {
    // No better than no answer.
  }
  AppleLog::Error("Nobody knows which purchases are under way. code={0}", code("get_inflight_purchases_failure"));
  return {};
}

bool IOSStore::IsPurchaseInflight(const std::string& productId) {
  const auto products = inflight();
  return std::find(products.begin(), products.end(), productId) != products.end();
}

// Requests that never became a purchase. With an empty queue nothing is certain yet.
void IOSStore::PruneNonInflightPassthroughData() {
  const auto products = inflight();
  if (products.empty()) return;
  const auto gone = needs_.Requests->Open([&](const PassthroughData& one) {
    return std::find(products.begin(), products.end(), one.ProductId) == products.end();
  });
  needs_.Requests->Remove(gone, [this](const PassthroughData& request) {
    needs_.Count({"synchronize_purchase_requests",
                  "delete",
                  sanitizedProductId(request.ProductId),
                  {},
                  {},
                  request.PurchaseRequestId});
  });
}

}  // namespace sdk::payments
