#include "sdk/services/payments/stores/native_store.h"

#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/tasks/task.h"

namespace sdk::payments {

using base::Value;
using Util = CollectionsUtil;
using NativeLog = Log<StoreLog>;

Value parsed(const base::OptText& text) {
  try {
    return text && !text->empty() ? Json::Deserialize(*text) : Value();
  } catch (const base::Error&) {
    return {};
  }
}

namespace {

// Both parts are JSON in texts; what stands in "data" goes before what stands in "error".
Value merged(const PluginCallbackResult& result) {
  const Value data = parsed(result.Data()), error = parsed(result.Error());
  if (!data.isMap()) return {};
  if (error.isMap()) {
    for (const auto& [key, value] : error.asMap()) {
      if (!data.asMap().add(key, value)) NativeLog::Error("The plugin has answered twice for \"{0}\".", key);
    }
  }
  return data;
}

Task<> cancelLater(TaskSource<StoreProductsResult> source, InAppPurchaseSettingsPtr settings) {
  const auto waiting = Pause(settings->StoreFetchProductsTimeout, settings->ThreadDispatcher);
  co_await waiting;
  if (source.tryCancel()) NativeLog::Warn("The store has not listed its products in time.");
}

}  // namespace

base::Decimal priceIn(const Value& product, std::string_view key, int64_t unit) {
  const std::string text = Util::GetString(product, key, "0");
  base::Decimal price;
  if (base::parse(text, price) != base::Parse::Ok) {
    NativeLog::Error("Could not convert {0} to decimal", text);
    return {};
  }
  return unit == 1 ? price : base::Decimal::fromDouble(price.toDouble() / static_cast<double>(unit));
}

StoreProductsResult listedProducts(const Value& list, const std::function<StoreProduct(const Value&)>& read,
                                   bool eachOnce) {
  if (!list.isList())
    return StoreProductsResult::Error(StoreProductsError::InvalidResponse, "The store's answer lists no products.");
  StoreProducts found;
  for (const Value& one : list.asList()) {
    if (!one.isMap()) {
      NativeLog::Error("The store lists what is no product: {0}", one);
      continue;
    }
    StoreProduct product = read(one);
    if (product.Currency.empty()) product.Currency = "XXX";
    if (!product.IsValid()) NativeLog::Warn("The product {0} lacks: {1}", product.ProductId, product.Missing());
    const bool twice = eachOnce && std::ranges::find(found.Products, product) != found.Products.end();
    (product.IsValid() && !twice ? found.Products : found.Invalid).push_back(std::move(product));
  }
  return StoreProductsResult::Success(std::move(found));
}

NativeStore::~NativeStore() {
  for (const std::string& id : callbacks_) needs_.Callbacks().UnregisterCallback(id);
}

const std::string& NativeStore::callbackIds() {
  using Handler = void (NativeStore::*)(const Answer&);
  const auto listen = [this](Handler handler) {
    callbacks_.push_back(needs_.Callbacks().RegisterPluginCallback(
        [this, handler](const PluginCallbackResult& result) {
          silent_ = !result.Data() || result.Data()->empty();
          (this->*handler)(merged(result));
        },
        true));
    callbackIds_ += (callbackIds_.empty() ? "" : "|") + callbacks_.back();
  };
  if (!callbackIds_.empty()) return callbackIds_;
  listen(&NativeStore::onInitialized);
  listen(&NativeStore::onListed);
  listen(&NativeStore::onPurchase);
  listen(&NativeStore::onRestored);
  listen(&NativeStore::onFinished);
  listen(&NativeStore::onLog);
  return callbackIds_;
}

Task<Result<>> NativeStore::ask(Questions& questions, const std::string& key) { return questions[key].task(); }

bool NativeStore::answer(Questions& questions, const std::string& key, const Result<>& result) {
  const auto found = questions.find(key);
  if (found == questions.end()) return false;
  const TaskSource<Result<>> source = found->second;
  questions.erase(found);  // first: whoever waits may ask anew
  return source.tryDone(result);
}

// ---- products ----

Task<StoreProductsResult> NativeStore::FetchProducts(std::vector<std::string> productIds) {
  products_.emplace();
  const Task<StoreProductsResult> listing = products_->task();
  LogExceptions(cancelLater(*products_, needs_.Settings));
  const bool none = productIds.empty();
  if (none) endProducts(StoreProductsResult::Error(StoreProductsError::EmptyResponse));
  askProducts(productIds);  // also for none: the plugin may use the occasion
  return listing;
}

void NativeStore::onListed(const Answer& answer) {
  if (products_) onProducts(answer);  // else it comes too late, or unasked
}

void NativeStore::onProducts(const Answer& answer) {
  if (!answer.isNull()) return endProducts(readProducts(answer));
  NativeLog::Error("The store's list of products cannot be read. code={0}", code("get_products_failure"));
  endProducts(silent_ ? StoreProductsResult::Error(StoreProductsError::EmptyResponse)
                      : StoreProductsResult::Error(StoreProductsError::CouldNotReachStore,
                                                   "The store's answer cannot be read."));
}

void NativeStore::endProducts(StoreProductsResult result) {
  result.PreventUncheckedError();
  if (const auto asked = std::exchange(products_, std::nullopt)) asked->tryDone(std::move(result));
}

// ---- purchases ----

Task<Result<>> NativeStore::Purchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) {
  const Task<Result<>> buying = ask(buying_, request.ProductId);
  try {
    askPurchase(request, params);
  } catch (const base::Error& error) {
    NativeLog::Error(error, "The store cannot sell {0}. code={1}", request.ProductId, code("purchase_failure"));
    answer(buying_, request.ProductId, failure(error.message()));
  }
  return buying;
}

