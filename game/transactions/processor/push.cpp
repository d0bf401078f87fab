// Sends pending actions to the server, batch by batch.
#include "game/data/save/player_blob.h"
#include "game/transactions/processor/batch_sender.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

using enum sdk::LogLevel;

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
  // Before the login, the device's clock may be wrong, so nothing must get its time.
  if (pushability == Pushability::RetryLater || !isLoggedIn)
    co_return PushResult{PushResultType::TransactionWantsToRetryLater};
  if (pushability == Pushability::WantsRebase) {
    for (const TransactionPtr& transaction : Batcher.AllTransactions()) transaction->CorrectFutureTime();
    const auto rebasing = rebaser_.RunOnLastSynced(operation);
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
  BatchSender sender({endpoints_, operations_, Batcher, synced_, Owner, life_, LogBlobContents, LogFailedResponses},
                     activeVariantHashes());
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
      const auto sending = sender.Send(operation, batch);
      mayContinue = co_await sending;
      if (std::exchange(sender.WasSplit, false)) {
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
  if (sender.Result.ResultType == PushResultType::PushedAllChanges && isSuspended()) {
    log.AppendLine(Info, "Push: Suspended, after what was done before");
    sender.Result.ResultType = PushResultType::Suspended;
  } else if (sender.Result.ResultType == PushResultType::PushedAllChanges) {
    // The server may have left some actions unanswered: the save with their effects is not common yet. Nor is one that
    // differed before (`SyncedState::ForgetChecksum`).
    if (batches.empty() && (synced_.Checksum || !save_.LastSyncedBlob.Exists())) {
      synced_.SetSynced(PrimaryPlayerBlob.ComputeChecksum(), synced_.Cas, PrimaryPlayerBlob.Serialize());
      Owner.SetIfMissing();
    }
    log.AppendLine(Info, "Push: PushedAllChanges");
  }
  co_return sender.Result;
}

// Sends back the last common state with the actions that the server has accepted since. Pending actions follow as
// usual.
base::Task<bool> ClientTransactionProcessor::giveBack(Operation& operation) {
  if (!synced_.Cas || synced_.Cas->Value == 0 || !MayGiveBack()) co_return false;
  std::string commonSave;
  if (synced_.Accepted.Batches.empty()) {
    commonSave = save_.LastSyncedBlob.Text().value_or("");
  } else {
    const auto rebasing = rebaser_.RunOnLastSynced(operation, &commonSave);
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

}  // namespace game
