// Brings device and server to the same state in as few calls as possible, and prevents it when that must not happen.
// Also recovers a damaged save.
#include "game/data/save/player_blob.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

using enum sdk::LogLevel;
using Log = sdk::Log<ClientTransactionProcessor>;

void ClientTransactionProcessor::forgetServer() {
  synced_.Forget();
  Owner.Change(sdk::Pid());
}

base::Task<SyncResult> ClientTransactionProcessor::SynchronizeAsync() {
  return operations_.Run<SyncResult>(Exclusive::Server, "Starting Sync Operation", [this](Operation& operation) {
    return thenSave<SyncResult>(operation, synchronize(operation));
  });
}

// Alternates push and pull until one of them ends the matter or two rounds have passed in which
// the server accepted nothing. Such rounds need not be adjacent, as retries is not reset: a
// fruitless round leaves 0, a fruitful one keeps 0, and the next fruitless one gives -1 and ends
// the loop after three iterations.
base::Task<SyncResult> ClientTransactionProcessor::synchronize(Operation& operation) {
  OperationLog& log = operation.OperationLog();
  SyncResult result;
  for (int retries = 1; retries >= 0;) {
    log.AppendLineFormat(Info, "--- Iteration {0} ---", result.Iterations.size());
    const auto pushing = push(operation);
    const PushResult pushResult = co_await pushing;
    result.Iterations.push_back({pushResult, {}});
    // The reference stays valid for this round, since the vector grows only after the next push.
    SyncIterationResult& iteration = result.Iterations.back();
    const PushResultType pushed = iteration.Push.ResultType;
    // Only these three outcomes call for the server's save. After the others the iteration keeps
    // an empty Pull, which callers must test before they read it.
    if (pushed != PushResultType::FailedToPushSomeChanges && pushed != PushResultType::ChecksumMismatch &&
        pushed != PushResultType::HandledCASMismatch) {
      break;
    }
    const auto pullTask = pull(operation, TakeServerSave::Always);
    iteration.Pull = co_await pullTask;
    const PullResultType pulled = iteration.Pull->ResultType;
    // Other results, such as Rebased, lead to another push, because pending work may now stand on
    // the server's save and still has to be sent.
    if (pulled == PullResultType::FastForward || pulled == PullResultType::Exception ||
        pulled == PullResultType::RemoteBlobRequiresClientUpgrade) {
      break;
    }
    if (std::ranges::any_of(iteration.Push.TransactionResults,
                            [](const auto& entry) { return entry.second->IsSuccess(); })) {
      log.AppendLine(Info, "At least one transaction succeeded on the server; continuing.");
    } else {
      --retries;
    }
  }
  co_return result;
}

// Sends what is pending, runs taskFunction while no action can come in between, then takes the
// server's save. An empty function throws directly to the caller, before any operation is started.
base::Task<HardSyncResult> ClientTransactionProcessor::HardSynchronizeAsync(Work taskFunction) {
  if (!taskFunction) throw base::BadArgument("taskFunction");
  // Already now: otherwise a running sync might never end, as the player and the city always add something to send.
  const auto actionLock = std::make_shared<base::Hold>(operations_.KeepActionsOut());
  // Captured by value, because this function may have returned long before the operation gets its
  // turn.
  return operations_.Run<HardSyncResult>(
      Exclusive::Server, "HardSynchronizeAsync", [this, taskFunction, actionLock](Operation& operation) {
        return thenSave<HardSyncResult>(operation, hardSynchronize(operation, taskFunction, actionLock));
      });
}

