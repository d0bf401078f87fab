// The actions that the server doesn't have yet, in the batches in which `BatchSender` sends them.
#pragma once

#include "game/data/save/regular_blob.h"
#include "game/transactions/processor/transaction_batch.h"
#include "game/transactions/saving/object_storage.h"

namespace game {

// Keeps the pending batches and decides when a new one begins.
class TransactionBatcher {
 public:
  TransactionBatcher(ProtobufStorage<TransactionBatchList>& storage, std::shared_ptr<const IPatcher> patcher)
      : storage_(storage), patcher_(std::move(patcher)) {}

  TransactionBatchList BatchList;
  TransactionBatchPtr CurrentBatch;     // new actions are added here; may be null
  int32_t MaxTransactionsPerBatch = 0;  // 0: any number

  // Loads the stored list. Throws if it cannot be read; the list is empty then.
  void Load();
  void Save(size_t count = SIZE_MAX);  // only this many batches, from the first

  bool WouldStartNewBatch(const base::OptText& variantHash, const base::OptText& serverLabel) const;
  void AddTransaction(TransactionPtr transaction, const base::OptText& variantHash, const base::OptText& serverLabel,
                      bool saveToStorage);
  // Call when the current batch may have been sent: nothing may be added to it any more.
  void EndCurrentBatch() { CurrentBatch = nullptr; }
  void PatchTransactions();
  bool RemoveBatch(const TransactionBatchPtr& batch, bool saveToStorage);
  // Makes two batches of it, for a server that has refused it as too large.
  void Split(const TransactionBatchPtr& batch);
  void Clear();

  std::vector<TransactionPtr> AllTransactions() const;
  TransactionPtr GetFirstTransaction() const;
  TransactionPtr GetLastTransaction() const;
  // Logs an error where an action does not begin with the save that the one before it had left.
  void CheckChecksums(OperationLog& log) const;

 private:
  void appendToStorage(const TransactionPtr& transaction);

  ProtobufStorage<TransactionBatchList>& storage_;
  bool isStored_ = false;  // the stored list is up to date, so new actions can be appended
  std::shared_ptr<const IPatcher> patcher_;
};

}  // namespace game
