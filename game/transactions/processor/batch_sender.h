// Sends pending batches to the server during one push, and applies its answers: actions that the server has accepted or
// will never accept leave their batch.
#pragma once

#include "game/transactions/processor/operation_queue.h"
#include "game/transactions/processor/sync_results.h"
#include "game/transactions/processor/synced_state.h"
#include "game/transactions/processor/transaction_batcher.h"

namespace game {

class BatchSender {
 public:
  struct Needs {
    IEndpointCaller& endpoints;
    OperationQueue& operations;
    TransactionBatcher& batcher;
    SyncedState& synced;
    const SaveOwner& owner;
    const base::Life& life;  // ends the waits of actions
    bool logsSave, logsFailedResponses;
  };
  BatchSender(const Needs& needs, base::OrderedSet<std::string> activeVariantHashes)
      : needs_(needs), activeVariantHashes_(std::move(activeVariantHashes)) {}

  // Returns whether the next batch may follow.
  base::Task<bool> Send(Operation& operation, TransactionBatchPtr batch);

  PushResult Result{PushResultType::PushedAllChanges};
  bool WasSplit = false;  // the batch was too large, and must be sent again in two; the caller resets it

 private:
  base::Task<BatchEndpointResponse> callServer(Operation& operation, TransactionBatchPtr batch);
  base::Task<> handleActionResults(OperationContext& operation, TransactionBatch& batch, BatchResult& answer);
  // These two return whether the next batch may follow.
  bool applyResult(OperationContext& operation, const BatchResult& answer);
  bool end(PushResultType type, base::OptText message);

  const Needs needs_;
  const base::OrderedSet<std::string> activeVariantHashes_;
  TransactionPtr lastSuccessful_;  // in the current batch
};

}  // namespace game