// taskFunction and actionLock are taken by value so that they live in the coroutine across its
// waits.
base::Task<HardSyncResult> ClientTransactionProcessor::hardSynchronize(Operation& operation, Work taskFunction,
                                                                       std::shared_ptr<base::Hold> actionLock) {
  const auto synchronizing = synchronize(operation);
  const SyncResult synced = co_await synchronizing;
  const PushResultType pushed = synced.GetLastPush().ResultType;
  // If the server answers a new player's first actions with a save of its own, these are settled, too.
  const auto& answer = synced.Iterations.back().Pull;
  // If the last push ended in ChecksumMismatch and its pull in FastForward, an empty batcher makes
  // this true and the work goes on. With one action still waiting it is false, and the result is
  // PushFailed.
  const bool isSettled = answer && answer->ResultType == PullResultType::FastForward && !Batcher.GetFirstTransaction();
  if (!isSettled && pushed != PushResultType::NoLocalChanges && pushed != PushResultType::PushedAllChanges) {
    operation.OperationLog().AppendLine(Error, "Push Failed");
    co_return HardSyncResult{HardSyncResultType::PushFailed};
  }
  // The files must name their player before the next one comes, whose save may not fit on the disk.
  Owner.SetIfMissing();
  // PushFailed can thus also mean that the push went through but the owner is unknown or could not
  // be written. As above, taskFunction has not run then.
  if (Owner.IsMissing() || !Owner.WriteNow()) co_return HardSyncResult{HardSyncResultType::PushFailed};
  const auto working = taskFunction();
  co_await base::within(life_, working);
  // Released before the pull, so that the city does not stand still during it. What is added from
  // here on is not part of the push above.
  actionLock->release();
  const auto pullTask = pull(operation, TakeServerSave::Always);
  const PullResult pulled = co_await pullTask;
  // If the server has lost the save, do not begin a new one.
  const bool hasNoSave = pulled.ResultType == PullResultType::NoRemoteBlob && !synced_.ServerIsBehind;
  // Rebased, if the city has earned something meanwhile.
  const bool hasTakenSave =
      pulled.ResultType == PullResultType::FastForward || pulled.ResultType == PullResultType::Rebased;
  // Everything else counts as PullFailed, including AlreadyInSync, and NoRemoteBlob while
  // ServerIsBehind is set.
  co_return HardSyncResult{hasNoSave      ? HardSyncResultType::NoRemoteBlob
                           : hasTakenSave ? HardSyncResultType::Success
                                          : HardSyncResultType::PullFailed};
}

// Marks the save as corrupted so that RecoverBlobIfCorruptAsync replaces it. If the player owns
// it, nothing is changed and the result is false.
bool ClientTransactionProcessor::ReplaceUnlessOwnedBy(sdk::Pid player) {
  if (!Owner.AwaitReplacementUnlessOwnedBy(player)) return false;
  PrimaryPlayerBlob.LoadState.SetValue(BlobLoadState::Corrupted);
  return true;
}

base::Task<bool> ClientTransactionProcessor::LoadLastSyncedBlobAndRebaseAsync() {
  return operations_.Run<bool>(Exclusive::Server, "", [this](Operation& operation) {
    return thenSave<bool>(operation, rebaser_.RunOnLastSynced(operation));
  });
}

// The copy must come first, since the following steps clear the waiting batches, the agreed state
// and the stored blob.
void ClientTransactionProcessor::StartOver() {
  save_.CopyAside();
  Batcher.Clear();
  forgetServer();
  save_.Blob.TakeText(std::nullopt);  // the files must not hold a part of the old save
  PrimaryPlayerBlob.Deserialize({});
  PrimaryPlayerBlob.LoadState.SetValue(BlobLoadState::CreatedNew);
}

// Tries the device's own data first and asks the server only if that fails. It is no operation
// itself but starts up to two, one after the other, so the state can change while it waits.
base::Task<BlobRecoveryResultType> ClientTransactionProcessor::RecoverBlobIfCorruptAsync() {
  using enum BlobRecoveryResultType;
  const auto& state = PrimaryPlayerBlob.LoadState;
  if (state.Value() != BlobLoadState::Corrupted) co_return NotCorrupt;
  // A save that awaits replacement must not be rebuilt from the device's data, which would bring
  // it back. The finished false leads straight to the pull.
  const auto rebasing = Owner.AwaitsReplacement() ? base::finished(false) : LoadLastSyncedBlobAndRebaseAsync();
  const bool hasRebased = co_await base::within(life_, rebasing);
  // Reads the state anew through the reference: if it is no longer corrupted after the wait, no
  // pull is needed even if the rebase returned false.
  if (hasRebased || state.Value() != BlobLoadState::Corrupted) co_return RecoveredFromLocalData;
  const auto pullTask = PullAsync(true);
  const PullResult pulled = co_await base::within(life_, pullTask);
  const PullResultType type = pulled.ResultType;
  if (type == PullResultType::NoRemoteBlob) co_return NothingLeft;
  // Exception, Suspended and RemoteBlobRequiresClientUpgrade end here. LoadState is not set to
  // LoadedExisting, as no usable save has arrived.
  if (type != PullResultType::AlreadyInSync && type != PullResultType::Rebased && type != PullResultType::FastForward)
    co_return Failed;
  PrimaryPlayerBlob.LoadState.SetValue(BlobLoadState::LoadedExisting);
  co_return RecoveredFromRemoteData;
}

