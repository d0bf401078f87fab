// Call it after changing a save by hand: the next action then starts from it.
//
//   save.Flags.Set("camera", 1);
//   kit::acceptSave(*city.root->TransactionProcessor);
#pragma once

#include "game/transactions/processor/client_transaction_processor.h"

namespace kit {

inline void acceptSave(game::ClientTransactionProcessor& processor) {
  try {
    processor.InitializeLastProcessedChecksum();
  } catch (const base::BadOperation&) {  // it refuses what no action has done, but takes it over
  }
}

}  // namespace kit
