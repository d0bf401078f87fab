/*
 * Sends one batch per `Send` call and turns the server's answer into a push result and an updated
 * batch. `callServer` makes the request, `handleActionResults` sorts the actions into accepted,
 * kept and discarded ones, and `applyResult` decides whether pushing goes on. `Result` gathers
 * answers across calls, while the synced state carries what is known of the server's save from one
 * batch to the next. Sorting has to come before `applyResult`, which names the last accepted
 * action when checksums differ.
 */
#include "game/transactions/processor/batch_sender.h"

#include "game/data/save/player_blob.h"

namespace game {

using enum sdk::LogLevel;

// Sends the batch without the logs of its actions, which stay on the device.
base::Task<BatchEndpointResponse> BatchSender::callServer(Operation& operation, TransactionBatchPtr batch) {
  std::vector<base::OptText> logs;
  // Null actions get an empty slot, so that logs and actions keep the same positions. The batch
  // must therefore not gain, lose or reorder actions while the request is running.
  for (const auto& transaction : batch->Transactions)
    logs.push_back(transaction ? std::exchange(transaction->ClientProcessLog, {}) : base::OptText());
  BatchEndpointResponse response;
  std::exception_ptr failure;
  try {
    const auto request = needs_.operations.AwaitOutside(
        operation, needs_.endpoints.CallBatchEndpointAsync(
                       {batch, activeVariantHashes_, needs_.synced.Cas, operation.TransactionContext().DeviceId()}));
    response = co_await request;
  } catch (...) {
    // Held back until the logs are restored, or a failed request would lose them.
    failure = std::current_exception();
  }
  for (size_t i = 0; i < logs.size(); ++i) {
    if (batch->Transactions[i]) batch->Transactions[i]->ClientProcessLog = logs[i];
  }
  if (failure) std::rethrow_exception(failure);
  co_return response;
}

base::Task<bool> BatchSender::Send(Operation& operation, TransactionBatchPtr batch) {
  OperationLog& log = operation.OperationLog();
  // Stops before anything is sent; the batch and its push count stay as they were.
  if (needs_.owner.IsAnotherPlayer()) co_return end(PushResultType::Suspended, {});
  if (!Result.BatchResults.empty()) log.AppendLine(Info, "---");
  log.AppendLineFormat(Info, "Push: Batch: {0}, PushCount: {1} to ServerLabel: {2}, LastSyncedCas = {3}", batch->Guid,
                       batch->PushCount, batch->ServerLabel.value_or("null"),
                       needs_.synced.Cas ? toText(*needs_.synced.Cas) : "");

  BatchEndpointResponse response;
  base::OptText failure;
  try {
    const auto request = callServer(operation, batch);
    response = co_await request;
  } catch (...) {
    failure = base::messageOf(std::current_exception());
  }
  // Counts attempts, so a call that threw is included.
  ++batch->PushCount;
  if (failure) co_return end(PushResultType::Exception, failure);
  constexpr int32_t kPayloadTooLarge = 413;
  // A single action cannot be divided, so its response is handled like any other below.
  if (response.StatusCode == kPayloadTooLarge && batch->Transactions.size() > 1) {
    log.AppendLineFormat(Warn, "Push: the batch of {0} actions is too large", batch->Transactions.size());
    needs_.batcher.Split(batch);
    // Returns true although nothing was accepted: pushing may go on, with `WasSplit` telling the
    // caller to send again.
    co_return WasSplit = true;
  }

  const auto answer = response.BatchResult;
  if (!answer) {
    if (needs_.logsFailedResponses) log.AppendLine(Error, "null response");
    co_return end(PushResultType::Exception, "null response");
  }
  if (answer->Cas) {
    log.AppendLineFormat(Info, "Push: ResponseCas = {0}", toText(*answer->Cas));
    // A repeated batch may get an old answer again.
    if (!needs_.synced.Cas || answer->Cas->Value > needs_.synced.Cas->Value) needs_.synced.Cas = answer->Cas;
  }
  // Recorded before the result type is examined, so failed answers are kept, too.
  Result.BatchResults.push_back(answer);
  if (answer->ResultType == BatchResultType::Exception) {
    // The known value was raised above if the answer's was higher. One that is still lower means
    // that the server spoke from an older save than it had shown before.
    if (answer->Cas && needs_.synced.Cas && answer->Cas->Value < needs_.synced.Cas->Value)
      needs_.synced.ServerIsBehind = true;
    if (needs_.logsFailedResponses)
      log.AppendLine(Error, "BatchResultType.Exception: " + answer->Exception.value_or(""));
    co_return end(PushResultType::Exception, answer->Exception.value_or("(no exception message)"));
  }

  // The answer to a repeated batch lacks its refusals. The batch waits for the next pull, which finds it settled; a
  // server that has lost the save judges it again. Later batches wait, too, as the order counts.
  const auto succeeded = [](const TransactionResultPtr& result) { return result && result->IsSuccess(); };
  // An empty result list also counts as "all succeeded" here. The batch is left as it is, without
  // calling the handlers of its actions. A null result does not count as a success and leads to
  // the normal handling.
  if (answer->ResultType == BatchResultType::TransactionFailure &&
      std::ranges::all_of(answer->TransactionResults, succeeded))
    co_return applyResult(operation, *answer);

  const auto settling = handleActionResults(operation, *batch, *answer);
  co_await settling;
  if (answer->Exception) log.AppendLineFormat(Error, "Push: BatchResult.Exception: {0}", *answer->Exception);

  co_return applyResult(operation, *answer);
}

// Removes actions that the server has accepted or will never accept; the rest is sent again.
base::Task<> BatchSender::handleActionResults(OperationContext& operation, TransactionBatch& batch,
                                              BatchResult& answer) {
  OperationLog& log = operation.OperationLog();
  lastSuccessful_ = nullptr;
  // A copy, because `updateBatch` replaces the batch's own list while this one is still being
  // read.
  std::vector<TransactionPtr> waiting = batch.Transactions;
  std::vector<TransactionPtr> kept, accepted;
  // Rebuilds the batch from the kept actions plus those not yet settled, in their old order. If
  // the first of four was accepted, the second kept, and the third's handler throws, `from` is 2
  // and the batch holds the second, third and fourth.
  const auto updateBatch = [&](size_t from) {
    needs_.synced.AddAccepted(batch, std::move(accepted));
    batch.Transactions = std::move(kept);
    batch.Transactions.insert(batch.Transactions.end(), waiting.begin() + static_cast<std::ptrdiff_t>(from),
                              waiting.end());
  };
  for (size_t i = 0; i < waiting.size(); ++i) {
    const TransactionPtr& transaction = waiting[i];
    if (!transaction) {
      log.AppendLine(Error, "Transaction Not Processed At All");
      // In none of the lists, so a null action drops out of the batch.
      continue;
    }
    // The server may answer fewer actions than were sent; the rest count as not processed.
    const bool wasAnswered = i < answer.TransactionResults.size() && answer.TransactionResults[i];
    const auto result = wasAnswered ? answer.TransactionResults[i]
                                    : std::make_shared<TransactionResult>(TransactionResultType::NotProcessed);
    // Stored before the handler runs, so the result is known even if the handler throws.
    Result.TransactionResults.set(transaction, result);
    try {
      const auto handling = transaction->HandleServerResultAsync(operation, *result);
      co_await base::within(needs_.life, handling);
    } catch (...) {
      // Saves the progress made so far: earlier accepted actions are not sent again, but this one
      // is, even if the server had accepted it.
      updateBatch(i);
      throw;
    }
    if (result->IsSuccess()) {
      lastSuccessful_ = transaction;
      accepted.push_back(transaction);
      continue;
    }
    if (result->ResultType != TransactionResultType::NotProcessed) {
      log.AppendLineFormat(transaction->GetLogLevelForResult(*result), "Transaction Failed Remotely: {0}, Result: {1}",
                           transaction->ToString(), result->ToString());
    }
    // The action itself decides, from the result, whether sending it again makes sense.
    const bool isDiscarded = transaction->IsUnrecoverableError(*result);
    log.AppendLineFormat(Info, isDiscarded ? "Discarding {0}" : "Keeping {0}", transaction->ToString());
    // The action leaves the batch without having been accepted, so the remembered checksum no
    // longer applies.
    if (isDiscarded)
      needs_.synced.ForgetChecksum();
    else
      kept.push_back(transaction);
  }
  updateBatch(waiting.size());
}

bool BatchSender::applyResult(OperationContext& operation, const BatchResult& answer) {
  OperationLog& log = operation.OperationLog();
  switch (answer.ResultType) {
    case BatchResultType::Success:
      // `Result` is left alone: it starts as `PushedAllChanges` and stays so while batches
      // succeed.
      return true;
    case BatchResultType::Timeout:
    // A timeout reported by the server ends the push just as an exception does.
    case BatchResultType::Exception:
      return end(PushResultType::Exception, answer.Exception);
    case BatchResultType::TransactionFailure:
      return end(PushResultType::FailedToPushSomeChanges, answer.Exception);
    case BatchResultType::UnknownVariantBlob:
      log.AppendLineFormat(Error, "Batch Failed Remotely: {0}", base::nameOf(answer.ResultType));
      return end(PushResultType::FailedToPushSomeChanges, {});
    case BatchResultType::RemoteBlobRequiresClientUpgrade:
      log.AppendLineFormat(Error, "Batch Failed Remotely: {0}", base::nameOf(answer.ResultType));
      return end(PushResultType::RemoteBlobRequiresClientUpgrade, answer.Exception);
    case BatchResultType::ChecksumMismatch:
      needs_.synced.ForgetChecksum();
      // Set by `handleActionResults` for this batch. It narrows the search: the states agreed up
      // to some point before the end of this action, or already differed at the start if there is
      // none.
      if (lastSuccessful_) {
        log.AppendLineFormat(Error, "Server-side ChecksumMismatch after successful transaction: {0}",
                             lastSuccessful_->ToString());
        // Available here because `callServer` has put the logs back after the request.
        log.AppendLineFormat(Error, "Transaction's Client-side log was:\n[\n{0}]",
                             lastSuccessful_->ClientProcessLog.value_or(""));
      } else {
        log.AppendLine(Error, "Server-side ChecksumMismatch at the beginning of the batch!");
      }
      if (needs_.logsSave) {  // each term, to compare with the server's
        operation.BlobContext().GetPrimaryPlayerBlobOrThrow().ComputeChecksum(&log);
      }
      return end(PushResultType::ChecksumMismatch, answer.Exception);
    case BatchResultType::HandledCasMismatch:
      needs_.synced.ForgetChecksum();
      log.AppendLine(Warn, "Batch handled a CAS mismatch.");
      return end(PushResultType::HandledCASMismatch, answer.Exception);
  }
  // Reached by a value outside the cases above, since each of them returns.
  throw base::BadOperation("The server returned an unknown result: " + base::nameOf(answer.ResultType) + ".");
}

// Returns false so that callers can record the outcome and stop the push in one statement. The
// answers and action results gathered so far stay in `Result`.
bool BatchSender::end(PushResultType type, base::OptText message) {
  Result.ResultType = type;
  Result.Message = std::move(message);
  return false;
}

}  // namespace game