void NativeStore::onPurchase(const Answer& answer) {
  countStart();
  if (answer.isNull()) {
    NativeLog::Error("Purchase callback response is null. code={0} category=purchase_callback_invalid_response_data",
                     code("purchase_failure"));
    return countEnd(name_, nullptr, {}, {});
  }
  Sold sold;
  const TransactionData& transaction = sold.Transaction;
  try {
    if (!readPurchase(answer, sold)) return countEnd(name_, nullptr, {}, {});
    if (!sold.DecidesNothing) settle(sold);
  } catch (const base::Error& error) {
    NativeLog::Error(error, "The store's answer to a purchase cannot be used. code={0}", code("purchase_failure"));
    this->answer(buying_, transaction.ProductId, failure(error.message()));
  }
  countEnd(name_, &transaction, sold.Genus, sold.Request);
}

void NativeStore::settle(const Sold& sold) {
  const TransactionData& transaction = sold.Transaction;
  if (!sold.Request) {
    NativeLog::Info("Nobody knows who asked for productId={0}, transactionId={1}, code={2}", transaction.ProductId,
                    transaction.TransactionId(), code("purchase_request_is_null"));
  }
  saver_.Save(transaction, sold.Request);
  const bool open =
      transaction.State == TransactionState::PendingApproval || transaction.State == TransactionState::Unknown;
  if (!open && answer(buying_, transaction.ProductId, Result<>::Success())) onAnswered(transaction);
}

Passthrough NativeStore::requestFor(const std::string& transactionId, const std::string& productId) {
  if (auto known = needs_.Requests->FindByTransactionId(transactionId)) return known;
  const auto open = needs_.Requests->Open([&](const PassthroughData& one) { return one.ProductId == productId; });
  if (open.empty()) return std::nullopt;
  if (!transactionId.empty()) needs_.Requests->Associate(open.front().PurchaseRequestId, transactionId);
  return open.front();
}

Task<> NativeStore::reclaim(std::function<Task<Result<>>()> sending, int32_t retries, bool tell) {
  RetryPolicy policy = needs_.Settings->Transaction;
  policy.MaxRetries = retries;
  const Retry<Result<>> reclaiming("reclaim subscriptions", std::move(sending), policy,
                                   needs_.Settings->ThreadDispatcher);
  bool restored = false;
  try {
    const Task<Result<>> running = reclaiming.Run();
    const Result<> result = co_await base::within(life_, running);
    restored = result.IsSuccessful();
  } catch (const base::Error& error) {
    NativeLog::Info("The subscriptions could not be reclaimed: {0}", error.message());
  }
  if (tell) needs_.Purchaser.OnPurchaseRestored(restored);
}

// ---- what the plugin writes into its log ----

std::string NativeStore::describe(int32_t nativeCode, const std::string& message) const {
  return messageOf(nativeCode) + " ResponseCode=" + std::to_string(nativeCode) +
         (message.empty() ? "" : " NativeMessage=" + message);
}

std::string NativeStore::code(const char* failure) const {
  const std::string_view name = name_;
  return std::string(name.substr(0, name.rfind("store"))) + failure;
}

void NativeStore::onLog(const Answer& answer) {
  const int32_t code = Util::GetInt(answer, "logCode"), level = Util::GetInt(answer, "logLevel");
  if (code == 0 || !base::isDeclared(LogLevel(level)))
    return NativeLog::Warn("The plugin's log line is invalid: {0}", logText(answer));
  NativeLog::LogLevel(LogLevel(level), "{0}: {1}", Util::GetString(answer, "logTag", "UndefinedTag"),
                      describe(code, Util::GetString(answer, "logMessage")));
  onNativeLog(code);
}

}  // namespace sdk::payments
