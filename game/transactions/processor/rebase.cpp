// Runs the pending actions again, on the server's save or on the last common one, and repairs a damaged save that way.
#include "game/data/save/player_blob.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/transactions/processor/future_times.h"

namespace game {

using enum sdk::LogLevel;

// An exception may be temporary; one that occurs on both sides after many attempts is not.
static bool isHopeless(const TransactionResult& result, const TransactionBatch& batch) {
  constexpr int32_t kHopelessPushes = 10;
  return result.ResultType == TransactionResultType::Exception && batch.PushCount >= kHopelessPushes;
}

// Runs all pending actions again on the current save; their data must be loaded. The caller saves the list.
base::Task<RebaseResult> ClientTransactionProcessor::rebase(OperationContext& operation, Refused refused) {
  OperationLog& log = operation.OperationLog();
  RebaseResult total;
  for (const TransactionBatchPtr& batch : std::vector(Batcher.BatchList.Batches)) {
    log.AppendLineFormat(Info, "Rebasing batch {0}", batch->Guid);
    if (batch->ServerLabel != batchLabel_) {
      batch->ServerLabel = batchLabel_;
      log.AppendLineFormat(Info, "Changing ServerLabel to {0}", batchLabel_.value_or("null"));
    }
    if (batch->VariantHash != variantHash_) {
      batch->VariantHash = variantHash_;
      log.AppendLineFormat(Info, "Changing VariantHash to {0}", variantHash_);
    }
    for (const TransactionPtr& transaction : batch->Transactions) {
      if (transaction) transaction->CorrectFutureTime();
    }
    const auto running = runner_.Run(operation, batch->Transactions);
    const std::vector<TransactionResultPtr> results = co_await running;
    std::vector<TransactionPtr> kept;
    for (size_t i = 0; i < results.size(); ++i) {
      const TransactionPtr& transaction = batch->Transactions[i];
      if (transaction) total.TransactionResults.set(transaction, results[i]);
      ++(results[i]->IsSuccess() ? total.NumSuccessfulTransactions : total.NumFailedTransactions);
      const bool isDiscarded = refused == Refused::Drop && transaction &&
                               (transaction->IsUnrecoverableError(*results[i]) || isHopeless(*results[i], *batch));
      if (results[i]->IsSuccess() || (transaction && !isDiscarded))
        kept.push_back(transaction);
      else
        log.AppendLine(Info, "Client side failure; removing from batch.");
    }
    batch->Transactions = std::move(kept);
    if (batch->Transactions.empty()) {
      log.Warn("Batch is now empty; discarding it");
      Batcher.RemoveBatch(batch, false);
    }
  }
  Batcher.CheckChecksums(log);
  co_return total;
}

base::Task<bool> ClientTransactionProcessor::LoadLastSyncedBlobAndRebaseAsync() {
  return operations_.Run<bool>(Exclusive::Server, "", [this](Operation& operation) {
    return thenSave<bool>(operation, rebaseOnLastSynced(operation));
  });
}

base::Task<bool> ClientTransactionProcessor::rebaseOnLastSynced(Operation& operation, std::string* commonSave) {
  OperationLog& log = operation.OperationLog();
  log.AppendLine(Info, "LoadLastSyncedBlobAndRebaseAsyncInternal");
  const BlobLoadState before = PrimaryPlayerBlob.LoadState.Value();
  try {
    const auto preparing = preparePending(operation, synced_.AcceptedTransactions());
    co_await preparing;
  } catch (const base::Error& error) {
    log.Warn("Some pending work lacks its data: " + error.message());
    if (before != BlobLoadState::Corrupted) co_return false;  // for a corrupt save, continue without it
  }
  const base::Hold rerunning = rerunning_.take();
  if (!save_.LastSyncedBlob.Exists()) {
    // Without that copy, only the actions of a player who began on this device can be repeated.
    const std::vector<TransactionPtr> accepted = synced_.AcceptedTransactions();
    const TransactionPtr first = accepted.empty() ? Batcher.GetFirstTransaction() : accepted.front();
    if (!first || !first->BeginsNewSave()) {
      log.Warn("LastSyncedBlobStorage unavailable; cannot rebase before pushing.");
      co_return false;
    }
    PrimaryPlayerBlob.Deserialize({}, false);
    PrimaryPlayerBlob.LoadState.SetValue(BlobLoadState::CreatedNew);
  } else if (!save_.LastSyncedBlob.TryLoad()) {
    PrimaryPlayerBlob.LoadState.SetValue(before);  // the copy is damaged, not the save
    co_return false;
  }
  RemoveFutureTimes(PrimaryPlayerBlob);
  runner_.AcceptSave();
  // Actions that the server has accepted since that copy.
  const auto repeating = runner_.Run(operation, synced_.AcceptedTransactions());
  co_await repeating;
  if (RemoveFutureTimes(PrimaryPlayerBlob)) runner_.AcceptSave();
  if (commonSave) *commonSave = PrimaryPlayerBlob.Serialize();
  const auto rebasing = rebase(operation, Refused::Keep);  // as the copy may be old: the server decides
  co_await rebasing;
  Batcher.Save();
  save_.Blob.TakeSnapshot();
  co_return true;
}

void ClientTransactionProcessor::StartOver() {
  save_.CopyAside();
  Batcher.Clear();
  forgetServer();
  save_.Blob.TakeText(std::nullopt);  // the files must not hold a part of the old save
  PrimaryPlayerBlob.Deserialize({}, false);
  PrimaryPlayerBlob.LoadState.SetValue(BlobLoadState::CreatedNew);
}

base::Task<BlobRecoveryResultType> ClientTransactionProcessor::RecoverBlobIfCorruptAsync() {
  using enum BlobRecoveryResultType;
  const auto& state = PrimaryPlayerBlob.LoadState;
  if (state.Value() != BlobLoadState::Corrupted) co_return NotCorrupt;
  const auto rebasing = Owner.AwaitsReplacement() ? base::finished(false) : LoadLastSyncedBlobAndRebaseAsync();
  const bool hasRebased = co_await base::within(life_, rebasing);
  if (hasRebased || state.Value() != BlobLoadState::Corrupted) co_return RecoveredFromLocalData;
  const auto pullTask = PullAsync(true);
  const PullResult pulled = co_await base::within(life_, pullTask);
  const PullResultType type = pulled.ResultType;
  if (type == PullResultType::NoRemoteBlob) co_return NothingLeft;
  if (type != PullResultType::AlreadyInSync && type != PullResultType::Rebased && type != PullResultType::FastForward)
    co_return Failed;
  PrimaryPlayerBlob.LoadState.SetValue(BlobLoadState::LoadedExisting);
  co_return RecoveredFromRemoteData;
}

}  // namespace game
