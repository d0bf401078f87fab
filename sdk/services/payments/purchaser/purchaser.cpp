#include "sdk/services/payments/purchaser/purchaser.h"

#include "base/data/hash.h"
#include "sdk/core/collections_util.h"
#include "sdk/core/events_util.h"
#include "sdk/core/time_util.h"

namespace sdk::payments {

using base::Value;
using Util = CollectionsUtil;
using PurchaserLog = Log<InAppPurchaser>;

namespace {

// Who buys, without saying who it is.
base::OptText userHash(const ServiceClientPtr& client) {
  const auto session = client->Session();
  if (!session) return std::nullopt;
  return "u-" + base::hex(base::sha1(session->Qid().ToString()));
}

}  // namespace

// ---- buying ----

Task<Result<>> InAppPurchaser::Purchase(PurchaseRequest request) {
  MultiPreconditions checks;
  checks.NotNullOrEmpty(request.ProductId, "productId");
  checks.NotNullOrEmpty(request.RequestId, "requestId");
  checks.False(IsDisposed(), "isDisposed");
  if (!checks.IsSuccessful()) return base::finished(failure(checks.ErrorMessage()));
  if (!request.PurchasableItem) request.PurchasableItem = ItemByProductId(request.ProductId);
  return purchase(std::move(request));
}

Task<Result<>> InAppPurchaser::purchase(PurchaseRequest request) {
  const std::string product = sanitizedProductId(request.ProductId);
  count("purchase", {"initiated", product, settings_->GameVersion}, request.RequestId);
  count("purchase", {"initiated_detail", product, request.RequestId});
  const bool mobile = settings_->IsActiveStoreMobile();
  const auto screening = service_->InitializePurchase(request, mobile ? "" : webLocale_, mobile ? "" : webCurrency_);
  const PaymentsAnswer screened = co_await base::within(life_, screening);
  if (refuse(screened, request)) co_return Result<>::Success();
  if (std::string url = Util::GetString(screened.Body, "product_url"); !url.empty())
    request.ProductUrl = std::move(url);

  if (starting_) starting_->ForceRetryNow();
  const Task<StoreState> waiting = storeState();
  const StoreState state = co_await base::within(life_, waiting);
  if (state != StoreState::Started) {
    fail(request, PurchaseError::NotInitialized,
         state == StoreState::TimedOut ? "Store init timed out." : "Store failed to initialize.");
    co_return Result<>::Success();
  }
  if (store().CanAccessInflightPurchases()) {
    if (store().IsPurchaseInflight(request.ProductId)) {
      const Passthrough earlier = requests_->FindAssociated(request.ProductId);
      count("purchase", {"synchronized", product, earlier ? earlier->PurchaseRequestId : "unknown_purchase_request"},
            request.RequestId);
      fail(request, PurchaseError::PurchaseAlreadyInProgress, "Found an existing purchase request in progress.");
      co_return Result<>::Success();
    }
    store().PruneNonInflightPassthroughData();
  }
  // Written down before the store is asked: it may answer another run of the game.
  requests_->Add(PassthroughData(request));
  const base::OptText user = settings_->DetectIrregularActivity ? userHash(needs_.Client) : std::nullopt;
  count("purchase", {"store_purchase_started", product, "", user.value_or("UserHashingDisabled")}, request.RequestId);
  const Task<Result<>> buying = store().Purchase(request, {user, readDisplayParameters(screened.Body)});
  co_return co_await base::within(life_, buying);
}

// The service's verdict. When it cannot be reached the purchase goes on: the receipt will be judged all the same.
bool InAppPurchaser::refuse(const PaymentsAnswer& screened, const PurchaseRequest& request) {
  if (!screened.Good) {
    PurchaserLog::Info("The purchase could not be screened. Moving forward. initialize_purchase_task=unsuccessful");
    return false;
  }
  struct Check {
    const char* part;
    PurchaseError error;
    const char *family, *why;
  };
  static constexpr Check checks[] = {
      {"location_result", {}, nullptr, nullptr},
      {"custom_attributes_result", {}, nullptr, nullptr},
      {"screen_result", PurchaseError::RiskScreenFailed, "risk_rejected", "Risk rejected transactions"},
      {"auth_result", PurchaseError::PrePurchaseAuthFailed, "pre_purchase_unauthorized", "Pre-Purchase Unauthorized"}};
  for (const Check& check : checks) {
    const Value& part = screened.Body[check.part];
    if (!part.isMap() || Util::GetBool(part, "success")) continue;
    PurchaserLog::Warn("Initialize purchase: {0} failed msg={1}", check.part, Util::GetString(part, "error"));
    if (!check.family) continue;
    count("purchase", {"risk_rejected", sanitizedProductId(request.ProductId), check.family}, request.RequestId);
    fail(request, check.error, check.why);
    return true;
  }
  return false;
}

void InAppPurchaser::fail(const PurchaseRequest& request, PurchaseError error, const char* why) {
  OnPurchaseFailed({request.ProductId, TransactionState::Failed, TransactionData::Failure{error, why}},
                   PassthroughData(request));
}

// ---- what comes of it ----

void InAppPurchaser::OnPurchaseWarning(const TransactionData& transaction, const Passthrough& request,
                                       const std::string& message) {
  EventsUtil::SafeInvoke(PurchaseWarningOccurred, PurchaserLog::Instance(), PurchaseEventArgs{transaction, request});
  count("purchase", {"warning", sanitizedProductId(transaction.ProductId), message}, requestIdOf(request));
}

bool InAppPurchaser::isSold(const TransactionData& transaction, const char* event) {
  if (transaction.Purchase) return true;
  PurchaserLog::Error("Unable to raise {0} because the data was not a Complete Transaction. data={1}", event,
                      transaction.ToString());
  return false;
}

void InAppPurchaser::OnPurchaseCompleted(const TransactionData& transaction, const Passthrough& request) {
  const std::string id = transaction.TransactionId();
  if (!isSold(transaction, "PurchaseCompletedEvent")) return;
  if (finished_.contains(id)) return PurchaserLog::Info("Transaction {0} was finished already.", id);
  unfinished_.set(id, PurchaseEventArgs{transaction, request});
  count("purchase", {"complete_queued", sanitizedProductId(transaction.ProductId), sessionId_, id},
        requestIdOf(request));
  LogExceptions(tell());
}

// Everybody hears of all that is unfinished: as soon as there is anybody, however long that takes.
Task<> InAppPurchaser::tell() {
  if (std::exchange(telling_, true)) co_return;
  const RetryPolicy& policy = settings_->CompleteTransaction;
  for (base::TimeSpan delay = policy.InitialDelay; PurchaseCompleted.empty(); delay = policy.After(delay)) {
    const Task<> waiting = Pause(delay, settings_->ThreadDispatcher);
    co_await base::within(life_, waiting);
  }
  telling_ = false;
  const auto all = unfinished_;  // a listener may finish one at once
  for (const auto& [id, bought] : all) {
    EventsUtil::SafeInvoke(PurchaseCompleted, PurchaserLog::Instance(), bought);
    count("purchase", {"completed", sanitizedProductId(bought.Transaction.ProductId), sessionId_, id},
          requestIdOf(bought.Request),
          bought.Request ? std::optional(bought.Request->MillisecondsSinceStart()) : std::nullopt);
  }
}

Task<> InAppPurchaser::tellAgain() {
  const Task<> waiting = Pause(settings_->Transaction.InitialDelay, settings_->ThreadDispatcher);
  co_await base::within(life_, waiting);
  if (unfinished_.size() > 0) LogExceptions(tell());
}

void InAppPurchaser::FinishTransaction(const std::string& transactionId) {
  const PurchaseEventArgs* bought = unfinished_.find(transactionId);
  if (bought) return LogExceptions(finish(*bought));
  PurchaserLog::Error("Unable to FinishTransaction because it is not valid. TransactionId={0}", transactionId);
  count("finishPurchase", {"initiated", "", sessionId_, transactionId}, "");
  count("finishPurchase", {"failed", "", "could_not_find_transaction", transactionId}, "");
}

Task<> InAppPurchaser::finish(PurchaseEventArgs bought) {
  const std::string id = bought.Transaction.TransactionId(), request = requestIdOf(bought.Request);
  const std::string product = sanitizedProductId(bought.Transaction.ProductId);
  count("finishPurchase", {"initiated", product, sessionId_, id}, request);
  const Task<StoreState> waiting = storeState();
  const StoreState state = co_await base::within(life_, waiting);
  std::string trouble = state == StoreState::TimedOut ? "timeout"
                        : state == StoreState::Failed ? "store_init_failed"
                                                      : "";
  if (trouble.empty()) {
    const Task<Result<>> finishing = store().FinishPurchase(bought.Transaction);
    const Result<> result = co_await base::within(life_, finishing);
    if (!result.IsSuccessful()) trouble = result.ErrorInfo()->Message;
  }
  if (!trouble.empty()) {
    PurchaserLog::Warn("Could not finish transaction {0}: {1}", id, trouble);
    count("finishPurchase", {"failed", product, trouble, id}, request);
    LogExceptions(tellAgain());
    co_return;
  }
  if (!finished_.insert(id).second) co_return;  // somebody has finished it twice
  unfinished_.remove(id);
  if (bought.Request) requests_->Remove(request);
  count("finishPurchase", {"completed", product, "", id}, request,
        bought.Request ? std::optional(bought.Request->MillisecondsSinceStart()) : std::nullopt);
  EventsUtil::SafeInvoke(PurchaseFinished, PurchaserLog::Instance(), bought);
}

void InAppPurchaser::OnPurchaseFailed(const TransactionData& transaction, const Passthrough& request) {
  if (!transaction.Failed) {
    return PurchaserLog::Error(
        "Unable to raise PurchaseFailedEvent because the data was not a Failed Transaction. "
        "data={0}",
        transaction.ToString());
  }
  const auto& [error, message] = *transaction.Failed;
  EventsUtil::SafeInvoke(PurchaseFailed, PurchaserLog::Instance(), PurchaseEventArgs{transaction, request});
  LogExceptions(service_->FailedTransaction(transaction, request));
  count("purchase", {"failed", sanitizedProductId(transaction.ProductId), base::nameOf(error), message},
        requestIdOf(request));
  PurchaserLog::Warn("Purchase failed, {0}, request_id={1} code=purchase_failed", transaction.ToString(),
                     requestIdOf(request));
}

void InAppPurchaser::OnPurchaseCancelled(const TransactionData& transaction, const Passthrough& request) {
  EventsUtil::SafeInvoke(PurchaseCancelled, PurchaserLog::Instance(), PurchaseEventArgs{transaction, request});
  if (request) requests_->Remove(request->PurchaseRequestId);
  count("purchase", {"cancelled", sanitizedProductId(transaction.ProductId)}, requestIdOf(request));
}

void InAppPurchaser::OnPurchasePendingApproval(const TransactionData& transaction, const Passthrough& request) {
  if (!isSold(transaction, "PurchasePendingApprovalEvent")) return;
  EventsUtil::SafeInvoke(PurchasePendingApprovalOccurred, PurchaserLog::Instance(),
                         PurchaseEventArgs{transaction, request});
  count("purchase",
        {"pending_approval", sanitizedProductId(transaction.ProductId), sessionId_, transaction.TransactionId()},
        requestIdOf(request));
}

void InAppPurchaser::OnPurchasePending(const TransactionData& transaction, const Passthrough& request,
                                       bool willComplete) {
  if (!isSold(transaction, "PurchasePendingEvent")) return;
  EventsUtil::SafeInvoke(PurchasePending, PurchaserLog::Instance(),
                         PurchasePendingEventArgs{{transaction, request}, willComplete});
  count("purchase", {"pending", sanitizedProductId(transaction.ProductId), sessionId_, transaction.TransactionId()},
        requestIdOf(request));
}

void InAppPurchaser::OnPurchaseRestored(bool restored) {
  EventsUtil::SafeInvoke(PurchaseRestored, PurchaserLog::Instance(), restored);
  count("purchase", {"restored", restored ? "True" : "False"}, std::nullopt);
}

// ---- questions to the payments service ----

Task<Result<std::vector<TransactionHistory>, std::string>> InAppPurchaser::FetchTransactionHistory(
    TransactionHistoryRequest page) {
  using R = Result<std::vector<TransactionHistory>, std::string>;
  const Task<PaymentsAnswer> asking = service_->FetchTransactionHistory(page);
  const PaymentsAnswer answer = co_await base::within(life_, asking);
  if (!answer.Good) co_return R::Error(answer.Error);
  if (!answer.Body["transaction_history"].isList()) co_return R::Error("History list could not be found in response");
  std::vector<TransactionHistory> history;
  for (const Value& one : answer.Body["transaction_history"].asList()) {
    if (!one.isMap()) continue;
    TransactionHistory entry{Util::GetString(one, "transaction_identifier"), Util::GetString(one, "product_id"),
                             Util::GetString(one, "os")};
    const std::string date = Util::GetString(one, "occurred_at");
    if (base::parse(date, entry.Date) != base::Parse::Ok) {
      PurchaserLog::Warn("Transaction date {0} is not in an acceptable format", date);
      entry.Date = base::OffsetDate::utc(TimeUtil::CurrentDateTime());
    }
    history.push_back(std::move(entry));
  }
  std::stable_sort(history.begin(), history.end(), [](const auto& a, const auto& b) { return a.Date > b.Date; });
  co_return R::Success(std::move(history));
}

void InAppPurchaser::GetSubscriptionIntroductoryPricingEligibility() { LogExceptions(askIntroPricing()); }

Task<> InAppPurchaser::askIntroPricing() {
  using Known = Result<Value, std::string>;
  const Retry<Known> asking(
      "ask for introductory prices",
      [this, life = life_.ref()]() -> Task<Known> {
        if (!life) throw base::Cancelled("The purchaser has ended.");
        const auto asked = service_->GetSubscriptionIntroductoryPricingStatus();
        const PaymentsAnswer answer = co_await asked.inlined();
        co_return answer.Good ? Known::Success(answer.Body) : Known::Error(answer.Error);
      },
      settings_->IntroPricing, settings_->ThreadDispatcher);
  const Task<Known> running = asking.Run();
  const Known result = co_await base::within(life_, running);
  if (result.IsSuccessful()) introPricing_ = result.SuccessValue();
}

}  // namespace sdk::payments