base::Task<SuspendState> ClientTransactionProcessor::SuspendAsync() {
  return operations_.Run<SuspendState>(Exclusive::Server, "", [this](Operation&) {
    const SuspendState state = isSuspended() ? SuspendState::AlreadySuspended : SuspendState::Suspended;
    if (state == SuspendState::Suspended) {
      // Ended before counting, so that later actions do not join a batch from before. With three
      // batches counted, those from index 3 on belong to the suspension. A second call keeps the
      // first count, as a new one would move this border.
      Batcher.EndCurrentBatch();
      batchesBeforeSuspension_ = Batcher.BatchList.Batches.size();
    }
    Log::Warn(state == SuspendState::Suspended ? "Suspend: Suspended" : "Suspend: AlreadySuspended");
    return base::finished(state);
  });
}

base::Task<ResumeResultType> ClientTransactionProcessor::ResumeAsync(ResumeType type) {
  return operations_.Run<ResumeResultType>(
      Exclusive::Server, "", [this, type](Operation& operation) { return base::finished(resume(operation, type)); });
}

ResumeResultType ClientTransactionProcessor::resume(OperationContext& operation, ResumeType type) {
  // Tests whether a count exists, not its value: a suspension that began with 0 batches is still
  // one. The exchange also ends the suspension, whichever type follows.
  if (!std::exchange(batchesBeforeSuspension_, std::nullopt)) {
    Log::Warn("Resume: NotSuspended");
    return ResumeResultType::NotSuspended;
  }
  OperationLog& log = operation.OperationLog();
  if (type == ResumeType::SaveChanges) {
    log.Warn("Resume: Saved");
    // Batches and save are stored together; a save without its actions would contain changes that
    // the server never hears of.
    Batcher.Save();
    save_.Blob.TakeSnapshot();
    writeFiles(log);
    return ResumeResultType::Saved;
  }
  log.Warn("Resume: Reverted");
  // Goes back to the stored batches and save together. Ending the batch keeps new actions out of
  // those just loaded.
  Batcher.Load();
  Batcher.EndCurrentBatch();
  save_.Blob.TryLoad();
  runner_.AcceptSave();
  return ResumeResultType::Reverted;
}

base::Task<SuspendState> ClientTransactionProcessor::GetSuspendStateAsync() {
  return operations_.Run<SuspendState>(Exclusive::Server, "",
                                       [this](Operation&) { return base::finished(GetSuspendStateWithoutWaiting()); });
}

base::Task<> ClientTransactionProcessor::SwitchServerLabelAsync(base::OptText serverLabel, Work additionalWork) {
  return operations_.Run<void>(Exclusive::Server, "", [this, serverLabel, additionalWork](Operation&) {
    Log::Info("SwitchServerLabelAsync({0})", serverLabel.value_or("null"));
    // Both labels change before additionalWork starts, so it already runs under the new server.
    // Waiting batches keep the label they were made with.
    initLabel_ = batchLabel_ = serverLabel;
    return additionalWork ? additionalWork() : base::finished();
  });
}

// Contains the current hash even if no batch waits. With "a" as the current hash and batches of
// "b", none and "b", the set is "a", "b" and the empty text.
base::OrderedSet<std::string> ClientTransactionProcessor::activeVariantHashes() const {
  base::OrderedSet<std::string> hashes{variantHash_};
  for (const auto& batch : Batcher.BatchList.Batches) hashes.add(batch->VariantHash.value_or(""));
  return hashes;
}

base::Task<base::OrderedSet<std::string>> ClientTransactionProcessor::GetActiveVariantHashesAsync() {
  return operations_.Run<base::OrderedSet<std::string>>(
      Exclusive::Server, "", [this](Operation&) { return base::finished(activeVariantHashes()); });
}

}  // namespace game
