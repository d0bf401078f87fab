// An action's way from the player to the disk.
#include "base/data/hash.h"
#include "game/data/save/newer_save.h"
#include "game/data/save/player_blob.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

using enum sdk::LogLevel;

namespace {
using Log = sdk::Log<ClientTransactionProcessor>;

// An unreadable small file must not keep the player out: the next sync restores its content.
template <class F>
void loadOrForget(const char* content, F load) {
  // NewerSave passes through, so `ReadFiles` fails instead of starting without the actions that a
  // newer game has left. Any other base::Error is logged, and loading goes on with the next item.
  try {
    load();
  } catch (const NewerSave&) {
    throw;
  } catch (const base::Error& error) {
    Log::Error(error, "{0} cannot be read and is skipped.", content);
  }
}
}  // namespace

// Members are initialized in the order of their declaration, not of this list. `initLabel_` is
// declared before `batchLabel_`, so the label is copied first and moved second; with the order
// reversed, the copy would be made from a moved-from text.
ClientTransactionProcessor::ClientTransactionProcessor(const TransactionContext& context,
                                                       IEndpointCaller& endpointCaller, PlayerBlob& primaryPlayerBlob,
                                                       PlayerSave& save, base::OptText initLabel)
    : PrimaryPlayerBlob(primaryPlayerBlob),
      Batcher(save.Batches, context.Patcher()),
      Owner(context, save),
      context_(context),
      endpoints_(endpointCaller),
      save_(save),
      synced_(save),
      initLabel_(initLabel),
      batchLabel_(std::move(initLabel)),
      operations_(context, primaryPlayerBlob, Owner, life_),
      runner_(context, save.Blob, LogBlobContents, operations_, life_),
      rebaser_(save, Batcher, synced_, runner_, variantHash_, batchLabel_) {
  if (context.IsServer()) throw base::BadArgument("Incorrect context");
}

bool ClientTransactionProcessor::ReadFiles() {
  // After a first success the files are not read again, but `load` still runs on each call.
  if (!save_.IsRead() && !save_.Read()) return false;
  load();
  return true;
}

void ClientTransactionProcessor::load() {
  loadOrForget("The list of pending actions", [&] { Batcher.Load(); });
  Batcher.EndCurrentBatch();  // it may have been sent already, and the server would ignore anything added now
  loadOrForget("The choice of experiments", [&] { Variants.SetValue(save_.Variants.Load()); });
  // Without stored variants the hash keeps its initial "0", and batches are filed under that.
  if (Variants.Value()) variantHash_ = base::hex(base::md5(*Variants.Value()));
  loadOrForget("The checksum of the last sync", [&] { synced_.Checksum = save_.LastSyncedChecksum.Load(); });
  loadOrForget("The token of the last sync", [&] { synced_.Cas = save_.LastSyncedCas.Load(); });
  loadOrForget("The list of taken actions", [&] {
    synced_.Accepted = save_.Accepted.Load();
    synced_.Accepted.RemoveNulls();
  });
}

void ClientTransactionProcessor::InitializeLastProcessedChecksum() {
  if (PrimaryPlayerBlob.LoadState.Value() == BlobLoadState::NotLoaded)
    throw base::BadOperation("PrimaryPlayerBlob must be loaded first!");
  // This has to come before the comparison: even if the mismatch throws below, the runner has
  // accepted the save as it is, and later actions can run.
  const int32_t checksum = runner_.AcceptSave();
  const TransactionPtr last = Batcher.GetLastTransaction();
  // With no pending action there is nothing to compare, so any save is accepted.
  if (last && last->ChecksumAtEnd != checksum) {
    throw base::BadOperation(
        "Blob checksum mismatches the last batched transaction.  "
        "This likely means that the blob has been modified outside of a transaction.");
  }
}

base::Task<TransactionResultPtr> ClientTransactionProcessor::CommitAsync(TransactionPtr transaction) {
  // Taken at the time of the call, not when the operation gets its turn. An action that waits in
  // the queue while the player changes is thus recognized in `commit` and not run on the new
  // player's city.
  const int32_t ownerGeneration = Owner.Generation();
  // A new save must not begin while the server's answer to the old one is on its way.
  const Exclusive access = transaction && transaction->BeginsNewSave() ? Exclusive::Server : Exclusive::Save;
  return operations_.Run<TransactionResultPtr>(access, "Starting Commit Operation", [=, this](Operation& operation) {
    return commitAndSave(operation, transaction, ownerGeneration);
  });
}

