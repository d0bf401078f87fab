/*
 * Takes transactions from a store to the purchaser, with the payments service deciding on sold
 * ones in between. Save reports anything unsold at once and starts saveWithRetries for the rest.
 * Each attempt is a saveOnce, which asks the service and lets applyValidation act on the answer.
 * The Result steers the retries: success means that the matter is decided, even if the purchase
 * was rejected, and an error asks for another attempt. pendingSaves_ lists the running saves, for
 * spotting duplicates and for ForceRetryNow.
 */
#include "sdk/services/payments/transaction_saver.h"

#include "base/text/format.h"
#include "sdk/tasks/task.h"

namespace sdk::payments {

using SaverLog = Log<TransactionSaver>;

TransactionSaver::TransactionSaver(IPurchaseOutcomes& purchaser, std::shared_ptr<InAppPurchaseService> service,
                                   InAppPurchaseSettingsPtr settings, CountPurchase count)
    : purchaser_(purchaser), service_(std::move(service)), settings_(std::move(settings)), count_(std::move(count)) {}

namespace {

// The ids by which the support team finds a purchase in the log.
std::string idsOf(const TransactionData& transaction, const Passthrough& request) {
  return "request_id=" + RequestIdOf(request) + " transaction_id=" + transaction.TransactionId() +
         " product_id=" + sanitizedProductId(transaction.ProductId);
}

void logSaving(const TransactionData& transaction, const Passthrough& request) {
  SaverLog::Info("Saving Transaction. transactionData={0}, request={1}", transaction, request);
}

Result<> retryableError(const char* reason) { return Result<>::Error(base::Any(), reason); }

}  // namespace

// The value is optional and is used for the time since the request started, on
// "validation_success".
void TransactionSaver::count(const char* kingdom, const char* phylum, const TransactionData& transaction,
                             const Passthrough& request, base::OptText family, std::optional<int64_t> value) {
  count_(
      {kingdom, phylum, sanitizedProductId(transaction.ProductId), std::move(family), {}, RequestIdOf(request), value});
}

void TransactionSaver::Save(const TransactionData& transaction, const Passthrough& request) {
  const bool isSold =
      transaction.State == TransactionState::Pending || transaction.State == TransactionState::Completed;
  // Comes first, because in this mode neither the service nor the list of running saves is
  // involved; the store's state is reported as it stands.
  if (ValidatedElsewhere) return reportOutcome(transaction, request);
  // There is nothing for the service to validate here: a Cancelled transaction, for example, goes
  // straight to OnPurchaseCancelled.
  if (!isSold || !transaction.Purchase) {
    logSaving(transaction, request);
    return reportOutcome(transaction, request);
  }
  // Covers only saves that are still running. Once an entry is erased, the same transaction id is
  // accepted again.
  for (const Trying& entry : pendingSaves_) {
    if (entry.transactionId == transaction.TransactionId())  // a store may report a purchase twice
      return SaverLog::Info("Transaction {0} is already being saved.", entry.transactionId);
  }
  LogExceptions(saveWithRetries(transaction, request));
}

void TransactionSaver::ForceRetryNow() {
  for (const Trying& entry : pendingSaves_) entry.saving.ForceRetryNow();
}

// Takes copies, because the task outlives the call to Save and its references. The lambda holds
// its own copies for later attempts.
Task<> TransactionSaver::saveWithRetries(TransactionData transaction, Passthrough request) {
  const Retry<Result<>> saving(
      {SaverLog::Instance(), "InternalSave"},
      [this, life = life_.ref(), transaction, request] {
        return life ? saveOnce(transaction, request) : base::cancelled<Result<>>();
      },
      settings_->Transaction, settings_->ThreadDispatcher);
  // Listed before Run, so that a duplicate or ForceRetryNow finds it from the first attempt on.
  // The iterator is kept across the wait while other saves come and go, so the container must be
  // one whose iterators survive that, such as std::list.
  const auto trying = pendingSaves_.insert(pendingSaves_.end(), Trying{transaction.TransactionId(), saving});
  std::string failure;
  try {
    const Task<Result<>> running = saving.Run();
    const Result<> result = co_await base::within(life_, running);
    if (!result.IsSuccessful()) {
      failure = base::format("Validate Transaction Retry Task was unsuccessful. errorInfo={0}, transactionData={1}",
                             result.ErrorInfo()->ToString(), transaction.ToString());
    }
  } catch (const base::Cancelled&) {
    failure = base::format("Validate Transaction Retry Task was canceled. transactionData={0}", transaction.ToString());
  } catch (const base::Error&) {
    failure = base::format("Validate Transaction Retry Task has faulted. transactionData={0}", transaction.ToString());
  }
  // Erased before the report below, so that a purchaser who reacts by saving the same transaction
  // again is not turned away as a duplicate. Reports made by applyValidation come earlier, while
  // the entry is still listed.
  pendingSaves_.erase(trying);
  // No failure means that applyValidation has already reported the outcome; going on would report
  // it twice.
  if (failure.empty()) co_return;
  SaverLog::Info("{0}", failure);
  // Until now the purchaser has had at most warnings or pending notices, so the end of the retries
  // has to be reported as a failure of its own.
  transaction.State = TransactionState::Failed;
  transaction.Failed = {PurchaseError::FinishRetryExceeded, failure};
  reportOutcome(transaction, request);
}

Task<Result<>> TransactionSaver::saveOnce(TransactionData transaction, Passthrough request) {
  logSaving(transaction, request);
  count("purchase", "validation_started", transaction, request);
  const std::string ids = idsOf(transaction, request);
  // Also marks the phase: it is null while the service is asked and set once it has answered. The
  // handler for base::Error uses this to tell a failed validation from an error while acting on
  // the answer.
  const char* failure = nullptr;
  try {
    const auto validating = service_->CreateTransaction(transaction, request);
    const CreateTransactionResult validation = co_await base::within(life_, validating);
    failure = "Exception during saving transaction.";  // for errors from here on
    co_return applyValidation(validation, transaction, request);
  } catch (const base::Cancelled&) {
    failure = "Validation canceled.";
    SaverLog::Info("Validate transaction canceled, code=validating_transaction_canceled {0}", ids);
    count("save_transaction", "canceled", transaction, request, "validate_transaction_canceled");
  } catch (const base::Error& error) {
    if (failure) {
      SaverLog::Error(error, "Error saving transaction, code=saving_transaction_failure {0}", ids);
    } else {
      failure = "Exception during validation.";
      SaverLog::Warn(error, "Exception during validation, code=validating_transaction_exception, {0}", ids);
    }
    count("save_transaction", "failed", transaction, request, error.message());
  }
  // Reached only after a caught exception, once per attempt. If three attempts throw and the
  // retries then give up, the purchaser gets three warnings and one OnPurchaseFailed.
  purchaser_.OnPurchaseWarning(transaction, request, failure);
  co_return retryableError(failure);
}

Result<> TransactionSaver::applyValidation(CreateTransactionResult validation, TransactionData transaction,
                                           const Passthrough& request) {
  switch (validation) {
    case CreateTransactionResult::Successful:
      count("purchase", "validation_success", transaction, request, transaction.TransactionId(),
            request ? std::optional(request->MillisecondsSinceStart()) : std::nullopt);
      SaverLog::Info("Receipt validated transactionId={0}, RequestId={1}", transaction.TransactionId(),
                     RequestIdOf(request));
      // A sold transaction may still be in state Pending, for which reportOutcome calls nobody, so
      // it is passed on through ToCompleted.
      reportOutcome(transaction.ToCompleted(), request);
      return Result<>::Success();
    case CreateTransactionResult::Pending:
      // The purchaser hears this on every attempt that is answered with Pending, not just on the
      // first.
      purchaser_.OnPurchasePending(transaction, request, true);
      return retryableError("Validate Transaction Pending.");
    case CreateTransactionResult::InvalidTransaction:
      count("purchase", "validation_failed", transaction, request);
      SaverLog::Info("Receipt validation failed. (this is likely a hacking attempt) transactionId={0}.",
                     transaction.TransactionId());
      // Changes only this function's copy; the one held for the retries keeps its state.
      transaction.State = TransactionState::Failed;
      transaction.Failed = {PurchaseError::ReceiptValidationError, "Server receipt validation failed"};
      reportOutcome(transaction, request);
      return Result<>::Success();  // the service has decided; a retry would change nothing
    case CreateTransactionResult::NetworkFailure:
      SaverLog::Warn("Validate transaction failed, code=validating_transaction_failed, {0}",
                     idsOf(transaction, request));
      purchaser_.OnPurchaseWarning(transaction, request, "Validation failed.");
      return retryableError("Validation failed.");
    // Gives a retryable error without a warning, so the purchaser hears of it only if the retries
    // run out.
    case CreateTransactionResult::NoUserAuth:
      break;
  }
  return retryableError("Unhandled Create Transaction Request.");
}

// Makes at most one call to the purchaser. Unknown is only logged.
void TransactionSaver::reportOutcome(const TransactionData& transaction, const Passthrough& request) {
  switch (transaction.State) {
    case TransactionState::Unknown:
      return SaverLog::Error("PostSave - Unknown TransactionState:{0}", transaction.ToString());
    case TransactionState::Failed:
      return purchaser_.OnPurchaseFailed(transaction, request);
    case TransactionState::PendingApproval:
      return purchaser_.OnPurchasePendingApproval(transaction, request);
    case TransactionState::Cancelled:
      return purchaser_.OnPurchaseCancelled(transaction, request);
    case TransactionState::Completed:
      return purchaser_.OnPurchaseCompleted(transaction, request);
    // Silent, because a pending validation is announced by applyValidation through
    // OnPurchasePending.
    case TransactionState::Pending:
      return;
  }
}

}  // namespace sdk::payments
