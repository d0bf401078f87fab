#include "sdk/services/payments/stores/amazon_store.h"

#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/tasks/task.h"

namespace sdk::payments {

using base::Value;
using Util = CollectionsUtil;
using AmazonLog = Log<AmazonStore>;

namespace {

constexpr size_t kMostProducts = 100;   // of one question
constexpr int32_t kUnexpected = 10000;  // also told when the player just leaves

Task<> giveUpLater(TaskSource<Result<>> starting, InAppPurchaseSettingsPtr settings) {
  const auto waiting = Pause(settings->StoreInitTimeout, settings->ThreadDispatcher);
  co_await waiting;
  if (starting.tryDone(failure("Amazon Initialize timeout occurred.")))
    AmazonLog::Warn("Amazon Initialize timeout occurred, code=amazon_initialize_timeout.");
}

}  // namespace

AmazonStore::AmazonStore(StoreNeeds needs)
    : NativeStore("amazon_store", std::move(needs)),
      billing_(NativePlugins::Current().Create(PluginClass, {std::string("PluginCallbackBridge")})) {
  call(billing_, "setCallback", {callbackIds()});
}

std::string AmazonStore::messageOf(int32_t code) const {
  switch (code) {
    case kUnexpected:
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
    default:
      return "Error message not found";
  }
}

Task<Result<>> AmazonStore::Initialize() {
  starting_.emplace();
  const Task<Result<>> starting = starting_->task();
  LogExceptions(giveUpLater(*starting_, needs_.Settings));
  call(billing_, "bindService");
  return starting;
}

void AmazonStore::onInitialized(const Answer& answer) {
  if (!starting_ || answer.isNull()) return;
  if (Util::GetBool(answer, "status")) {
    sandbox_ = Util::GetBool(answer, "sandbox_mode");
    starting_->tryDone(Result<>::Success());
  } else {
    starting_->tryDone(failure(describe(Util::GetInt(answer, "errorCode"), Util::GetString(answer, "errorMessage"))));
  }
}

// The store tells of every purchase that was never finished.
void AmazonStore::OnResume() { call(billing_, "getPurchases", {std::string(R"({"reset":false})")}); }

Task<StoreProductsResult> AmazonStore::FetchProducts(std::vector<std::string> productIds) {
  return listing_.Lock([this, life = life_.ref(), ids = std::move(productIds)] {
    return life ? NativeStore::FetchProducts(ids) : base::cancelled<StoreProductsResult>();
  });
}

void AmazonStore::askProducts(const std::vector<std::string>& productIds) {
  listed_ = Value::list();
  asked_ = {productIds.begin(), productIds.end()};
  open_ = (productIds.size() + kMostProducts - 1) / kMostProducts;
  for (size_t from = 0; from < productIds.size(); from += kMostProducts) {
    const size_t to = std::min(productIds.size(), from + kMostProducts);
    call(billing_, "getItemSkus",
         {Json::Serialize(std::vector<std::string>(productIds.begin() + static_cast<ptrdiff_t>(from),
                                                   productIds.begin() + static_cast<ptrdiff_t>(to)))});
  }
}

void AmazonStore::onProducts(const Answer& answer) {
  const Value& products = answer["products"];
  if (!Util::GetBool(answer, "status") || products.size() == 0 || !products.isList()) {
    return endProducts(StoreProductsResult::Error(StoreProductsError::InvalidResponse, "One of the lists is missing."));
  }
  const auto wanted = [this](const Value& one) {
    return !one.isMap() || asked_.contains(Util::GetString(one, "product_id"));
  };
  if (std::none_of(products.asList().begin(), products.asList().end(), wanted))
    return AmazonLog::Warn("We got an unexpected batch in OnGetProductsCallback. code={0}",
                           code("get_products_failure"));
  for (const Value& one : products.asList()) {
    if (wanted(one)) listed_.asList().push_back(one);
  }
  if (--open_ == 0) endProducts(readProducts(answer));
}

StoreProductsResult AmazonStore::readProducts(const Answer&) {
  const auto read = [](const Value& one) {
    return StoreProduct{.ProductId = Util::GetString(one, "product_id"),
                        .Name = Util::GetNullableString(one, "title"),
                        .Description = Util::GetNullableString(one, "description"),
                        .DisplayPrice = Util::GetNullableString(one, "price")};
  };
  return listedProducts(listed_, read, true);
}

void AmazonStore::askPurchase(const PurchaseRequest& request, const AdditionalPurchaseParams&) {
  call(billing_, "purchase", {Json::Serialize(Value::map({{"product_id", request.ProductId}}))});
}

bool AmazonStore::readPurchase(const Answer& answer, Sold& known) {
  const std::string receipt = Util::GetString(answer, "receipt_id");
  TransactionData& sold = known.Transaction;
  sold.ProductId = Util::GetString(answer, "product_id");
  if (receipts_.contains(receipt)) {
    AmazonLog::Info("Purchase request for transactionId {0} has been completed", receipt);
    return known.DecidesNothing = true;
  }
  known.Request = requestFor(receipt, sold.ProductId);
  if (known.Request && sold.ProductId.empty()) sold.ProductId = known.Request->ProductId;
  const int32_t code = Util::GetInt(answer, "errorCode");
  if (Util::GetBool(answer, "status")) {
    sold.State = TransactionState::Completed;
    sold.Purchase = TransactionData::PurchaseData{
        .TransactionId = receipt,
        .Date = Util::GetString(answer, "purchase_date"),
        .Amazon = TransactionData::AmazonData{Util::GetString(answer, "user_id"), sandbox_}};
  } else if (code == 0 || code == kUnexpected) {
    sold.State = TransactionState::Cancelled;
  } else {
    sold.State = TransactionState::Failed;
    const std::string why =
        "OnPurchaseCallback exception occurred: " + describe(code, Util::GetString(answer, "errorMessage")) +
        ". error=" + this->code("purchase_failure") + ", category=purchase_exception";
    AmazonLog::Error("{0}", why);
    sold.Failed = {PurchaseError::PurchaseError, why};
  }
  return true;
}

void AmazonStore::onAnswered(const TransactionData& sold) {
  if (!sold.TransactionId().empty()) receipts_.insert(sold.TransactionId());  // refusals come without one, too
}

Task<Result<>> AmazonStore::FinishPurchase(const TransactionData& transaction) {
  if (!Preconditions::True(transaction.Purchase.has_value(), "There is no purchase to finish."))
    return base::finished(failure("Unable to Finish Transaction. Preconditions were not met."));
  const std::string receipt = transaction.TransactionId();
  const Task<Result<>> finishing = ask(finishing_, receipt);
  call(billing_, "consume",
       {Json::Serialize(Value::map({{"receipt_id", receipt}, {"fulfillment_result", "FULFILLED"}}))});
  return finishing;
}

void AmazonStore::onFinished(const Answer& answer) {
  if (answer.isNull()) return;
  const int32_t code = Util::GetInt(answer, "errorCode");
  NativeStore::answer(finishing_, Util::GetString(answer, "receipt_id"),
                      Util::GetBool(answer, "status")
                          ? Result<>::Success()
                          : failure(describe(code, Util::GetString(answer, "errorMessage"))));
}

}  // namespace sdk::payments
