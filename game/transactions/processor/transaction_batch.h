// Actions that succeeded on the device and wait for the server, in the order in which they happened.
#pragma once

#include <memory>
#include <vector>

#include "base/data/guid.h"
#include "game/transactions/processor/transaction.h"

namespace game {

// Made under the same experiments and for the same server.
struct TransactionBatch {
  std::vector<TransactionPtr> Transactions;
  base::OptText VariantHash, ServerLabel;
  base::Guid Guid;        // lets the server recognise a batch sent again
  int32_t PushCount = 0;  // how often it was sent
  int32_t Kinds = 0;      // `KnownKinds` of the game that wrote it; 0 from older builds

  static inline int32_t KnownKinds = 0;  // above the number of every kind of action; set by `RegisterActions`
};
using TransactionBatchPtr = std::shared_ptr<TransactionBatch>;

struct TransactionBatchList {
  std::vector<TransactionBatchPtr> Batches;
  std::vector<uint8_t> Settled = {};  // only in `TakenBatches.bin`: as in `SaveGivenBack`
  void JoinPieces();
  // Removes actions of unknown kinds, which read as null. Throws NewerSave if a newer game knows them: they must wait
  // for it.
  void RemoveNulls();
};

}  // namespace game

CITY_FIELDS(TransactionBatch);
CITY_FIELDS(TransactionBatchList);