// Adds the result to the recent ones and writes the files, whether the action was accepted or
// refused. The write counts as routine only if the action does and nothing is left unsaved from
// before, so a routine action that follows a failed write makes a full attempt.
base::Task<TransactionResultPtr> ClientTransactionProcessor::commitAndSave(Operation& operation,
                                                                           TransactionPtr transaction,
                                                                           int32_t ownerGeneration) {
  const auto committing = commit(operation, transaction, ownerGeneration);
  const TransactionResultPtr result = co_await committing;
  if (RecentResults)
    RecentResults->AddResult((transaction ? transaction->ToString() : "null") + ": " + result->ToString());
  // After a failure, earlier actions are written, too.
  writeFiles(operation.OperationLog(), transaction && transaction->IsRoutine() && !Unsaved.Value());
  co_return result;
}

base::Task<TransactionResultPtr> ClientTransactionProcessor::commit(Operation& operation, TransactionPtr transaction,
                                                                    int32_t ownerGeneration) {
  OperationLog& log = operation.OperationLog();
  const auto preparing = runner_.Prepare(operation, {transaction});
  co_await preparing;
  // Checked before anything runs, so that the save and the batches stay untouched. The result is
  // an ordinary refusal, not an exception.
  if (ownerGeneration != Owner.Generation()) {
    log.AppendLine(Warn, "The action was meant for the previous player's city.");
    co_return std::make_shared<TransactionResult>(TransactionResultType::NotProcessed);
  }
  // Asked before the action runs, because the logged blob must show the state in which the batch
  // begins.
  if (Batcher.WouldStartNewBatch(variantHash_, batchLabel_)) {
    log.AppendLine(Info, "Starting a new batch");
    if (LogBlobContents) log.AppendLineFormat(Info, "BatchStartBlob = {0}", PrimaryPlayerBlob.Serialize());
  }
  if (transaction) {  // it may have been refused before
    transaction->Found.reset();
    transaction->ChecksumAtEnd = 0;
  }
  const auto running = runner_.Run(operation, {transaction});
  const std::vector<TransactionResultPtr> results = co_await running;
  // A null action must never be reported as a success, as this branch dereferences it. The runner
  // must also return at least one result.
  if (results.front()->IsSuccess()) {
    Batcher.AddTransaction(transaction, variantHash_, batchLabel_, !isSuspended());
    log.AppendLineFormat(Info, "Added transaction to batch {0}", Batcher.CurrentBatch->Guid);
    // While suspended, the server is not forgotten and no snapshot is taken, just as `writeFiles`
    // then does nothing: the action may still be undone.
    if (transaction->BeginsNewSave() && !isSuspended()) forgetServer();
    if (!isSuspended()) save_.Blob.TakeSnapshot();
  }
  // Also reached after a refusal, when the batch has gained nothing.
  Batcher.CheckChecksums(log);
  co_return results.front();
}

// The type of a stored exception can only be found by throwing it again, so `failure` must not be
// null. Only a lack of space gives Disk; other I/O errors and exceptions of any other type give
// Unwritable.
static SaveTrouble reasonOf(const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const base::IoError& error) {
    return error.kind() == base::IoKind::NoSpace ? SaveTrouble::Disk : SaveTrouble::Unwritable;
  } catch (...) {
    return SaveTrouble::Unwritable;
  }
}

// A failed write does not throw, so the action keeps its result. The failure shows in `Unsaved`,
// `WhyUnsaved` and `SaveFailed` instead. If three writes fail and the fourth succeeds,
// `SaveFailed` is raised three times, but there is one error in the log and one message that the
// city is saved again.
void ClientTransactionProcessor::writeFiles(OperationLog& log, bool isRoutine) {
  if (isSuspended()) return;
  try {
    save_.Group.StageAndCommit(&log, isRoutine);
    log.AppendLine(Info, "StageAndCommit succeeded.");
    // Not from this class, whose warnings the console does not show.
    if (Unsaved.Value()) sdk::Log<PlayerSave>::Warn("The city is saved again.");
    // Must follow the check above, which needs the old value to tell a recovery from an ordinary
    // write.
    Unsaved.SetValue(false);
  } catch (...) {
    const std::string reason = base::describe(std::current_exception());
    log.AppendLineFormat(Info, "StageAndCommit failed! Exception: {0}", reason);
    // Only the first failure, as every action and every few seconds bring another try.
    if (!Unsaved.Value()) Log::Error("The city cannot be saved; trying again until it can: {0}", reason);
    // Set before the event and before `Unsaved` changes, so that listeners who ask `WhyUnsaved`
    // get the reason of this failure and not of an earlier one.
    whyUnsaved_ = reasonOf(std::current_exception());
    SaveFailed.raise(std::current_exception());
    Unsaved.SetValue(true);
  }
}

void ClientTransactionProcessor::RetryFailedWrites() {
  if (isSuspended() || !save_.Group.IsDirty()) return;
  // There is no operation here whose log could be used, so the attempt gets its own and hands it
  // over at the end.
  OperationLog log;
  writeFiles(log);
  log.MakeLogCall(Log::Instance());
}

}  // namespace game
