// Takes the server's state and runs pending actions again on top of it.
#include "base/tasks/server_time.h"
#include "game/data/save/newer_save.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/transactions/processor/session_ended.h"

namespace game {

using enum sdk::LogLevel;

namespace {
// The label becomes part of the path of every later call.
bool fitsPath(const std::string& label) {
  return std::ranges::none_of(label, [](unsigned char c) { return c <= ' ' || c == 0x7F || std::strchr("/?#%", c); });
}

// If the device's clock was ahead, so are the pending actions that it has dated. Sent like this, they would hold back
// all later ones until the right time has caught up with them.
bool correctDates(const std::vector<TransactionPtr>& pending, base::TimeSpan ahead) {
  bool hasChanged = false;
  for (const TransactionPtr& transaction : pending) {
    auto* dated = ahead.ticks > 0 ? dynamic_cast<TimeBasedTransaction*>(transaction.get()) : nullptr;
    if (!dated) continue;
    dated->Timestamp = dated->Timestamp.plus({-ahead.ticks});
    hasChanged = true;
  }
  return hasChanged;
}

// Call it in a catch block.
PullResult failedPull(sdk::LogLevel level, OperationLog& log) {
  const std::string message = base::messageOf(std::current_exception());
  log.AppendLineFormat(level, "Pull: exception: {0}", message);
  return {PullResultType::Exception, nullptr, {}, message};
}

// Reads the server's save. If it cannot be used, returns what the pull ends with.
std::optional<PullResult> readSave(const std::shared_ptr<InitResult>& answer, PlayerBlob& remote, OperationLog& log) {
  try {
    remote.Deserialize(answer->Blob);
    return std::nullopt;
  } catch (const NewerSave& newer) {
    log.AppendLineFormat(Error, "Pull: RemoteBlobRequiresClientUpgrade: {0}", newer.Version);
    return PullResult{PullResultType::RemoteBlobRequiresClientUpgrade, answer, {}, std::to_string(newer.Version)};
  } catch (const base::Error& error) {
    // A partly read save would replace the player's city with an empty one.
    log.AppendLineFormat(Error, "Pull: RemoteBlob is damaged: {0}", error.message());
    return PullResult{PullResultType::Exception, answer, {}, error.message()};
  }
}

bool isNewLabel(const base::OptText& version) {
  return version && !version->empty() && version->find('$') == std::string::npos;
}
}  // namespace

base::Task<PullResult> ClientTransactionProcessor::PullAsync(bool forceTakeRemoteBlob,
                                                             std::function<void()> beforePull) {
  const auto take = forceTakeRemoteBlob ? TakeServerSave::Always : TakeServerSave::IfDifferent;
  return operations_.Run<PullResult>(Exclusive::Server, "Starting Pull Operation",
                                     [this, take, beforePull = std::move(beforePull)](Operation& operation) {
                                       if (Owner.IsAnotherPlayer() && !Owner.AwaitsReplacement())
                                         return base::finished(PullResult{PullResultType::Suspended});
                                       if (beforePull && !isSuspended()) beforePull();
                                       return thenSave<PullResult>(operation, pull(operation, take));
                                     });
}

// The first call after the start often fails because the connection is not ready yet, so it is repeated at once.
base::Task<InitEndpointResponse> ClientTransactionProcessor::callInit() {
  try {
    const auto first = endpoints_.CallInitEndpointAsync(initLabel_);
    InitEndpointResponse response = co_await base::within(life_, first);
    co_return response;
  } catch (const SessionEnded&) {
    throw;
  } catch (const base::Error&) {
  }
  const auto second = endpoints_.CallInitEndpointAsync(initLabel_);
  InitEndpointResponse response = co_await base::within(life_, second);
  co_return response;
}

base::Task<int32_t> ClientTransactionProcessor::ReadGdprFlagAtServer() {
  try {
    const auto request = callInit();
    const InitEndpointResponse response = co_await base::within(life_, request);
    if (!response.InitResult || !response.InitResult->Blob) co_return 0;
    PlayerBlob remote(context_.PrimaryPid(), &context_.ProtoDB(), context_.Patcher());
    remote.Deserialize(response.InitResult->Blob);
    co_return remote.GDPRFlag.Value();
  } catch (const base::Error& error) {
    sdk::Log<ClientTransactionProcessor>::Warn("The server's save cannot be read: {0}", error.message());
  }
  co_return 0;
}

base::Task<PullResult> ClientTransactionProcessor::pull(Operation& operation, TakeServerSave take) {
  OperationLog& log = operation.OperationLog();
  if (isSuspended()) {
    log.AppendLine(Info, "Pull: Suspended");
    co_return PullResult{PullResultType::Suspended};
  }
  InitEndpointResponse response;
  const sdk::Pid player = context_.PrimaryPid();
  try {
    const auto request = operations_.AwaitOutside(operation, callInit());
    response = co_await request;
    if (player != sdk::Pid() && player != context_.PrimaryPid()) throw base::BadOperation("The player has changed.");
  } catch (const SessionEnded&) {  // after a night, for example
    co_return failedPull(Info, log);
  } catch (...) {
    co_return failedPull(Error, log);
  }
  if (response.ServerTime && correctDates(Batcher.AllTransactions(), base::adoptServerTime(*response.ServerTime)) &&
      !Owner.IsAnotherPlayer()) {
    const auto rebasing = rebaser_.RunOnLastSynced(operation);
    co_await rebasing;
  }
  const auto judging = handleInitAnswer(operation, std::move(response), take);
  PullResult result = co_await judging;
  co_return result;
}

// Decides whether the server's save replaces the current one.
base::Task<PullResult> ClientTransactionProcessor::handleInitAnswer(Operation& operation, InitEndpointResponse response,
                                                                    TakeServerSave take) {
  OperationLog& log = operation.OperationLog();
  const auto answer = response.InitResult;
  if (!answer) {
    log.AppendLine(Error, "Pull: the answer holds no state");
    if (response.IsDamaged && PrimaryPlayerBlob.Initialized)
      synced_.ServerIsBehind = !Owner.IsAnotherPlayer();  // also for a new city
    co_return PullResult{PullResultType::Exception, nullptr, {}, "The server's answer holds no state."};
  }
  const auto end = [&](PullResultType type, base::OptText message = {}) {
    return PullResult{type, answer, {}, std::move(message)};
  };

  useLabel(answer->Version, log);
  if (!answer->VariantHash) {
    log.AppendLine(Error, "Pull: InitEndpoint returned VariantHash of null!");
    co_return end(PullResultType::Exception, "VariantHash is null");
  }
  variantHash_ = *answer->VariantHash;
  Variants.SetValue(answer->Variants);
  save_.Variants.TakeSnapshot(answer->Variants);
  synced_.ServerIsBehind = isServerBehind(*answer);
  if (!answer->Blob) {
    log.AppendLineFormat(Info, "Pull: NoRemoteBlob, StatusCode: {0}", response.StatusCode.value_or(0));
    synced_.PlayerWithoutSave = context_.PrimaryPid();
    co_return end(PullResultType::NoRemoteBlob);
  }
  if (LogBlobContents) log.AppendLineFormat(Info, "Pull: RemoteBlob = {0}", *answer->Blob);
  log.AppendLineFormat(Info, "Pull: Cas = {0}", answer->Cas ? toText(*answer->Cas) : "");

  PlayerBlob remote(context_.PrimaryPid(), &context_.ProtoDB(), context_.Patcher());
  if (auto unusable = readSave(answer, remote, log)) co_return std::move(*unusable);

  // For a deleted player the server keeps no city, only a deletion mark.
  const bool isErased = remote.GDPRFlag.Value() > 0 && remote.Cities.Count() == 0;
  if (!isErased && isAnotherCity(*answer, remote)) synced_.ServerIsBehind = true;
  if (synced_.ServerIsBehind) {
    log.AppendLineFormat(Error, "Pull: the server's save is older than what it had taken before: {0} < {1}",
                         toText(*answer->Cas), toText(*synced_.Cas));
    co_return end(PullResultType::Exception, "The server's save is older than this one.");
  }

  // The server's save already contains these batches; only the answer was lost.
  std::vector<TransactionBatchPtr> settled;
  std::ranges::copy_if(Batcher.BatchList.Batches, std::back_inserter(settled),
                       [&](const auto& batch) { return response.Settled.contains(batch->Guid.text()); });
  const bool isSame = hasSameSave(*answer, remote, log);
  if (take == TakeServerSave::IfDifferent && settled.empty() && isSame) {
    if (LogBlobContents)
      log.AppendLineFormat(Info, "Pull: Keeping LocalBlob: {0}", PrimaryPlayerBlob.Serialize());
    else
      log.AppendLine(Info, "Pull: Keeping LocalBlob");
    log.AppendLineFormat(Info, "Actual LocalBlob Checksum: {0}", runner_.Checksum());
    log.AppendLine(Info, "Pull: AlreadyInSync");
    Owner.SetIfMissing();
    co_return end(PullResultType::AlreadyInSync);
  }

  const auto taking = takeServerSave(operation, answer, remote, std::move(settled));
  PullResult result = co_await taking;
  co_return result;
}

void ClientTransactionProcessor::useLabel(const base::OptText& version, OperationLog& log) {
  if (!isNewLabel(version) || batchLabel_ == version) return;
  if (!fitsPath(*version)) return log.Warn("Pull: Init response has a label that cannot be used");
  log.AppendLineFormat(Info, "Pull: Init response changed BatchLabel to {0}", *version);
  batchLabel_ = version;
}

// Replaces the current save with the server's and runs the pending actions again on top of it.
base::Task<PullResult> ClientTransactionProcessor::takeServerSave(Operation& operation,
                                                                  std::shared_ptr<InitResult> answer,
                                                                  const PlayerBlob& remote,
                                                                  std::vector<TransactionBatchPtr> settled) {
  OperationLog& log = operation.OperationLog();
  if (Owner.IsAnotherPlayer()) {
    save_.CopyAside();
    Batcher.Clear();  // the pending actions belong to the other player's city
    synced_.Accepted.Settled.clear();
  }
  // If the server has accepted the start of this city, it has no other, even if a changed clock has changed its looks.
  const TransactionPtr first = Batcher.GetFirstTransaction();
  const bool hasOurs = std::ranges::any_of(
      settled, [&](const auto& batch) { return !batch->Transactions.empty() && batch->Transactions.front() == first; });
  const bool bringsOldCity = !hasOurs && holdsOnlyBegunCity(remote);
  if (bringsOldCity) {
    log.AppendLine(Warn, "Pull: the player already has a city; it replaces the new one begun on this device");
    save_.CopyAside();
    Batcher.Clear();
  }
  try {
    const auto preparing = bringsOldCity ? base::finished() : rebaser_.Prepare(operation);
    co_await preparing;
  } catch (...) {  // pending actions could not run again, and would disappear from the screen
    const std::string message = base::messageOf(std::current_exception());
    log.AppendLineFormat(Error, "Pull: exception: {0}", message);
    co_return PullResult{PullResultType::Exception, answer, {}, message};
  }
  for (const TransactionBatchPtr& batch : settled) {
    synced_.RememberSettled(*batch);
    Batcher.RemoveBatch(batch, false);
  }
  base::Hold rerunning = rebaser_.Rerunning.take();
  PrimaryPlayerBlob.CopyFrom(remote);
  if (PrimaryPlayerBlob.LoadState.Value() == BlobLoadState::Corrupted) {  // intact again, pending actions may run
    PrimaryPlayerBlob.LoadState.SetValue(BlobLoadState::LoadedExisting);
  }
  const int32_t checksum = runner_.AcceptSave();
  std::string synced = PrimaryPlayerBlob.Serialize();
  const auto rebasing = rebaser_.Run(operation, Rebaser::Refused::Drop);
  PullResult result{PullResultType::FastForward, answer, {}, {}};
  result.RebaseResult = co_await rebasing;
  rerunning.release();
  // Without a pause in between: the files must always hold one consistent state.
  synced_.SetSynced(checksum, answer->Cas, std::move(synced));
  Batcher.Save();
  save_.Blob.TakeSnapshot();
  Owner.Change(context_.PrimaryPid());
  if (result.RebaseResult->NumSuccessfulTransactions > 0) result.ResultType = PullResultType::Rebased;
  if (LogBlobContents && result.ResultType == PullResultType::Rebased) {
    log.AppendLineFormat(Info, "Resulting LocalBlob: {0}", PrimaryPlayerBlob.Serialize());
  }
  log.AppendLineFormat(Info, "Pull: {0}", result.ToString());
  if (bringsOldCity) CityReturned.raise();
  co_return result;
}

// Whether the server's save is the one that both sides last agreed on, and this one has only changed by actions.
bool ClientTransactionProcessor::hasSameSave(const InitResult& answer, const PlayerBlob& remote,
                                             OperationLog& log) const {
  const int32_t checksum = remote.ComputeChecksum();
  log.AppendLineFormat(Info, "Pull: Checksum = {0}", checksum);
  // Two small changes can leave the checksum as it was.
  const bool isSameVersion = !answer.Cas || !synced_.Cas || answer.Cas->Value == synced_.Cas->Value;
  return synced_.Checksum == checksum && isSameVersion && PrimaryPlayerBlob.ComputeChecksum() == runner_.Checksum();
}

bool ClientTransactionProcessor::hasUsableSave() const {
  return !Owner.IsAnotherPlayer() && PrimaryPlayerBlob.LoadState.Value() != BlobLoadState::Corrupted;
}

// Protects the better save: a server that has lost this player's save, or returned to an older one, neither gets nor
// sends anything until it is restored.
bool ClientTransactionProcessor::isServerBehind(const InitResult& answer) const {
  if (!hasUsableSave()) return false;  // any save is better now
  if (answer.Blob) return answer.Cas && synced_.Cas && answer.Cas->Value < synced_.Cas->Value;
  const TransactionPtr first = Batcher.GetFirstTransaction();
  return PrimaryPlayerBlob.Initialized && (!first || !first->BeginsNewSave());
}

// A server that lost the save may have begun a new one and counts versions from the start: the same number can then
// mean another city.
bool ClientTransactionProcessor::isAnotherCity(const InitResult& answer, const PlayerBlob& remote) const {
  if (!hasUsableSave() || !PrimaryPlayerBlob.Initialized) return false;
  if (!answer.Cas || !synced_.Cas || answer.Cas->Value != synced_.Cas->Value) return false;
  if (!save_.LastSyncedBlob.Exists()) return false;  // this save was never on the server
  const auto* ours = PrimaryPlayerBlob.Cities.TryGetValue("0");
  const auto* theirs = remote.Cities.TryGetValue("0");
  if (!ours || theirs) return ours && (*ours)->Salt != (*theirs)->Salt;
  // This city may not have been sent yet, or both sides had it.
  PlayerBlob commonBlob(context_.PrimaryPid(), &context_.ProtoDB(), context_.Patcher());
  try {
    commonBlob.Deserialize(save_.LastSyncedBlob.Text());
  } catch (const base::Error&) {
  }
  return commonBlob.Cities.ContainsKey("0");
}

// The player began a new city here while the server could not be asked for the old one: on another device, or because
// the save was corrupt. The houses built here must not be added to the old city.
bool ClientTransactionProcessor::holdsOnlyBegunCity(const PlayerBlob& remote) const {
  const TransactionPtr first = Batcher.GetFirstTransaction();
  const auto* ours = PrimaryPlayerBlob.Cities.TryGetValue("0");
  const auto* theirs = remote.Cities.TryGetValue("0");
  return first && first->BeginsNewSave() && ours && theirs && (*ours)->Salt != (*theirs)->Salt;
}

}  // namespace game
