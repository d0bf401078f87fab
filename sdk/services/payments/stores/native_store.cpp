/*
 * Runs the requests and callbacks that stores with a native plugin have in common. A request opens
 * a task source, lets the derived class call the plugin and returns the task, which a callback, an
 * exception or, for starting and listing products, a timeout ends later. Each callback first keeps
 * the raw result in rawResponse_, then passes the merged JSON to its handler, which uses the
 * derived class to read it. Purchase and finish tasks are kept in maps by key, while starting and
 * listing have one source each. A derived class must call callbackIds() and hand the ids to its
 * plugin before it asks for anything.
 */
#include "sdk/services/payments/stores/native_store.h"

#include "base/text/format.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/json.h"
#include "sdk/tasks/task.h"

namespace sdk::payments {

using base::Value;
using Util = CollectionsUtil;
using NativeLog = Log<StoreLog>;

namespace {

// Merges the JSON in "data" and "error"; "data" wins for equal keys.
Value merged(const PluginCallbackResult& result) {
  Value data = Json::TryDeserialize(result.Data());
  const Value error = Json::TryDeserialize(result.Error());
  // Unreadable data makes the whole response null, even if the error part is readable. Handlers
  // take null as an invalid answer and turn to rawResponse_ for the log.
  if (!data.isMap()) return {};
  if (error.isMap()) {
    for (const auto& [key, value] : error.asMap()) {
      // add refuses a key that is already there, so {"status":true} in the data outlives
      // {"status":false} in the error.
      if (!data.asMap().add(key, value)) NativeLog::Error("GetMergedDataErrorDictionary founds equal key: {0}", key);
    }
  }
  return data;
}

// Timeouts for requests to the plugin.
Task<> cancelLater(TaskSource<StoreProductsResult> source, InAppPurchaseSettingsPtr settings, const char* message) {
  // The parameters are taken by value, as this coroutine goes on after its caller has returned.
  const auto waiting = Pause(settings->StoreFetchProductsTimeout, settings->ThreadDispatcher);
  co_await waiting;
  // Succeeds only if the task is still open, so the warning appears for real timeouts and not
  // after each finished request.
  if (source.tryCancel()) NativeLog::Warn(message);
}
Task<> giveUpLater(TaskSource<Result<>> source, InAppPurchaseSettingsPtr settings, std::string reason,
                   std::string code) {
  const auto waiting = Pause(settings->StoreInitTimeout, settings->ThreadDispatcher);
  co_await waiting;
  // Ends with a failed result rather than a cancelled task, so whoever waits for the start gets a
  // reason to show.
  if (source.tryDone(FailedResult(reason + "."))) NativeLog::Warn("{0}, code={1}.", reason, code);
}

}  // namespace

base::Decimal PriceIn(const Value& product, std::string_view key, int64_t unit) {
  // A missing price reads as "0" and gives 0 without an error in the log. Only text that is no
  // number is logged.
  const std::string text = Util::GetString(product, key, "0");
  base::Decimal price;
  if (base::parse(text, price) != base::Parse::Ok) {
    NativeLog::Error("Could not convert {0} to decimal", text);
    return {};
  }
  // With unit 1 the parsed decimal is kept as it is. Otherwise the division goes through double:
  // 4990000 with unit 1000000 gives 4.99.
  return unit == 1 ? price : base::Decimal::fromDouble(price.toDouble() / static_cast<double>(unit));
}

// Shortens receipts, as a complete one could be used again.
std::string TextForLog(const Value& response) {
  if (!response.isMap()) return JsonText(response);
  Value shortened = response;
  for (const char* secret : {"INAPP_PURCHASE_DATA", "INAPP_DATA_SIGNATURE", "transaction_receipt"}) {
    // Only text values are shortened. The rest of the response stays readable for the support
    // team.
    if (shortened[secret].isText()) shortened.asMap().set(secret, BeginningOf(std::string(shortened[secret].asText())));
  }
  return LogText(shortened);
}

NativeStore::~NativeStore() {
  // The callbacks hold a plain pointer to this store, so none may stay registered after it. If
  // callbackIds() was never called, the list is empty and the null plugin_ is not touched.
  for (const std::string& id : callbackIds_) plugin_->UnregisterCallback(id);
}

// Registers the six callbacks on the first call and joins their ids with "|", as in "a|b|c".
const std::string& NativeStore::callbackIds() {
  using Handler = void (NativeStore::*)(const Response&);
  const auto listen = [this](Handler handler) {
    callbackIds_.push_back(plugin_->RegisterPluginCallback(
        [this, handler](const PluginCallbackResult& result) {
          // Set before the handler runs, because handlers read it without a check when they log a
          // bad response.
          rawResponse_ = result;
          (this->*handler)(merged(result));
        },
        true));
    joinedCallbackIds_ += (joinedCallbackIds_.empty() ? "" : "|") + callbackIds_.back();
  };
  // Later calls return the same text. Registering again would handle each answer twice.
  if (!joinedCallbackIds_.empty()) return joinedCallbackIds_;
  plugin_ = needs_.Callbacks();
  // The plugin tells the callbacks apart by position alone, so a changed order would send answers
  // to the wrong handler. Virtual handlers such as onRestored still reach the derived class
  // through these member pointers.
  listen(&NativeStore::onStarted);
  listen(&NativeStore::onListed);
  listen(&NativeStore::onPurchase);
  listen(&NativeStore::onRestored);
  listen(&NativeStore::onFinished);
  listen(&NativeStore::onLog);
  NativeLog::Trace("pluginBridgeCallbacks = {0}", joinedCallbackIds_);
  return joinedCallbackIds_;
}

// The map creates the source on the first request for a key. Further requests share its task until
// closeRequest removes it.
Task<Result<>> NativeStore::openRequest(OpenRequests& requests, const std::string& key) { return requests[key].task(); }

bool NativeStore::closeRequest(OpenRequests& requests, const std::string& key, const Result<>& result) {
  const auto found = requests.find(key);
  // Nobody is waiting, which is normal for a purchase from an earlier run.
  if (found == requests.end()) return false;
  // A copy, because erasing the entry destroys the one in the map.
  const TaskSource<Result<>> source = found->second;
  requests.erase(found);  // first, as the caller may ask again
  return source.tryDone(result);
}

// Logs the error and returns it to the caller.
Result<> NativeStore::logException(const char* step, const base::Error& error) const {
  NativeLog::Error(error, "Exception in {0}Store.{1}: {2}", texts_.Brand, step, error.message());
  return FailedResult(error.message());
}

// ---- starting ----

Task<Result<>> NativeStore::start(const std::function<void()>& ask) {
  // Replaces an earlier source, so callers check starting() first. A task still running would lose
  // its link to the callback and end only by its timeout.
  startSource_.emplace();
  const Task<Result<>> startTask = startSource_->task();
  // The timeout runs from before the plugin is asked. It holds its own copy of the source and does
  // nothing if the task has ended by then.
  LogExceptions(giveUpLater(*startSource_, needs_.Settings, std::string(texts_.Brand) + " Initialize timeout occurred",
                            failureCode("initialize_timeout")));
  try {
    ask();
  } catch (const base::Error& error) {
    // Ends the task at once instead of leaving the caller to wait for the timeout.
    startSource_->tryDone(logException("Initialize", error));
  }
  return startTask;
}

std::optional<Task<Result<>>> NativeStore::starting() const {
  return startSource_ && !startSource_->task().ended() ? std::optional(startSource_->task()) : std::nullopt;
}

void NativeStore::onStarted(const Response& response) {
  // Drops an answer that comes after the timeout or a second time. A null response is ignored too,
  // so the start then ends by its timeout.
  if (!starting() || response.isNull()) return;
  try {
    startSource_->tryDone(readStart(response));
  } catch (const base::Error& error) {
    startSource_->tryDone(logException("OnInitializeCallback", error));
  }
}

// ---- products ----

Task<StoreProductsResult> NativeStore::FetchProducts(std::vector<std::string> productIds) {
  // A new call takes over the single source. The task of an earlier, unanswered call is then ended
  // by its timeout, which has a copy of the old source.
  productsSource_.emplace();
  // Fetched now, since endProducts empties productsSource_ and may run before the return.
  const Task<StoreProductsResult> productsTask = productsSource_->task();
  LogExceptions(cancelLater(*productsSource_, needs_.Settings, texts_.Late));
  const bool isEmpty = productIds.empty();
  // The caller gets the error right away. The plugin's answer to the empty list then finds no
  // source and goes to onLateProducts.
  if (isEmpty) endProducts(StoreProductsResult::Error(StoreProductsError::EmptyResponse));
  askProducts(productIds);  // even for an empty list: some plugins need the call
  return productsTask;
}

void NativeStore::onListed(const Response& response) {
  // A timeout cancels the task but leaves the source in place, so a list that arrives afterwards
  // is still read here, and its result no longer changes the task.
  if (!productsSource_) return onLateProducts(response);
  try {
    onProducts(response);
  } catch (const base::Error& error) {
    // Only logs. A task that is still open is left to the timeout set in FetchProducts.
    NativeLog::Error(error, "OnGetProductsCallback exception, plugin_callback_data={0} code={1}",
                     rawResponse_->AsJsonString(), failureCode("get_products_failure"));
  }
}

void NativeStore::onProducts(const Response& response) {
  using enum StoreProductsError;
  // Checks in order of severity: no readable response, then a refusal, then a missing list. The
  // order matters because the later checks need a map.
  if (response.isNull()) {
    const base::OptText data = rawResponse_->Data();
    NativeLog::Error("OnGetProductsCallback: Invalid callback response, data={0} error={1}.", data,
                     rawResponse_->Error());
    // Uses the raw text, as the merged response is null and would say nothing.
    return endProducts(productsFailure(CouldNotReachStore, texts_.Unreadable, data.value_or("")));
  }
  if (!Util::GetBool(response, "status"))
    return endProducts(productsFailure(InvalidResponse, texts_.Refused, JsonText(response)));
  if (response["products"].isList()) return endProducts(readProducts(response["products"]));
  endProducts(
      productsFailure(InvalidResponse, texts_.NoList, JsonText(response), Util::GetString(response, "products")));
}

StoreProductsResult NativeStore::productsFailure(StoreProductsError error, const char* message,
                                                 const std::string& response, const std::string& products) const {
  return StoreProductsResult::Error(error,
                                    base::format(message, response, failureCode("get_products_failure"), products));
}

// Sorts the entries into Products and Invalid. The result is a success even if no product is
// valid, so callers have to look at both lists.
StoreProductsResult NativeStore::readProducts(const Value& list, Duplicates duplicates) const {
  StoreProducts found;
  for (const Value& entry : list.asList()) {
    if (!entry.isMap()) {
      NativeLog::Error(texts_.NoProduct, entry, failureCode("get_products_failure"));
      // An entry that is no map has nothing to show, so it appears in neither list.
      continue;
    }
    StoreProduct product = readProduct(entry);
    // "XXX" is the ISO 4217 code for no currency. It is set before the check below, so IsValid
    // sees it instead of an empty text.
    if (product.Currency.empty()) product.Currency = "XXX";
    if (!product.IsValid()) {
      NativeLog::Warn(texts_.Incomplete, product.ProductId, failureCode("get_products_failure"),
                      product.GetErrorReasonString());
    }
    // Compares with the valid products found so far. For the entries A, A, Reject gives one
    // product and one invalid entry, while Accept keeps both as products.
    const bool isDuplicate =
        duplicates == Duplicates::Reject && std::ranges::find(found.Products, product) != found.Products.end();
    (product.IsValid() && !isDuplicate ? found.Products : found.Invalid).push_back(std::move(product));
  }
  return StoreProductsResult::Success(std::move(found));
}

void NativeStore::endProducts(StoreProductsResult result) {
  result.PreventUncheckedError();
  // The member is emptied before the caller is informed. A caller that fetches again at once gets
  // a new source, which this call can no longer clear.
  if (const auto source = std::exchange(productsSource_, std::nullopt)) source->tryDone(std::move(result));
}

// ---- purchases ----

Task<Result<>> NativeStore::Purchase(const PurchaseRequest& request, const AdditionalPurchaseParams& params) {
  // Two purchases of the same product share one task, and a single answer ends it for both. There
  // is no timeout, so the task stays open until an answer or an exception.
  const Task<Result<>> purchaseTask = openRequest(purchaseRequests_, request.ProductId);
  try {
    askPurchase(request, params);
  } catch (const base::Error& error) {
    closeRequest(purchaseRequests_, request.ProductId, logException("Purchase", error));
  }
  return purchaseTask;
}

void NativeStore::onPurchase(const Response& response) {
  // Each path below ends with countEnd, so the tracking sees a matching pair.
  countStart();
  if (response.isNull()) {
    NativeLog::Error(
        "Purchase callback response is null. response_string={0} code={1} "
        "category=purchase_callback_invalid_response_data",
        BeginningOf(rawResponse_->Data().value_or("")), failureCode("purchase_failure"));
    return countEnd(texts_.Name, nullptr, {}, {});
  }
  // Declared outside the try block, so the catch clause can use the product to find the waiting
  // caller.
  PurchaseReport report;
  const TransactionData& transaction = report.Transaction;
  try {
    if (!readPurchase(response, report)) return countEnd(texts_.Name, nullptr, {}, {});
    // The transaction is neither saved nor its request closed if there is no outcome, but it is
    // still counted below.
    if (!report.HasNoOutcome) processPurchase(report, response);
  } catch (const base::Error& error) {
    closeRequest(purchaseRequests_, transaction.ProductId, logException("OnPurchaseCallback", error));
  }
  countEnd(texts_.Name, &transaction, report.Genus, report.Request);
}

void NativeStore::processPurchase(const PurchaseReport& report, const Response& response) {
  const TransactionData& transaction = report.Transaction;
  // A missing request is only logged. The purchase is saved all the same, as the user may have
  // paid for it in an earlier run.
  if (!report.Request) {
    NativeLog::LogLevel(
        texts_.UnaskedLevel, texts_.Unasked, transaction.ProductId, report.TransactionId,
        [&] { return TextForLog(response); }, failureCode("purchase_request_is_null"), report.Genus);
  }
  // Comes before the caller's task ends, so the transaction has been handed over for saving when
  // the caller continues.
  saver_.Save(transaction, report.Request);
  const bool isUndecided =
      transaction.State == TransactionState::PendingApproval || transaction.State == TransactionState::Unknown;
  // The request stays open, so that a later report with a final state can end the task.
  if (isUndecided) return;
  if (transaction.ProductId.empty()) return NativeLog::Warn("CheckAndCompletePurchaseTask: productId is null or empty");
  // Success means that the plugin's answer was processed, not that the user bought something: a
  // cancelled or failed transaction ends the task the same way and carries the outcome itself.
  // onRequestClosed runs only if a caller was waiting.
  if (closeRequest(purchaseRequests_, transaction.ProductId, Result<>::Success())) onRequestClosed(transaction);
}

void NativeStore::completeFinish(const std::string& id, const Result<>& result) {
  // The id is the key that the store gave to openRequest, which for Google Play is the purchase
  // token.
  if (id.empty()) return NativeLog::Warn("CheckAndSetFinishTaskResult: productId is null or empty !");
  if (!closeRequest(finishRequests_, id, result))
    NativeLog::Warn("CheckAndSetFinishTaskResult: completion source was null");
}

Passthrough NativeStore::requestFor(const std::string& transactionId, const std::string& productId) {
  // The transaction id comes first because it is exact. The product alone could match a newer
  // request for the same item.
  if (auto request = needs_.Requests->FindByTransactionId(transactionId)) return request;
  const auto open =
      needs_.Requests->Open([&](const PassthroughData& request) { return request.ProductId == productId; });
  if (open.empty()) return std::nullopt;
  const std::string& requestId = open.front().PurchaseRequestId;
  // Links the two, so that the next report of this transaction is found by the first lookup, even
  // with other open requests for the product. Without a transaction id there is nothing to link,
  // and a failed link does not keep the request from being used.
  if (!transactionId.empty() && !needs_.Requests->Associate(requestId, transactionId)) {
    NativeLog::Warn(
        "Unable to Associate Transaction with PassthroughData stored in the Repository. purchaseRequestId={0}, "
        "transactionId={1}",
        requestId, transactionId);
  }
  return open.front();
}

Task<> NativeStore::reclaim(std::function<Task<Result<>>()> send, int32_t retries, bool reportsResult) {
  RetryPolicy policy = needs_.Settings->Transaction;
  // Changes a local policy only, so other users of the settings keep their number of retries.
  policy.MaxRetries = retries;
  const Retry<Result<>> reclaiming({NativeLog::Instance(), "SubscriptionReclaim"}, std::move(send), policy,
                                   needs_.Settings->ThreadDispatcher);
  const auto log = [this](const char* format, const auto&... more) {
    NativeLog::LogLevel(texts_.ReclaimedLevel, format, texts_.Reclaimed, more...);
  };
  bool hasRestored = false;
  try {
    const Task<Result<>> reclaimTask = reclaiming.Run();
    // The code after the wait uses members of the store, so the wait is tied to the store's life_.
    const Result<> result = co_await base::within(life_, reclaimTask);
    hasRestored = result.IsSuccessful();
    if (hasRestored)
      log("{0}:: Result is successful");
    else
      log("{0}:: Result is not successful. Message = {1}.", result.ErrorInfo()->Message);
  } catch (const base::Error&) {
    // hasRestored is still false at this point, so an exception is reported like a refusal.
    log("{0}:: Either Faulted or cancelled");
  }
  // Outside the try block, so an error thrown by the Purchaser is not logged as a failed reclaim.
  if (reportsResult) needs_.Purchaser.OnPurchaseRestored(hasRestored);
}

// ---- the plugin's log ----

std::string NativeStore::describe(int32_t nativeCode, const std::string& message) const {
  // Puts the store's own text first, then the number, then the plugin's message if there is one.
  return messageOf(nativeCode) + " ResponseCode=" + std::to_string(nativeCode) +
         (message.empty() ? "" : " NativeMessage=" + message);
}

std::string NativeStore::failureCode(const char* failure) const {
  const std::string_view name = texts_.Name;
  // "google_play_store" is cut to "google_play_", which with "purchase_failure" gives
  // "google_play_purchase_failure". A name without "store" would be used whole.
  return std::string(name.substr(0, name.rfind("store"))) + failure;
}

void NativeStore::onLog(const Response& response) {
  if (response.isNull())
    return NativeLog::Warn("OnNativeLogCallback:: invalid callbackResult={0}", rawResponse_->AsJsonString());
  const int32_t code = Util::GetInt(response, "logCode"), level = Util::GetInt(response, "logLevel");
  // Zero is taken as a missing key, so a plugin cannot use 0 as a log code.
  if (code == 0) {
    return NativeLog::Warn("OnNativeLogCallback:: callbackResult={0} does not contain required key {1}",
                           LogText(response), "logCode");
  }
  // The level is a plain number from the plugin, so it is checked before use. With an unknown
  // level the message itself is not logged, but onNativeLog below still gets the code.
  if (!base::isDeclared(LogLevel(level)))
    NativeLog::Warn("OnNativeLogCallback:: invalid log level {0}", level);
  else
    NativeLog::LogLevel(LogLevel(level), "OnNativeLogCallback:: {0}: {1}",
                        Util::GetString(response, "logTag", "UndefinedTag"),
                        describe(code, Util::GetString(response, "logMessage")));
  onNativeLog(code);
}

}  // namespace sdk::payments
