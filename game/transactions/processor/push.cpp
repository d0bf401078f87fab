// Sends pending actions to the server, batch by batch.
#include "game/data/save/player_blob.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

using enum sdk::LogLevel;

// One push of all batches. The functions that return a bool answer whether the next batch may follow.
struct ClientTransactionProcessor::Push {
  PushResult result{PushResultType::PushedAllChanges};
  base::OrderedSet<std::string> activeVariantHashes;
  TransactionPtr lastSuccessful;  // in the current batch
  bool isSplit = false;           // the current batch was too large, and must be sent again in two

  bool end(PushResultType type, base::OptText message) {
    result.ResultType = type;
    result.Message = std::move(message);
    return false;
  }
  bool applyResult(const BatchResult& answer, ClientTransactionProcessor& processor, OperationLog& log);
};

base::Task<PushResult> ClientTransactionProcessor::PushAsync() {
  return operations_.Run<PushResult>(Exclusive::Server, "Starting Push Operation", [this](Operation& operation) {
    return thenSave<PushResult>(operation, push(operation));
  });
}

static Pushability worstPushability(const TransactionBatcher& batcher, const OperationContext& operation) {
  Pushability worst = Pushability::Ready;
  for (const TransactionPtr& transaction : batcher.AllTransactions()) {
    if (transaction) worst = std::max(worst, transaction->GetPushability(operation));
  }
  return worst;
}

base::Task<PushResult> ClientTransactionProcessor::push(Operation& operation) {
  OperationLog& log = operation.OperationLog();
  const TransactionPtr first = Batcher.GetFirstTransaction();
  const bool mustWait = batchesBeforeSuspension_ == 0 || !first || first->BeginsNewSave() || synced_.ServerIsBehind ||
                        worstPushability(Batcher, operation) != Pushability::Ready;
  if (isSuspended() && mustWait) {
    log.AppendLine(Info, "Push: Suspended");
    co_return PushResult{PushResultType::Suspended};
  }
  if (Owner.IsAnotherPlayer()) {
    log.AppendLine(Warn, "Push: the save belongs to another player and is kept until they log in again");
    co_return PushResult{PushResultType::Suspended};
  }
  if (synced_.ServerIsBehind && (!first || !first->BeginsNewSave())) {
    const auto giving = giveBack(operation);
    const bool isRestored = co_await giving;
    log.AppendLine(Warn, isRestored
                             ? "Push: the server had lost this player's save; it has been restored"
                             : "Push: the server has lost this player's save; pending actions stay on the device");
    if (isRestored) co_return PushResult{PushResultType::HandledCASMismatch};
    co_return PushResult{PushResultType::Exception, {}, {}, "The server has lost this player's save."};
  }
  const bool isLoggedIn = context_.PrimaryPid() != sdk::Pid();
  // Valid for one attempt: before the next one, the player may have begun on another device.
  const auto knownAsNew = std::exchange(synced_.PlayerWithoutSave, std::nullopt);
  if (first && first->BeginsNewSave() && isLoggedIn && knownAsNew != context_.PrimaryPid()) {
    log.AppendLine(Info, "Push: a new save, for a player who may have one; the server is asked first");
    co_return PushResult{PushResultType::HandledCASMismatch};
  }
  Batcher.EndCurrentBatch();
  if (Batcher.BatchList.Batches.empty()) {
    log.AppendLine(Info, "Push: NoLocalChanges");
    co_return PushResult{PushResultType::NoLocalChanges};
  }
  const Pushability pushability = worstPushability(Batcher, operation);
  log.AppendLineFormat(Info, "Aggregated Pushability = {0}", base::nameOf(pushability));
  if (pushability == Pushability::RetryLater) co_return PushResult{PushResultType::TransactionWantsToRetryLater};
  if (pushability == Pushability::WantsRebase) {
    for (const TransactionPtr& transaction : Batcher.AllTransactions()) transaction->CorrectFutureTime();
    const auto rebasing = rebaseOnLastSynced(operation);
    co_await rebasing;
  }

  const auto pushing = pushBatches(operation);
  PushResult result = co_await pushing;
  co_return result;
}

