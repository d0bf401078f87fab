/*
 * Runs a list of actions one after another on the player's save and guards the save with
 * checksums. `Prepare` gathers what the actions need and fetches it; `Run` then processes them in
 * order and returns one result per action. The member `checksum_` remembers the save as last
 * accepted, and a save that differs from it blocks further actions. An action that throws is
 * rolled back from the stored snapshot where that is possible.
 */
#include "game/transactions/processor/action_runner.h"

namespace game {

using enum sdk::LogLevel;

base::Task<> ActionRunner::Prepare(Operation& operation, std::vector<TransactionPtr> transactions) {
  for (const TransactionPtr& transaction : transactions) {
    // A null action has nothing to request; `runAction` gives it a result later.
    if (!transaction) continue;
    const auto requesting = operations_.AwaitOutside(operation, transaction->RequestData(operation));
    co_await requesting;
  }
  // Fetches once, after the requests of the whole list are in.
  const auto fetchTask = operations_.AwaitOutside(operation, operation.FetchRequestedData());
  co_await fetchTask;
}

base::Task<std::vector<TransactionResultPtr>> ActionRunner::Run(OperationContext& operation,
                                                                std::vector<TransactionPtr> transactions) {
  changes_.Log = &operation.OperationLog();
  // The coroutine may end after the owner is gone, and then the member must not be touched.
  const base::Hold logging([this, alive = ownerLife_.ref()] {
    if (alive) changes_.Log = nullptr;
  });
  std::vector<TransactionResultPtr> results;
  // Computed from the save as it is now, to be compared with the remembered `checksum_`.
  int32_t checksum = blob_.ComputeChecksum();
  for (const TransactionPtr& transaction : transactions) {
    const auto running = runAction(operation, transaction, checksum);
    const TransactionResultPtr result = co_await running;
    results.push_back(result);
  }
  co_return results;
}

base::Task<TransactionResultPtr> ActionRunner::runAction(OperationContext& operation, TransactionPtr transaction,
                                                         int32_t& checksum) {
  using enum TransactionResultType;
  OperationLog& log = operation.OperationLog();
  const auto refuse = [&](TransactionResultPtr result) {
    log.AppendLineFormat(Error, "ProcessTransaction: {0}, Result: {1}", transaction ? transaction->ToString() : "null",
                         result->ToString());
    return result;
  };
  // Neither checksum is updated on this path, so the following actions of the run are refused as
  // well.
  if (checksum != checksum_)
    co_return refuse(std::make_shared<TransactionResult>(BlobModifiedOutsideOfTransactionSystem));
  if (!transaction) {
    log.Warn("Null transaction.  Possibly a serialization issue or a transaction that was removed.");
    // Null still yields a result, which keeps results and actions at matching positions.
    co_return std::make_shared<TransactionResult>(TransactionWasNull);
  }

  log.AppendLineFormat(Info, "Running: {0}", transaction->ToString());
  // Taken after the "Running" line, so the action's own log starts with what it writes itself.
  const size_t firstLine = log.Entries.size();
  transaction->ChecksumAtBeginning = checksum;
  TransactionResultPtr result;
  bool hasThrown = false;
  try {
    const auto processing = transaction->ProcessAsync(operation);
    result = co_await base::within(ownerLife_, processing);
  } catch (const TransactionResultException& error) {
    result = std::make_shared<TransactionResult>(error.ResultType, error.Message);
    hasThrown = true;
  } catch (...) {
    // Turning exceptions into results lets the run go on with the next action.
    result = std::make_shared<TransactionResult>(Exception, base::messageOf(std::current_exception()));
    hasThrown = true;
  }
  transaction->ClientProcessLog = log.TextSince(firstLine);
  // Even after an exception: any change that could not be undone is in the save, and later actions build on it.
  checksum = checksum_ = blob_.ComputeChecksum();
  // Say the save went from checksum 100 to 130 before the exception. If the undo works, both
  // values return to 100; if not, both stay at 130. Either way they agree, and the next action may
  // run.
  if (hasThrown && checksum != transaction->ChecksumAtBeginning && undoChanges(transaction->ChecksumAtBeginning)) {
    log.AppendLine(Warn, "What the action had changed was taken back.");
    checksum = checksum_ = transaction->ChecksumAtBeginning;
  }
  if (hasThrown) co_return refuse(result);

  transaction->ChecksumAtEnd = checksum;
  const bool hasChanged = transaction->ChecksumAtBeginning != checksum;
  log.AppendFormat(transaction->GetLogLevelForResult(*result), "Result: {0}, ChecksumAtBeginning: {1}",
                   result->ToString(), transaction->ChecksumAtBeginning);
  log.AppendLine(transaction->GetLogLevelForResult(*result),
                 ", ChecksumAtEnd: " + (hasChanged ? std::to_string(checksum) : "(unchanged)"));
  if (logsSave_ && blob_.IsDirty) log.AppendLineFormat(Info, "Modified Blob: {0}", blob_.Serialize());
  // A failure that was returned, not thrown, is not undone. The wrapper reports the leftover
  // change and keeps the original result inside.
  if (!result->IsSuccess() && hasChanged) {
    co_return std::make_shared<NestedTransactionResult>(BlobModifiedByUnsuccessfulTransaction, base::OptText(), result);
  }
  co_return result;
}

int32_t ActionRunner::AcceptSave() { return checksum_ = blob_.ComputeChecksum(); }

// The server discards the changes of an action that threw, so the device must undo them, too. The last stored save is
// the state before the action, except during a rebase or while suspended.
bool ActionRunner::undoChanges(int32_t checksum) {
  const std::optional<std::string>& storedSave = blobStorage_.CurrentSnapshot().Bytes;
  if (!storedSave) return false;
  try {
    // Loads the snapshot into a separate object first, so that the live save stays untouched
    // unless the snapshot is exactly the state before the action.
    PlayerBlob before(context_.PrimaryPid(), &context_.ProtoDB(), context_.Patcher());
    before.Deserialize(*storedSave);
    if (before.ComputeChecksum() != checksum) return false;
    blob_.Deserialize(*storedSave);
    return true;
  } catch (const base::Error&) {
    return false;
  }
}

}  // namespace game
