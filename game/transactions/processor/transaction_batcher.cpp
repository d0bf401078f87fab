/*
 * Keeps the actions still to be sent as an ordered list of batches and mirrors that list in
 * storage. AddTransaction puts an action into CurrentBatch, an object shared with BatchList, and
 * starts a new batch first where needed. While isStored_ is true, only the new action is appended
 * to storage, as a small piece of its batch; otherwise the whole list is written again. Load
 * therefore has to join the pieces before anything else uses the list.
 */
#include "game/transactions/processor/transaction_batcher.h"

#include "base/data/hash.h"
#include "game/data/save/newer_save.h"

namespace game {

void TransactionBatchList::RemoveNulls() {
  for (const auto& batch : Batches) {
    // A null in a batch whose Kinds is above KnownKinds is taken for an action of a kind unknown
    // here, so loading stops instead of losing it. In other batches nulls are simply dropped.
    if (batch && std::erase(batch->Transactions, nullptr) > 0 && batch->Kinds > TransactionBatch::KnownKinds)
      throw NewerSave(batch->Kinds);
  }
  std::erase_if(Batches, [](const TransactionBatchPtr& batch) { return !batch || batch->Transactions.empty(); });
}

// Each action was appended to the file as a separate piece of its batch.
void TransactionBatchList::JoinPieces() {
  std::vector<TransactionBatchPtr> joined;
  for (const auto& piece : Batches) {
    if (!piece) continue;
    // Only neighbours with the same Guid are joined: A, A, B, A becomes A, B, A. A null piece
    // between two A's does not part them.
    if (joined.empty() || joined.back()->Guid != piece->Guid) {
      joined.push_back(piece);
      continue;
    }
    // The first piece is extended in place and keeps its own labels and PushCount. Kinds becomes
    // the highest of the pieces, and RemoveNulls, which runs afterwards, judges the whole batch by
    // it.
    TransactionBatch& batch = *joined.back();
    std::ranges::copy(piece->Transactions, std::back_inserter(batch.Transactions));
    batch.Kinds = std::max(batch.Kinds, piece->Kinds);
  }
  Batches = std::move(joined);
}

void TransactionBatcher::Load() {
  // Emptied before reading, so that an exception below leaves no old list behind. With isStored_
  // false, the next saved action rewrites the file with its pieces joined.
  BatchList = {};
  CurrentBatch = nullptr;
  isStored_ = false;
  TransactionBatchList stored = storage_.Load();
  stored.JoinPieces();
  stored.RemoveNulls();
  BatchList = std::move(stored);
  PatchTransactions();
  if (!BatchList.Batches.empty()) CurrentBatch = BatchList.Batches.back();
}

void TransactionBatcher::PatchTransactions() {
  for (const TransactionPtr& transaction : AllTransactions()) {
    if (patcher_) patcher_->PatchTransaction(*transaction);
  }
}

void TransactionBatcher::Save(size_t count) {
  // With 3 batches, Save(2) stores the first two and leaves isStored_ false, so the next saved
  // action writes the full list instead of appending to a shortened one.
  isStored_ = count >= BatchList.Batches.size();
  if (isStored_) return storage_.TakeSnapshot(BatchList);
  const auto begin = BatchList.Batches.begin();
  storage_.TakeSnapshot(TransactionBatchList{{begin, begin + static_cast<std::ptrdiff_t>(count)}});
}

// Expects a batch that is in the list and has at least two actions. Five actions are split into 2
// and 3, in their old order, and the second half starts with a PushCount of 0.
void TransactionBatcher::Split(const TransactionBatchPtr& batch) {
  const auto found = std::ranges::find(BatchList.Batches, batch);
  auto& transactions = batch->Transactions;
  const auto middle = transactions.begin() + static_cast<std::ptrdiff_t>(transactions.size() / 2);
  auto secondHalf = std::make_shared<TransactionBatch>(
      TransactionBatch{{middle, transactions.end()}, batch->VariantHash, batch->ServerLabel, {}, 0, batch->Kinds});
  // Not random: if the game is killed now, the next start must split it into the same two.
  const std::string originalId = batch->Guid.text();
  for (const auto& [half, name] : {std::pair(batch, " 1"), std::pair(secondHalf, " 2")}) {
    const std::string id = base::md5(originalId + name);
    std::copy_n(id.begin(), half->Guid.bytes.size(), half->Guid.bytes.begin());
  }
  transactions.erase(middle, transactions.end());
  BatchList.Batches.insert(found + 1, std::move(secondHalf));
  isStored_ = false;
}

// Appends, so that the cost does not depend on the number of pending actions.
void TransactionBatcher::appendToStorage(const TransactionPtr& transaction) {
  // The action is already in BatchList here, so a full save includes it. Otherwise a piece with
  // the current Guid is appended, which JoinPieces merges on the next load.
  if (!isStored_) return Save();
  storage_.Extend({{std::make_shared<TransactionBatch>(TransactionBatch{{transaction},
                                                                        CurrentBatch->VariantHash,
                                                                        CurrentBatch->ServerLabel,
                                                                        CurrentBatch->Guid,
                                                                        0,
                                                                        CurrentBatch->Kinds})}});
}

bool TransactionBatcher::WouldStartNewBatch(const base::OptText& variantHash, const base::OptText& serverLabel) const {
  if (!CurrentBatch || CurrentBatch->VariantHash != variantHash || CurrentBatch->ServerLabel != serverLabel)
    return true;
  // With a limit of 3, the fourth action starts a new batch. Zero or a negative limit never does.
  return MaxTransactionsPerBatch > 0 &&
         CurrentBatch->Transactions.size() >= static_cast<size_t>(MaxTransactionsPerBatch);
}

void TransactionBatcher::AddTransaction(TransactionPtr transaction, const base::OptText& variantHash,
                                        const base::OptText& serverLabel, bool saveToStorage) {
  if (!transaction) throw base::BadArgument("transaction");
  if (WouldStartNewBatch(variantHash, serverLabel)) {
    CurrentBatch =
        std::make_shared<TransactionBatch>(TransactionBatch{{}, variantHash, serverLabel, base::Guid::random()});
    BatchList.Batches.push_back(CurrentBatch);
  }
  CurrentBatch->Transactions.push_back(transaction);
  CurrentBatch->Kinds = TransactionBatch::KnownKinds;
  // An action that is not saved makes the stored list outdated. Appending a later one would leave
  // a gap, so isStored_ makes the next save a full one.
  if (saveToStorage)
    appendToStorage(transaction);
  else
    isStored_ = false;
}

bool TransactionBatcher::RemoveBatch(const TransactionBatchPtr& batch, bool saveToStorage) {
  // Compares pointers, not Guids: a copy of the batch is not found.
  const bool wasRemoved = std::erase(BatchList.Batches, batch) > 0;
  if (batch == CurrentBatch) EndCurrentBatch();  // otherwise new actions in it would be neither saved nor sent
  if (wasRemoved) isStored_ = false;
  if (wasRemoved && saveToStorage) Save();
  return wasRemoved;
}

void TransactionBatcher::Clear() {
  EndCurrentBatch();
  BatchList.Batches.clear();
  // Stores the empty list, so that the removed actions do not return on the next load.
  Save();
}

std::vector<TransactionPtr> TransactionBatcher::AllTransactions() const {
  std::vector<TransactionPtr> transactions;
  for (const auto& batch : BatchList.Batches)
    transactions.insert(transactions.end(), batch->Transactions.begin(), batch->Transactions.end());
  return transactions;
}

TransactionPtr TransactionBatcher::GetFirstTransaction() const {
  for (const auto& batch : BatchList.Batches) {
    if (!batch->Transactions.empty()) return batch->Transactions.front();
  }
  return nullptr;
}

TransactionPtr TransactionBatcher::GetLastTransaction() const {
  // The test comes before the decrement, so the unsigned index is also right for an empty list.
  for (size_t i = BatchList.Batches.size(); i-- > 0;) {
    if (!BatchList.Batches[i]->Transactions.empty()) return BatchList.Batches[i]->Transactions.back();
  }
  return nullptr;
}

void TransactionBatcher::CheckChecksums(OperationLog& log) const {
  // Carried over from batch to batch, so the first action of a batch is compared with the last one
  // before it. If A ends with 7, B goes from 7 to 9 and C begins with 8, only B and C are
  // reported.
  const Transaction* before = nullptr;
  for (const auto& batch : BatchList.Batches) {
    for (const auto& transaction : batch->Transactions) {
      if (!transaction) continue;
      if (before && before->ChecksumAtEnd != transaction->ChecksumAtBeginning) {
        log.AppendLineFormat(sdk::LogLevel::Error, "Consecutive checksums differ: {0}.End = {1}, {2}.Beginning = {3}",
                             before->ToString(), before->ChecksumAtEnd, transaction->ToString(),
                             transaction->ChecksumAtBeginning);
      }
      before = transaction.get();
    }
  }
}

}  // namespace game

// The wire numbers identify the fields in stored lists and must not change; 4 is not used here.
CITY_TABLE(TransactionBatch, field<&T::Transactions>("Transactions").wire(1),
           field<&T::VariantHash>("VariantHash").wire(2), field<&T::ServerLabel>("ServerLabel").wire(3),
           field<&T::Guid>("Guid").wire(5), field<&T::PushCount>("PushCount").wire(6),
           field<&T::Kinds>("Kinds").wire(7));
CITY_TABLE(TransactionBatchList, field<&T::Batches>("Batches").wire(1), field<&T::Settled>("Settled").wire(2));