base::Task<PushResult> ClientTransactionProcessor::pushBatches(Operation& operation) {
  OperationLog& log = operation.OperationLog();
  const auto& batches = Batcher.BatchList.Batches;
  // Write the files after this many batches, as the server remembers only the last hundred of each device.
  constexpr int kMaxUnwrittenBatches = 32;
  int unwritten = 0;
  Push state;
  state.activeVariantHashes = activeVariantHashes();
  // Everything is written with the player's next action.
  const auto snapshot = [&] {
    Batcher.Save(batchesBeforeSuspension_.value_or(SIZE_MAX));
    synced_.SaveAccepted();
  };
  try {
    bool mayContinue = true;
    for (size_t i = 0; mayContinue && i < batchesBeforeSuspension_.value_or(batches.size());) {
      Batcher.EndCurrentBatch();  // the player may add actions while the server is working
      const TransactionBatchPtr batch = batches[i];
      const auto pushing = pushBatch(operation, state, batch);
      mayContinue = co_await pushing;
      if (std::exchange(state.isSplit, false)) {
        if (isSuspended()) ++*batchesBeforeSuspension_;
      } else if (!batch->Transactions.empty()) {
        ++i;
      } else {
        synced_.RememberSettled(*batch);
        Batcher.RemoveBatch(batch, false);
        if (isSuspended()) --*batchesBeforeSuspension_;
      }
      snapshot();
      if (++unwritten % kMaxUnwrittenBatches == 0) writeFiles(log);
    }
  } catch (...) {
    snapshot();
    throw;
  }
  if (state.result.ResultType == PushResultType::PushedAllChanges && isSuspended()) {
    log.AppendLine(Info, "Push: Suspended, after what was done before");
    state.result.ResultType = PushResultType::Suspended;
  } else if (state.result.ResultType == PushResultType::PushedAllChanges) {
    // The server may have left some actions unanswered: the save with their effects is not common yet. Nor is one that
    // differed before (`SyncedState::ForgetChecksum`).
    if (batches.empty() && (synced_.Checksum || !save_.LastSyncedBlob.Exists())) {
      synced_.SetSynced(PrimaryPlayerBlob.ComputeChecksum(), synced_.Cas, PrimaryPlayerBlob.Serialize());
      Owner.SetIfMissing();
    }
    log.AppendLine(Info, "Push: PushedAllChanges");
  }
  co_return state.result;
}

// Sends back the last common state with the actions that the server has accepted since. Pending actions follow as
// usual.
base::Task<bool> ClientTransactionProcessor::giveBack(Operation& operation) {
  if (!synced_.Cas || synced_.Cas->Value == 0 || !MayGiveBack()) co_return false;
  std::string commonSave;
  if (synced_.Accepted.Batches.empty()) {
    commonSave = save_.LastSyncedBlob.Text().value_or("");
  } else {
    const auto rebasing = rebaseOnLastSynced(operation, &commonSave);
    const bool hasRebased = co_await rebasing;
    if (!hasRebased) co_return false;
  }
  if (commonSave.empty()) co_return false;
  const auto giving = operations_.AwaitOutside(
      operation, endpoints_.CallGiveBackEndpointAsync({std::move(commonSave), synced_.Cas, synced_.Accepted.Settled}));
  const bool isRestored = co_await giving;
  if (isRestored) synced_.ServerIsBehind = false;
  co_return isRestored;
}

base::Task<bool> ClientTransactionProcessor::pushBatch(Operation& operation, Push& state, TransactionBatchPtr batch) {
  OperationLog& log = operation.OperationLog();
  if (Owner.IsAnotherPlayer()) co_return state.end(PushResultType::Suspended, {});
  if (!state.result.BatchResults.empty()) log.AppendLine(Info, "---");
  log.AppendLineFormat(Info, "Push: Batch: {0}, PushCount: {1} to ServerLabel: {2}, LastSyncedCas = {3}", batch->Guid,
                       batch->PushCount, batch->ServerLabel.value_or("null"), synced_.Cas ? toText(*synced_.Cas) : "");

  // The actions' logs stay on the device.
  std::vector<base::OptText> logs;
  for (const auto& transaction : batch->Transactions)
    logs.push_back(transaction ? std::exchange(transaction->ClientProcessLog, {}) : base::OptText());
  BatchEndpointResponse response;
  base::OptText failure;
  try {
    const auto request = operations_.AwaitOutside(
        operation,
        endpoints_.CallBatchEndpointAsync({batch, state.activeVariantHashes, synced_.Cas, context_.DeviceId()}));
    response = co_await request;
  } catch (...) {
    failure = base::messageOf(std::current_exception());
  }
  for (size_t i = 0; i < logs.size(); ++i) {
    if (batch->Transactions[i]) batch->Transactions[i]->ClientProcessLog = logs[i];
  }
  ++batch->PushCount;
  if (failure) co_return state.end(PushResultType::Exception, failure);
  constexpr int32_t kPayloadTooLarge = 413;
  if (response.StatusCode == kPayloadTooLarge && batch->Transactions.size() > 1) {
    log.AppendLineFormat(Warn, "Push: the batch of {0} actions is too large", batch->Transactions.size());
    Batcher.Split(batch);
    co_return state.isSplit = true;
  }

  const auto answer = response.BatchResult;
  if (!answer) {
    if (LogFailedResponses) log.AppendLine(Error, "null response");
    co_return state.end(PushResultType::Exception, "null response");
  }
  if (answer->Cas) {
    log.AppendLineFormat(Info, "Push: ResponseCas = {0}", toText(*answer->Cas));
    // A repeated batch may get an old answer again.
    if (!synced_.Cas || answer->Cas->Value > synced_.Cas->Value) synced_.Cas = answer->Cas;
  }
  state.result.BatchResults.push_back(answer);
  if (answer->ResultType == BatchResultType::Exception) {
    if (answer->Cas && synced_.Cas && answer->Cas->Value < synced_.Cas->Value) synced_.ServerIsBehind = true;
    if (LogFailedResponses) log.AppendLine(Error, "BatchResultType.Exception: " + answer->Exception.value_or(""));
    co_return state.end(PushResultType::Exception, answer->Exception.value_or("(no exception message)"));
  }

  // The answer to a repeated batch lacks its refusals. The batch waits for the next pull, which finds it settled; a
  // server that has lost the save judges it again. Later batches wait, too, as the order counts.
  const auto succeeded = [](const TransactionResultPtr& result) { return result && result->IsSuccess(); };
  if (answer->ResultType == BatchResultType::TransactionFailure &&
      std::ranges::all_of(answer->TransactionResults, succeeded))
    co_return state.applyResult(*answer, *this, log);

  const auto settling = handleBatchAnswer(operation, state, *batch, *answer);
  co_await settling;
  if (answer->Exception) log.AppendLineFormat(Error, "Push: BatchResult.Exception: {0}", *answer->Exception);

  co_return state.applyResult(*answer, *this, log);
}

