/*
 * Replays pending actions on a save and keeps the batch list in step with the outcome. The full
 * path loads the needed data, puts back the last common save, repeats the accepted actions on it
 * and then replays the pending batches in list order. The save, the batch list and the synced
 * state are shared by reference, so each step works on what the previous one left. Replaying
 * batches alone does not save the list; the full path does so at its end.
 */
#include "game/transactions/processor/rebaser.h"

#include "game/data/save/player_blob.h"
#include "game/transactions/processor/future_times.h"

namespace game {

using enum sdk::LogLevel;

// An exception may be temporary; one that occurs on both sides after many attempts is not.
static bool isHopeless(const TransactionResult& result, const TransactionBatch& batch) {
  // With an exception, a batch at push count 9 still keeps the action; at 10 the action counts as
  // hopeless.
  constexpr int32_t kHopelessPushes = 10;
  return result.ResultType == TransactionResultType::Exception && batch.PushCount >= kHopelessPushes;
}

base::Task<> Rebaser::Prepare(Operation& operation, std::vector<TransactionPtr> others) {
  size_t preparedCount = 0;
  // Actions may be added during the wait, so this repeats until a round ends with no more than it
  // began with. With 3 pending, the first round prepares those 3 and `others`; if 2 are added
  // meanwhile, 5 > 3 starts a second round that skips the first 3.
  do {
    std::vector<TransactionPtr> unprepared = batcher_.AllTransactions();
    unprepared.erase(unprepared.begin(),
                     unprepared.begin() + static_cast<std::ptrdiff_t>(std::exchange(preparedCount, unprepared.size())));
    std::ranges::move(std::exchange(others, {}), std::back_inserter(unprepared));
    const auto preparing = runner_.Prepare(operation, std::move(unprepared));
    co_await preparing;
  } while (batcher_.AllTransactions().size() > preparedCount);
}

base::Task<RebaseResult> Rebaser::Run(OperationContext& operation, Refused refused) {
  OperationLog& log = operation.OperationLog();
  RebaseResult total;
  // Loops over a copy of the list, because emptied batches are removed from the real one on the
  // way.
  for (const TransactionBatchPtr& batch : std::vector(batcher_.BatchList.Batches)) {
    log.AppendLineFormat(Info, "Rebasing batch {0}", batch->Guid);
    if (batch->ServerLabel != label_) {
      batch->ServerLabel = label_;
      log.AppendLineFormat(Info, "Changing ServerLabel to {0}", label_.value_or("null"));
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
      // With `Keep`, a failed action stays in its batch. An empty entry that fails is removed in
      // either mode, as there is nothing to send again.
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
      batcher_.RemoveBatch(batch, false);
    }
  }
  batcher_.CheckChecksums(log);
  co_return total;
}

base::Task<bool> Rebaser::RunOnLastSynced(Operation& operation, std::string* commonSave) {
  OperationLog& log = operation.OperationLog();
  log.AppendLine(Info, "LoadLastSyncedBlobAndRebaseAsyncInternal");
  // Remembered because a failed load of the copy must not leave its own state on the save.
  const BlobLoadState before = blob_.LoadState.Value();
  try {
    const auto preparing = Prepare(operation, synced_.AcceptedTransactions());
    co_await preparing;
  } catch (const base::Error& error) {
    log.Warn("Some pending work lacks its data: " + error.message());
    if (before != BlobLoadState::Corrupted) co_return false;  // for a corrupt save, continue without it
  }
  // Taken only after the data is loaded, so the player is not held up by that wait, and kept until
  // this method returns.
  const base::Hold rerunning = Rerunning.take();
  if (!save_.LastSyncedBlob.Exists()) {
    // Without that copy, only the actions of a player who began on this device can be repeated.
    const std::vector<TransactionPtr> accepted = synced_.AcceptedTransactions();
    // Accepted actions are older than pending ones, so the first of them, if any, shows how this
    // save began.
    const TransactionPtr first = accepted.empty() ? batcher_.GetFirstTransaction() : accepted.front();
    if (!first || !first->BeginsNewSave()) {
      log.Warn("LastSyncedBlobStorage unavailable; cannot rebase before pushing.");
      co_return false;
    }
    blob_.Deserialize({});
    blob_.LoadState.SetValue(BlobLoadState::CreatedNew);
  } else if (!save_.LastSyncedBlob.TryLoad()) {
    blob_.LoadState.SetValue(before);  // the copy is damaged, not the save
    co_return false;
  }
  RemoveFutureTimes(blob_);
  runner_.AcceptSave();
  // Actions that the server has accepted since that copy.
  const auto repeating = runner_.Run(operation, synced_.AcceptedTransactions());
  co_await repeating;
  if (RemoveFutureTimes(blob_)) runner_.AcceptSave();
  // Must happen between the two replays: earlier the accepted actions would be missing, later the
  // pending ones would be included.
  if (commonSave) *commonSave = blob_.Serialize();
  const auto rebasing = Run(operation, Refused::Keep);  // as the copy may be old: the server decides
  co_await rebasing;
  // The replay may have changed batches and save alike, so both are stored together.
  batcher_.Save();
  save_.Blob.TakeSnapshot();
  co_return true;
}

}  // namespace game
