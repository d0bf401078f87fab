// An action's way from the player to the disk.
#include "base/data/hash.h"
#include "game/data/save/blob_modification_logger.h"
#include "game/data/save/newer_save.h"
#include "game/transactions/processor/client_transaction_processor.h"

namespace game {

using enum sdk::LogLevel;

namespace {
using Log = sdk::Log<ClientTransactionProcessor>;

// An unreadable small file must not keep the player out: the next sync restores its content.
template <class F>
void loadOrForget(const char* what, F load) {
  try {
    load();
  } catch (const NewerSave&) {
    throw;
  } catch (const base::Error& error) {
    Log::Error(error, "{0} cannot be read and is skipped.", what);
  }
}
}  // namespace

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
      batchLabel_(std::move(initLabel)) {
  if (context.IsServer()) throw base::BadArgument("Incorrect context");
}

bool ClientTransactionProcessor::ReadFiles() {
  if (!save_.IsRead() && !save_.Read()) return false;
  load();
  return true;
}

void ClientTransactionProcessor::load() {
  loadOrForget("The list of pending actions", [&] { Batcher.Load(); });
  Batcher.EndCurrentBatch();  // it may have been sent already, and the server would ignore anything added now
  loadOrForget("The choice of experiments", [&] { Variants.SetValue(save_.Variants.Load()); });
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
  lastProcessedChecksum_ = PrimaryPlayerBlob.ComputeChecksum();
  const TransactionPtr last = Batcher.GetLastTransaction();
  if (last && last->ChecksumAtEnd != lastProcessedChecksum_) {
    throw base::BadOperation(
        "Blob checksum mismatches the last batched transaction.  "
        "This likely means that the blob has been modified outside of a transaction.");
  }
}

base::Task<TransactionResultPtr> ClientTransactionProcessor::CommitAsync(TransactionPtr transaction) {
  const int32_t ownerGeneration = Owner.Generation();
  // A new save must not begin while the server's answer to the old one is on its way.
  const With needs = transaction && transaction->BeginsNewSave() ? With::Server : With::Save;
  return operate<TransactionResultPtr>(needs, "Starting Commit Operation", [=, this](Operation& operation) {
    return commitAndSave(operation, transaction, ownerGeneration);
  });
}

base::Task<TransactionResultPtr> ClientTransactionProcessor::commitAndSave(Operation& operation,
                                                                           TransactionPtr transaction,
                                                                           int32_t ownerGeneration) {
  const auto committing = commit(operation, transaction, ownerGeneration);
  const TransactionResultPtr result = co_await committing;
  if (RecentResults)
    RecentResults->AddResult((transaction ? transaction->ToString() : "null") + ": " + result->ToString());
  stageAndCommit(operation.OperationLog());
  co_return result;
}

base::Task<TransactionResultPtr> ClientTransactionProcessor::commit(Operation& operation, TransactionPtr transaction,
                                                                    int32_t ownerGeneration) {
  OperationLog& log = operation.OperationLog();
  const auto preparing = prepare(operation, {transaction});
  co_await preparing;
  if (ownerGeneration != Owner.Generation()) {
    log.AppendLine(Warn, "The action was meant for the previous player's city.");
    co_return std::make_shared<TransactionResult>(TransactionResultType::NotProcessed);
  }
  if (Batcher.WouldStartNewBatch(variantHash_, batchLabel_)) {
    log.AppendLine(Info, "Starting a new batch");
    if (LogBlobContents) log.AppendLineFormat(Info, "BatchStartBlob = {0}", PrimaryPlayerBlob.Serialize());
  }
  if (transaction) transaction->Found.reset(), transaction->ChecksumAtEnd = 0;  // it may have been refused before
  const auto running = runLocally(operation, {transaction});
  const std::vector<TransactionResultPtr> results = co_await running;
  if (results.front()->IsSuccess()) {
    Batcher.AddTransaction(transaction, variantHash_, batchLabel_, !isSuspended());
    log.AppendLineFormat(Info, "Added transaction to batch {0}", Batcher.CurrentBatch->Guid);
    if (transaction->BeginsNewSave() && !isSuspended()) forgetServer();
    if (!isSuspended()) save_.Blob.TakeSnapshot();
  }
  Batcher.CheckChecksums(log);
  co_return results.front();
}

base::Task<> ClientTransactionProcessor::prepare(Operation& operation, std::vector<TransactionPtr> transactions) {
  for (const TransactionPtr& transaction : transactions) {
    if (!transaction) continue;
    const auto requesting = awaitOutside(operation, transaction->RequestData(operation));
    co_await requesting;
  }
  const auto fetching = awaitOutside(operation, operation.FetchRequestedData());
  co_await fetching;
}

// The player can continue while the data is read.
base::Task<> ClientTransactionProcessor::preparePending(Operation& operation, std::vector<TransactionPtr> others) {
  size_t known = 0;
  do {
    std::vector<TransactionPtr> more = Batcher.AllTransactions();
    more.erase(more.begin(), more.begin() + static_cast<std::ptrdiff_t>(std::exchange(known, more.size())));
    std::ranges::move(std::exchange(others, {}), std::back_inserter(more));
    const auto preparing = prepare(operation, std::move(more));
    co_await preparing;
  } while (Batcher.AllTransactions().size() > known);
}

base::Task<std::vector<TransactionResultPtr>> ClientTransactionProcessor::runLocally(
    OperationContext& operation, std::vector<TransactionPtr> transactions) {
  const BlobModificationLogger changes(PrimaryPlayerBlob, operation.OperationLog());
  std::vector<TransactionResultPtr> results;
  int32_t checksum = PrimaryPlayerBlob.ComputeChecksum();
  for (const TransactionPtr& transaction : transactions) {
    const auto running = runAction(operation, transaction, checksum);
    const TransactionResultPtr result = co_await running;
    results.push_back(result);
  }
  co_return results;
}

base::Task<TransactionResultPtr> ClientTransactionProcessor::runAction(OperationContext& operation,
                                                                       TransactionPtr transaction, int32_t& checksum) {
  using enum TransactionResultType;
  OperationLog& log = operation.OperationLog();
  const auto refuse = [&](TransactionResultPtr result) {
    log.AppendLineFormat(Error, "ProcessTransaction: {0}, Result: {1}", transaction ? transaction->ToString() : "null",
                         result->ToString());
    return result;
  };
  if (checksum != lastProcessedChecksum_)
    co_return refuse(std::make_shared<TransactionResult>(BlobModifiedOutsideOfTransactionSystem));
  if (!transaction) {
    log.Warn("Null transaction.  Possibly a serialization issue or a transaction that was removed.");
    co_return std::make_shared<TransactionResult>(TransactionWasNull);
  }

  log.AppendLineFormat(Info, "Running: {0}", transaction->ToString());
  const size_t firstLine = log.Entries.size();
  transaction->ChecksumAtBeginning = checksum;
  TransactionResultPtr result;
  bool thrown = false;
  try {
    const auto processing = transaction->ProcessAsync(operation);
    result = co_await base::within(life_, processing);
  } catch (const TransactionResultException& error) {
    result = std::make_shared<TransactionResult>(error.ResultType, error.Message), thrown = true;
  } catch (...) {
    result = std::make_shared<TransactionResult>(Exception, base::messageOf(std::current_exception())), thrown = true;
  }
  transaction->ClientProcessLog = log.TextSince(firstLine);
  // Even after an exception: any change that could not be undone is in the save, and later actions build on it.
  checksum = lastProcessedChecksum_ = PrimaryPlayerBlob.ComputeChecksum();
  if (thrown && checksum != transaction->ChecksumAtBeginning && undoChanges(transaction->ChecksumAtBeginning)) {
    log.AppendLine(Warn, "What the action had changed was taken back.");
    checksum = lastProcessedChecksum_ = transaction->ChecksumAtBeginning;
  }
  if (thrown) co_return refuse(result);

  transaction->ChecksumAtEnd = checksum;
  const bool changed = transaction->ChecksumAtBeginning != checksum;
  log.AppendFormat(transaction->GetLogLevelForResult(*result), "Result: {0}, ChecksumAtBeginning: {1}",
                   result->ToString(), transaction->ChecksumAtBeginning);
  log.AppendLine(transaction->GetLogLevelForResult(*result),
                 ", ChecksumAtEnd: " + (changed ? std::to_string(checksum) : "(unchanged)"));
  if (LogBlobContents && PrimaryPlayerBlob.IsDirty)
    log.AppendLineFormat(Info, "Modified Blob: {0}", PrimaryPlayerBlob.Serialize());
  if (!result->IsSuccess() && changed) {
    co_return std::make_shared<NestedTransactionResult>(BlobModifiedByUnsuccessfulTransaction, base::OptText(), result);
  }
  co_return result;
}

// The server discards the changes of an action that threw, so the device must undo them, too. The last stored save is
// the state before the action, except during a rebase or while suspended.
bool ClientTransactionProcessor::undoChanges(int32_t checksum) {
  const std::optional<std::string>& kept = save_.Blob.CurrentSnapshot().Bytes;
  if (!kept) return false;
  try {
    PlayerBlob before(context_.PrimaryPid(), &context_.ProtoDB(), context_.Patcher());
    before.Deserialize(*kept, true);
    if (before.ComputeChecksum() != checksum) return false;
    PrimaryPlayerBlob.Deserialize(*kept, true);
    return true;
  } catch (const base::Error&) {
    return false;
  }
}

static SaveTrouble reasonOf(const std::exception_ptr& failure) {
  try {
    std::rethrow_exception(failure);
  } catch (const base::IoError& error) {
    return error.kind() == base::IoKind::NoSpace ? SaveTrouble::Disk : SaveTrouble::Unwritable;
  } catch (...) {
    return SaveTrouble::Unwritable;
  }
}

void ClientTransactionProcessor::stageAndCommit(OperationLog& log) {
  if (isSuspended()) return;
  try {
    save_.Group.StageAndCommit(&log);
    log.AppendLine(Info, "StageAndCommit succeeded.");
    // Not from this class, whose warnings the console does not show.
    if (Unsaved.Value()) sdk::Log<PlayerSave>::Warn("The city is saved again.");
    Unsaved.SetValue(false);
  } catch (...) {
    const std::string reason = base::describe(std::current_exception());
    log.AppendLineFormat(Info, "StageAndCommit failed! Exception: {0}", reason);
    // Only the first failure, as every action and every few seconds bring another try.
    if (!Unsaved.Value()) Log::Error("The city cannot be saved; trying again until it can: {0}", reason);
    whyUnsaved_ = reasonOf(std::current_exception());
    SaveFailed.raise(std::current_exception());
    Unsaved.SetValue(true);
  }
}

void ClientTransactionProcessor::RetryFailedWrites() {
  if (isSuspended() || !save_.Group.IsDirty()) return;
  OperationLog log;
  stageAndCommit(log);
  log.MakeLogCall(Log::Instance());
}

}  // namespace game
