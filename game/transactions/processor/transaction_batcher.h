#pragma once

#include "game/transactions/processor/transaction_batch.h"
#include "game/transactions/saving/object_storage.h"

namespace game {

// Keeps the pending batches and decides when a new one begins.
class TransactionBatcher {
 public:
  TransactionBatcher(ProtobufStorage<TransactionBatchList>& storage, std::shared_ptr<const IPatcher> patcher)
      : storage_(storage), patcher_(std::move(patcher)) {}

  TransactionBatchList BatchList;
  TransactionBatchPtr CurrentBatch;     // which new actions join; may be none
  int32_t MaxTransactionsPerBatch = 0;  // 0: any number

  // What was stored last. Throws when that cannot be read; the list is empty then.
  void Load();
  void Save();

  bool WouldStartNewBatch(const base::OptText& variantHash, const base::OptText& serverLabel) const;
  void AddTransaction(TransactionPtr transaction, const base::OptText& variantHash, const base::OptText& serverLabel,
                      bool saveToStorage);
  // The server may have the current batch already: nothing may join it from now on.
  void EndCurrentBatch() { CurrentBatch = nullptr; }
  bool RemoveBatch(const TransactionBatchPtr& batch, bool saveToStorage);
  void Clear();

  std::vector<TransactionPtr> AllTransactions() const;
  TransactionPtr GetFirstTransaction() const;
  TransactionPtr GetLastTransaction() const;

 private:
  void add(const TransactionPtr& transaction);

  ProtobufStorage<TransactionBatchList>& storage_;
  bool isStored_ = false;  // but for what comes next, the storage has this very list
  std::shared_ptr<const IPatcher> patcher_;
};

}  // namespace game
