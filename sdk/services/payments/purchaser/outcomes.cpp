// Outcomes of purchases: raises the events, and repeats those for paid purchases until they are finished.
#include "sdk/core/events_util.h"
#include "sdk/services/payments/purchaser/purchaser.h"

namespace sdk::payments {

using PurchaserLog = Log<InAppPurchaser>;

static void logEntry(const char* outcome, const TransactionData& transaction, const Passthrough& request) {
  PurchaserLog::Trace("Entered InAppPurchaser.{0}() transactionData = {1}, passthroughData = {2}", outcome, transaction,
                      request);
}

void InAppPurchaser::OnPurchaseWarning(const TransactionData& transaction, const Passthrough& request,
                                       const std::string& message) {
  logEntry("OnPurchaseWarningEvent", transaction, request);
  EventsUtil::SafeInvoke(PurchaseWarningOccurred, PurchaserLog::Instance(), PurchaseEventArgs{transaction, request});
  count("purchase", {"warning", sanitizedProductId(transaction.ProductId), message}, RequestIdOf(request));
}

// Guards the events that stand for a sale. On false the callers return at once, so a wrong
// transaction is logged but neither queued nor raised.
bool InAppPurchaser::checkSold(const TransactionData& transaction, const char* event) {
  if (transaction.Purchase) return true;
  PurchaserLog::Error("Unable to raise {0} because the data was not a Complete Transaction. data={1}", event,
                      transaction.ToString());
  return false;
}

void InAppPurchaser::OnPurchaseCompleted(const TransactionData& transaction, const Passthrough& request) {
  logEntry("OnPurchaseCompletedEvent", transaction, request);
  const std::string id = transaction.TransactionId();
  if (!checkSold(transaction, "PurchaseCompletedEvent")) return;
  // The listeners are not told again, only the store is. `finish` then finds the id in `finished_`
  // and stops before it raises `PurchaseFinished` a second time.
  if (finished_.contains(id)) return LogExceptions(finish({transaction, request}));  // the store has not noticed
  // Must come before `reportUnfinished`, which reads this map. The id is the key, so a purchase
  // that the store reports twice is kept once.
  unfinished_.set(id, PurchaseEventArgs{transaction, request});
  // Counted when the purchase arrives, whereas "completed" is counted at each raise: one arrival
  // that is raised twice gives one "complete_queued" and two "completed".
  count("purchase", {"complete_queued", sanitizedProductId(transaction.ProductId), sessionId_, id},
        RequestIdOf(request));
  // Raises the event for older unfinished purchases too, so a listener must cope with an id it has
  // already seen.
  LogExceptions(reportUnfinished());
  PurchaserLog::Trace("Exited InAppPurchaser.OnPurchaseCompletedEvent() transactionData = {0}, passthroughData = {1}",
                      transaction, request);
}

// Reports all unfinished purchases; waits until there is a listener, however long that takes.
Task<> InAppPurchaser::reportUnfinished() {
  // One wait serves all: a call that comes during the wait returns, as its purchase is already in
  // `unfinished_` and is picked up when the wait ends.
  if (std::exchange(isReporting_, true)) co_return;
  if (PurchaseCompleted.empty())
    PurchaserLog::Info("PurchaseCompleted callback is null. Cannot complete transaction(s)");
  const RetryPolicy& policy = settings_->CompleteTransaction;
  // With a listener in place the loop is skipped and nothing is delayed. Without one, the policy
  // sets each next pause.
  for (base::TimeSpan delay = policy.InitialDelay; PurchaseCompleted.empty(); delay = policy.NextDelay(delay)) {
    const Task<> waiting = Pause(delay, settings_->ThreadDispatcher);
    co_await base::within(life_, waiting);
  }
  // Cleared before the events are raised, so a purchase that arrives while a listener runs gets
  // its own report; the copy below would not contain it.
  isReporting_ = false;
  const auto purchases = unfinished_;  // a copy, as a listener may finish one immediately
  for (const auto& [id, bought] : purchases) {
    EventsUtil::SafeInvoke(PurchaseCompleted, PurchaserLog::Instance(), bought);
    count("purchase", {"completed", sanitizedProductId(bought.Transaction.ProductId), sessionId_, id},
          RequestIdOf(bought.Request),
          bought.Request ? std::optional(bought.Request->MillisecondsSinceStart()) : std::nullopt);
  }
}

// Gives the game another try after a failed finish: the purchase is still in `unfinished_`, so
// after a pause its event is raised again.
Task<> InAppPurchaser::reportLater() {
  const Task<> waiting = Pause(settings_->Transaction.InitialDelay, settings_->ThreadDispatcher);
  co_await base::within(life_, waiting);
  // The purchase may have been finished during the pause.
  if (unfinished_.size() > 0) LogExceptions(reportUnfinished());
}

void InAppPurchaser::FinishTransaction(const std::string& transactionId) {
  const PurchaseEventArgs* bought = unfinished_.find(transactionId);
  if (bought) return LogExceptions(finish(*bought));
  PurchaserLog::Error("Unable to FinishTransaction because it is not valid. TransactionId={0}", transactionId);
  // Counts a start as well as a failure, as `finish` does for its own failures.
  count("finishPurchase", {"initiated", "", sessionId_, transactionId}, "");
  count("finishPurchase", {"failed", "", "could_not_find_transaction", transactionId}, "");
}

// Waits for the store, has it finish the purchase and only then records that here. `bought` is
// held by value because the entry in `unfinished_` it was copied from may be gone after a wait,
// and is removed below.
Task<> InAppPurchaser::finish(PurchaseEventArgs bought) {
  const std::string id = bought.Transaction.TransactionId(), request = RequestIdOf(bought.Request);
  const std::string product = sanitizedProductId(bought.Transaction.ProductId);
  count("finishPurchase", {"initiated", product, sessionId_, id}, request);
  const Task<StoreState> waiting = waitForStore();
  const StoreState state = co_await base::within(life_, waiting);
  std::string failure;
  if (state == StoreState::TimedOut) {
    failure = "timeout";
    PurchaserLog::Warn(
        "Timed out after {0}s waiting for store to initialize.  Not finishing transaction for product ID {1}, "
        "transaction_id={2}. code=finish_transaction_store_init_timed_out",
        settings_->StoreInitTimeout.totalSeconds(), product, id);
  } else if (state == StoreState::Failed) {
    failure = "store_init_failed";
    PurchaserLog::Warn(
        "Store failed to initialize. Not finishing transaction for product ID {0}, transaction_id={1}. "
        "code=finish_transaction_store_init_failed",
        product, id);
  } else {
    const Task<Result<>> finishing = store().FinishPurchase(bought.Transaction);
    const Result<> result = co_await base::within(life_, finishing);
    if (!result.IsSuccessful()) {
      failure = result.ErrorInfo()->Message;
      PurchaserLog::Warn("Could not finish transaction {0}: {1}", id, failure);
    }
  }
  // Nothing has been recorded yet, so the purchase stays in `unfinished_` for the next report and
  // its request is kept.
  if (!failure.empty()) {
    count("finishPurchase", {"failed", product, failure, id}, request);
    LogExceptions(reportLater());
    co_return;
  }
  // Two overlapping calls for one id can both get here; the first goes on, the second stops before
  // it counts or raises anything. The insertion has to follow the store's answer: if it came
  // earlier and the store failed, `OnPurchaseCompleted` would take the id for finished and not
  // queue it again.
  if (!finished_.insert(id).second) co_return;  // finished twice
  unfinished_.remove(id);
  if (bought.Request) requests_->Remove(request);
  count("finishPurchase", {"completed", product, "", id}, request,
        bought.Request ? std::optional(bought.Request->MillisecondsSinceStart()) : std::nullopt);
  EventsUtil::SafeInvoke(PurchaseFinished, PurchaserLog::Instance(), bought);
}

void InAppPurchaser::OnPurchaseFailed(const TransactionData& transaction, const Passthrough& request) {
  logEntry("OnPurchaseFailedEvent", transaction, request);
  if (!transaction.Failed) {
    return PurchaserLog::Error(
        "Unable to raise PurchaseFailedEvent because the data was not a Failed Transaction. "
        "data={0}",
        transaction.ToString());
  }
  const auto& [error, message] = *transaction.Failed;
  EventsUtil::SafeInvoke(PurchaseFailed, PurchaserLog::Instance(), PurchaseEventArgs{transaction, request});
  // Not waited for: the listeners have already been told, and a failing report changes nothing for
  // them.
  LogExceptions(report(transaction, request));
  count("purchase", {"failed", sanitizedProductId(transaction.ProductId), base::nameOf(error), message},
        RequestIdOf(request));
  PurchaserLog::Warn(
      "Purchase failed, product_id={0}, request_id={1} transaction_error={2} error_message={3} transaction_id={4} "
      "code=purchase_failed",
      transaction.ProductId, RequestIdOf(request), error, message, transaction.TransactionId());
}

// The arguments are copies, as the task can outlive the call that started it.
Task<> InAppPurchaser::report(TransactionData failed, Passthrough request) {
  const Task<PaymentsResponse> reportTask = service_->FailedTransaction(failed, request);
  const PaymentsResponse response = co_await base::within(life_, reportTask);
  // Only a faulted call is logged; the response is not used otherwise.
  if (response.Outcome == base::Outcome::Faulted) {
    PurchaserLog::Error(response.Exception,
                        "An error occurred at when logging failed transaction. transaction_id={0} "
                        "code=purchase_failed_service_exception",
                        failed.TransactionId());
  }
}

void InAppPurchaser::OnPurchaseCancelled(const TransactionData& transaction, const Passthrough& request) {
  logEntry("OnPurchaseCancelledEvent", transaction, request);
  EventsUtil::SafeInvoke(PurchaseCancelled, PurchaserLog::Instance(), PurchaseEventArgs{transaction, request});
  // Comes after the event, so listeners run before the request is removed. Without a request there
  // is nothing to remove.
  if (request) requests_->Remove(request->PurchaseRequestId);
  count("purchase", {"cancelled", sanitizedProductId(transaction.ProductId)}, RequestIdOf(request));
}

// Not added to `unfinished_`, so this event is not repeated. If the purchase is completed later,
// `OnPurchaseCompleted` queues it.
void InAppPurchaser::OnPurchasePendingApproval(const TransactionData& transaction, const Passthrough& request) {
  logEntry("OnPurchasePendingApprovalEvent", transaction, request);
  if (!checkSold(transaction, "PurchasePendingApprovalEvent")) return;
  EventsUtil::SafeInvoke(PurchasePendingApprovalOccurred, PurchaserLog::Instance(),
                         PurchaseEventArgs{transaction, request});
  count("purchase",
        {"pending_approval", sanitizedProductId(transaction.ProductId), sessionId_, transaction.TransactionId()},
        RequestIdOf(request));
}

// Also raised without queueing; `willComplete` is passed on to the listeners unchanged.
void InAppPurchaser::OnPurchasePending(const TransactionData& transaction, const Passthrough& request,
                                       bool willComplete) {
  logEntry("OnPurchasePendingEvent", transaction, request);
  if (!checkSold(transaction, "PurchasePendingEvent")) return;
  EventsUtil::SafeInvoke(PurchasePending, PurchaserLog::Instance(),
                         PurchasePendingEventArgs{{transaction, request}, willComplete});
  count("purchase", {"pending", sanitizedProductId(transaction.ProductId), sessionId_, transaction.TransactionId()},
        RequestIdOf(request));
}

void InAppPurchaser::OnPurchaseRestored(bool restored) {
  PurchaserLog::Trace("Entered InAppPurchaser.OnPurchaseRestoredEvent() status = {0}", restored);
  // A listener's exception goes to this handler, which logs it with a code of its own.
  PurchaseRestored.raiseGuarded(
      [](std::exception_ptr error, const auto&) {
        PurchaserLog::Error(error,
                            "An error occurred at onPurchaseRestore callback. code=purchase_restored_event_exception");
      },
      restored);
  // Restoring is not tied to a single purchase request, so no request id is given.
  count("purchase", {"restored", restored ? "True" : "False"}, std::nullopt);
}

}  // namespace sdk::payments
