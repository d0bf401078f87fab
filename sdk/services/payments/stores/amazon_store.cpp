/*
 * Translates between the purchase flow of NativeStore and a native Amazon billing object. Commands
 * go out through CallNative, and responses come back as maps that the read and on methods turn
 * into results. Product lists are split into batches and collected until the last one is in, so
 * only one listing may run at a time. Purchases are known by their receipt id, which also serves
 * to finish them and to recognise those already dealt with.
 */
#include "sdk/services/payments/stores/amazon_store.h"

#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/tasks/task.h"

namespace sdk::payments {

using base::Value;
using Util = CollectionsUtil;
using AmazonLog = Log<AmazonStore>;

namespace {

constexpr size_t kMaxProducts = 100;             // per request
constexpr int32_t kUnexpectedErrorCode = 10000;  // also sent if the player closes the screen

// Placeholders count by number, not by place: Unasked prints {3} before {2}, so keep the numbers
// when rewording.
constexpr StoreTexts kAmazonTexts{
    .Name = "amazon_store",
    .Brand = "Amazon",
    .Late = "Amazon FetchProducts timeout occurred, code=amazon_fetch_products_timeout.",
    .Unreadable = "product response: {0}",
    .Refused = "product response: {0}",
    .NoList = "products was missing from: {0}",
    .NoProduct =
        "Product could not cast to Dictionary<string, object>, product={0} code={1} category=product_not_dictionary",
    .Incomplete = "StoreProducts is not valid. ProductId={0}, code={1} category=store_product_not_valid",
    .Unasked = "Unable to find PurchaseRequest for productId={0}, transactionId={1}, code={3} response={2}",
    .Reclaimed = "AmazonStore",
    .UnaskedLevel = LogLevel::Error};

}  // namespace

AmazonStore::AmazonStore(StoreNeeds needs)
    : NativeStore(kAmazonTexts, std::move(needs)),
      billing_(NativePlugins::Current().Create(PluginClass, {std::string("PluginCallbackBridge")})) {
  // Registers the callbacks before any other command, so they are in place when bindService is
  // sent.
  CallNative(billing_, "setCallback", {callbackIds()});
}

std::string AmazonStore::messageOf(int32_t code) const {
  switch (code) {
    case kUnexpectedErrorCode:
      return "Unexpected Exception occurred in the native plugin";
    case 10001:
      return "Remote Exception occurred in the native plugin due to connection error";
    case 10002:
      return "Json parse exception occurred in the native plugin";
    case 10007:
      return "Amazon native product data response failed";
    case 10008:
      return "Amazon native purchase response failed";
    case 10009:
      return "Amazon native purchase updates response failed";
    // Any code not listed, 0 included, gets this general text instead of an error.
    default:
      return "Error message not found";
  }
}

Task<Result<>> AmazonStore::Initialize() {
  return start([this] { CallNative(billing_, "bindService"); });
}

Result<> AmazonStore::readStart(const Response& response) {
  if (!Util::GetBool(response, "status"))
    return FailedResult(describe(Util::GetInt(response, "errorCode"), Util::GetString(response, "errorMessage")));
  // Reached only after a successful start; a failed one leaves the flag as it was. The flag is
  // later copied into completed purchases.
  isSandbox_ = Util::GetBool(response, "sandbox_mode");
  AmazonLog::Info("Amazon sandbox_mode={0}", isSandbox_);
  return Result<>::Success();
}

// The store reports every unfinished purchase.
void AmazonStore::OnResume() { CallNative(billing_, "getPurchases", {std::string(R"({"reset":false})")}); }

// Takes the ids by value because the coroutine may wait for its turn long after the caller's own
// list is gone.
Task<StoreProductsResult> AmazonStore::FetchProducts(std::vector<std::string> productIds) {
  const auto life = life_.ref();
  const auto turn = listingLock_.take();
  // The hold lasts until the coroutine ends, so a second caller waits for the complete listing.
  // Otherwise its askProducts would reset the count and lists while batches of the first are still
  // arriving.
  const base::Hold hold = co_await turn;
  // The store may have been destroyed during the wait, so this check must come before any further
  // use of its members.
  if (!life) throw base::Cancelled("The store has closed.");
  const auto listing = NativeStore::FetchProducts(productIds);
  const StoreProductsResult result = co_await listing.inlined();
  co_return result;
}

void AmazonStore::askProducts(const std::vector<std::string>& productIds) {
  // The state is set before the first command, so that a response finds the count and the asked
  // ids of its own listing.
  receivedProducts_ = Value::list();
  askedProducts_ = {productIds.begin(), productIds.end()};
  // Rounds up: 250 ids give (250 + 99) / 100 = 3 batches, starting at 0, 100 and 200, the last
  // with 50 ids.
  pendingListCount_ = (productIds.size() + kMaxProducts - 1) / kMaxProducts;
  for (size_t from = 0; from < productIds.size(); from += kMaxProducts) {
    const size_t to = std::min(productIds.size(), from + kMaxProducts);
    CallNative(billing_, "getItemSkus",
               {Json::Serialize(std::vector<std::string>(productIds.begin() + static_cast<ptrdiff_t>(from),
                                                         productIds.begin() + static_cast<ptrdiff_t>(to)))});
  }
}

void AmazonStore::onProducts(const Response& response) {
  const Value& products = response["products"];
  const bool isRefused = !Util::GetBool(response, "status");
  if (isRefused || !products.isList() || products.size() == 0) {
    // One refused or empty batch ends the whole listing. pendingListCount_ keeps its value, by
    // which onLateProducts knows that further batches may still belong to this list.
    return endProducts(productsFailure(StoreProductsError::InvalidResponse,
                                       isRefused ? kAmazonTexts.Refused : kAmazonTexts.NoList, JsonText(response)));
  }
  // Entries that are not maps count as wanted, so they reach readProducts instead of vanishing
  // here.
  const auto isWanted = [this](const Value& product) {
    return !product.isMap() || askedProducts_.contains(Util::GetString(product, "product_id"));
  };
  // A batch without a single wanted entry comes from an earlier listing. It must not lower the
  // count, or the current listing would end before its own batches are in: if only "a" was asked
  // for, a late batch with "x" is logged and the count stays 1.
  if (std::none_of(products.asList().begin(), products.asList().end(), isWanted)) return logUnexpected(response);
  for (const Value& product : products.asList()) {
    if (isWanted(product)) receivedProducts_.asList().push_back(product);
  }
  // Reads the merged list and not each batch, so that the rule on duplicates also covers ids
  // repeated across batches.
  if (--pendingListCount_ == 0) endProducts(readProducts(receivedProducts_, Duplicates::Reject));
}

void AmazonStore::onLateProducts(const Response& response) {
  if (pendingListCount_ == 0) logUnexpected(response);  // otherwise it belongs to a list that was refused
}

void AmazonStore::logUnexpected(const Response& response) const {
  AmazonLog::Error(
      "We got an unexpected batch in OnGetProductsCallback. Too many batches. code={0} response_string={1}",
      failureCode("get_products_failure"), response);
}

// Amazon's price is taken as finished text only; currency and amount, which IOSStore fills in,
// keep their defaults.
StoreProduct AmazonStore::readProduct(const Value& product) const {
  return {.ProductId = Util::GetString(product, "product_id"),
          .Name = Util::GetNullableString(product, "title"),
          .Description = Util::GetNullableString(product, "description"),
          .DisplayPrice = Util::GetNullableString(product, "price")};
}

// The additional parameters are ignored, so a user hash does not reach this store.
void AmazonStore::askPurchase(const PurchaseRequest& request, const AdditionalPurchaseParams&) {
  CallNative(billing_, "purchase", {Json::Serialize(Value::map({{"product_id", request.ProductId}}))});
}

bool AmazonStore::readPurchase(const Response& response, PurchaseReport& report) {
  const std::string receipt = Util::GetString(response, "receipt_id");
  TransactionData& transaction = report.Transaction;
  transaction.ProductId = Util::GetString(response, "product_id");
  report.TransactionId = receipt;
  // The store reports unfinished purchases again on each resume. A receipt that is already closed
  // stops here, before requestFor could match it to a newer request for the same product.
  if (reportedReceipts_.contains(receipt)) {
    AmazonLog::Info("Purchase request for transactionId {0} has been completed", receipt);
    return report.HasNoOutcome = true;
  }
  report.Request = requestFor(receipt, transaction.ProductId);
  // A response may lack the product id; the request that was found then supplies it. Without a
  // request it stays empty.
  if (report.Request && transaction.ProductId.empty()) transaction.ProductId = report.Request->ProductId;
  const int32_t code = Util::GetInt(response, "errorCode");
  if (Util::GetBool(response, "status")) {
    transaction.State = TransactionState::Completed;
    transaction.Purchase = TransactionData::PurchaseData{
        .TransactionId = receipt,
        .Date = Util::GetString(response, "purchase_date"),
        .Amazon = TransactionData::AmazonData{Util::GetString(response, "user_id"), isSandbox_}};
  } else if (code == 0 || code == kUnexpectedErrorCode) {
    // Codes 0 and 10000 end here as a cancellation without a failure reason, as a closed screen
    // also sends 10000. Another code, such as 10008, is a failure.
    transaction.State = TransactionState::Cancelled;
    AmazonLog::Info("Amazon transaction was unsuccessful. Native Error Message={0}",
                    Util::GetString(response, "errorMessage"));
  } else {
    transaction.State = TransactionState::Failed;
    const std::string reason =
        "OnPurchaseCallback exception occurred: " + describe(code, Util::GetString(response, "errorMessage")) +
        ". error=" + this->failureCode("purchase_failure") + ", category=purchase_exception";
    // The text is passed as an argument and not as the format, because the native message in it
    // may contain braces.
    AmazonLog::Error("{0}", reason);
    transaction.Failed = {PurchaseError::PurchaseError, reason};
  }
  return true;
}

// Receipts are noted when the request closes and not when the purchase is read, so a purchase
// still open can be reported again and handled. They stay in the set for the life of the store.
void AmazonStore::onRequestClosed(const TransactionData& transaction) {
  if (!transaction.TransactionId().empty())
    reportedReceipts_.insert(transaction.TransactionId());  // failures have no id
}

Task<Result<>> AmazonStore::FinishPurchase(const TransactionData& transaction) {
  if (!Preconditions::True(transaction.Purchase.has_value(), "There is no purchase to finish."))
    return base::finished(FailedResult("Unable to Finish Transaction. Preconditions were not met."));
  const std::string receipt = transaction.TransactionId();
  // Opens the entry before sending the command, so that onFinished finds it however soon the
  // response comes. The receipt id is the key on both sides.
  const Task<Result<>> finishing = openRequest(finishRequests_, receipt);
  CallNative(billing_, "consume",
             {Json::Serialize(Value::map({{"receipt_id", receipt}, {"fulfillment_result", "FULFILLED"}}))});
  return finishing;
}

void AmazonStore::onFinished(const Response& response) {
  // A null response names no receipt, so there is no finish it could be matched to.
  if (response.isNull()) return;
  const int32_t code = Util::GetInt(response, "errorCode");
  completeFinish(Util::GetString(response, "receipt_id"),
                 Util::GetBool(response, "status")
                     ? Result<>::Success()
                     : FailedResult(describe(code, Util::GetString(response, "errorMessage"))));
}

}  // namespace sdk::payments
