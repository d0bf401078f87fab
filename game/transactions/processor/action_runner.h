// Runs actions on the device's save. Each begins with the save that the one before it has left: after any other change,
// actions are refused until `AcceptSave`.
#pragma once

#include "game/data/save/blob_modification_logger.h"
#include "game/transactions/processor/operation_queue.h"
#include "game/transactions/processor/transaction.h"
#include "game/transactions/saving/object_storage.h"

namespace game {

class ActionRunner {
 public:
  // `logsSave`: whether the whole save is logged after each change. The waits of actions end with `owner`.
  ActionRunner(const TransactionContext& context, PlayerBlobStorage& stored, const bool& logsSave,
               OperationQueue& operations, const base::Life& owner)
      : context_(context),
        blobStorage_(stored),
        blob_(stored.Blob),
        logsSave_(logsSave),
        operations_(operations),
        ownerLife_(owner),
        changes_(stored.Blob) {}

  // Reads all that the actions need. Throws before any of them has changed something.
  base::Task<> Prepare(Operation& operation, std::vector<TransactionPtr> transactions);
  // Call `Prepare` first.
  base::Task<std::vector<TransactionResultPtr>> Run(OperationContext& operation,
                                                    std::vector<TransactionPtr> transactions);
  // Call after the save was loaded or replaced. Returns its checksum.
  int32_t AcceptSave();
  int32_t Checksum() const { return checksum_; }  // of the save that the last action has left

 private:
  base::Task<TransactionResultPtr> runAction(OperationContext& operation, TransactionPtr transaction,
                                             int32_t& checksum);
  bool undoChanges(int32_t checksum);

  const TransactionContext& context_;
  PlayerBlobStorage& blobStorage_;
  PlayerBlob& blob_;
  const bool& logsSave_;
  OperationQueue& operations_;
  const base::Life& ownerLife_;
  BlobModificationLogger changes_;
  int32_t checksum_ = 0;
};

}  // namespace game