bool ClientTransactionProcessor::Push::applyResult(const BatchResult& answer, ClientTransactionProcessor& processor,
                                                   OperationLog& log) {
  switch (answer.ResultType) {
    case BatchResultType::Success:
      return true;
    case BatchResultType::Timeout:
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
      processor.synced_.ForgetChecksum();
      if (lastSuccessful) {
        log.AppendLineFormat(Error, "Server-side ChecksumMismatch after successful transaction: {0}",
                             lastSuccessful->ToString());
        log.AppendLineFormat(Error, "Transaction's Client-side log was:\n[\n{0}]",
                             lastSuccessful->ClientProcessLog.value_or(""));
      } else {
        log.AppendLine(Error, "Server-side ChecksumMismatch at the beginning of the batch!");
      }
      if (processor.LogBlobContents)
        processor.PrimaryPlayerBlob.ComputeChecksum(&log);  // log each term, to compare with the server's
      return end(PushResultType::ChecksumMismatch, answer.Exception);
    case BatchResultType::HandledCasMismatch:
      processor.synced_.ForgetChecksum();
      log.AppendLine(Warn, "Batch handled a CAS mismatch.");
      return end(PushResultType::HandledCASMismatch, answer.Exception);
  }
  throw base::BadOperation("The server returned an unknown result: " + base::nameOf(answer.ResultType) + ".");
}

// Removes actions that the server has accepted or will never accept; the rest is sent again.
base::Task<> ClientTransactionProcessor::handleBatchAnswer(OperationContext& operation, Push& state,
                                                           TransactionBatch& batch, BatchResult& answer) {
  OperationLog& log = operation.OperationLog();
  state.lastSuccessful = nullptr;
  std::vector<TransactionPtr> waiting = batch.Transactions;
  std::vector<TransactionPtr> kept, accepted;
  const auto updateBatch = [&](size_t from) {
    synced_.AddAccepted(batch, std::move(accepted));
    batch.Transactions = std::move(kept);
    batch.Transactions.insert(batch.Transactions.end(), waiting.begin() + static_cast<std::ptrdiff_t>(from),
                              waiting.end());
  };
  for (size_t i = 0; i < waiting.size(); ++i) {
    const TransactionPtr& transaction = waiting[i];
    if (!transaction) {
      log.AppendLine(Error, "Transaction Not Processed At All");
      continue;
    }
    const bool wasAnswered = i < answer.TransactionResults.size() && answer.TransactionResults[i];
    const auto result = wasAnswered ? answer.TransactionResults[i]
                                    : std::make_shared<TransactionResult>(TransactionResultType::NotProcessed);
    state.result.TransactionResults.set(transaction, result);
    try {
      const auto handling = transaction->HandleServerResultAsync(operation, *result);
      co_await base::within(life_, handling);
    } catch (...) {
      updateBatch(i);
      throw;
    }
    if (result->IsSuccess()) {
      state.lastSuccessful = transaction;
      accepted.push_back(transaction);
      continue;
    }
    if (result->ResultType != TransactionResultType::NotProcessed) {
      log.AppendLineFormat(transaction->GetLogLevelForResult(*result), "Transaction Failed Remotely: {0}, Result: {1}",
                           transaction->ToString(), result->ToString());
    }
    const bool isDiscarded = transaction->IsUnrecoverableError(*result);
    log.AppendLineFormat(Info, isDiscarded ? "Discarding {0}" : "Keeping {0}", transaction->ToString());
    if (isDiscarded)
      synced_.ForgetChecksum();
    else
      kept.push_back(transaction);
  }
  updateBatch(waiting.size());
}

}  // namespace game
