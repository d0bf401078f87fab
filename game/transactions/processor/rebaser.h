// Runs the pending actions again, on the server's save or on the last common one.
#pragma once

#include "game/transactions/processor/action_runner.h"
#include "game/transactions/processor/sync_results.h"
#include "game/transactions/processor/synced_state.h"
#include "game/transactions/processor/transaction_batcher.h"

namespace game {

class Rebaser {
 public:
  // `variantHash`, `label`: the current ones, with which the actions will be sent.
  Rebaser(PlayerSave& save, TransactionBatcher& batcher, SyncedState& synced, ActionRunner& runner,
          const std::string& variantHash, const base::OptText& label)
      : save_(save),
        blob_(save.Blob.Blob),
        batcher_(batcher),
        synced_(synced),
        runner_(runner),
        variantHash_(variantHash),
        label_(label) {}

  // Reads all that the pending actions and `others` need. The player can continue meanwhile.
  base::Task<> Prepare(Operation& operation, std::vector<TransactionPtr> others = {});
  enum class Refused : uint8_t { Keep, Drop };  // actions that can never succeed on the current save
  // Runs all pending actions on the current save. Call `Prepare` first; save the list afterwards.
  base::Task<RebaseResult> Run(OperationContext& operation, Refused refused);
  // Rebuilds the save from the last common one. False if that is impossible. `commonSave` gets the common save with the
  // actions that the server has accepted since, but without the pending ones.
  base::Task<bool> RunOnLastSynced(Operation& operation, std::string* commonSave = nullptr);

  base::HoldCounter Rerunning;  // held while the save is replaced and actions run again

 private:
  PlayerSave& save_;
  PlayerBlob& blob_;
  TransactionBatcher& batcher_;
  SyncedState& synced_;
  ActionRunner& runner_;
  const std::string& variantHash_;
  const base::OptText& label_;
};

}  // namespace game
