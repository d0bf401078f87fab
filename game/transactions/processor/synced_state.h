// What the device knows of the server's copy of the save: the state on which both last agreed, and what the server has
// accepted since. Until they agree again, the save can only be rebuilt from these two.
#pragma once

#include "game/transactions/processor/player_save.h"

namespace game {

class SyncedState {
 public:
  explicit SyncedState(PlayerSave& save) : save_(save) {}

  void SetSynced(int32_t checksum, std::optional<sdk::Cas> cas, std::string blob);
  void AddAccepted(const TransactionBatch& batch, std::vector<TransactionPtr> transactions);
  void RememberSettled(const TransactionBatch& batch);  // call when nothing of it is left to send
  void SaveAccepted();
  std::vector<TransactionPtr> AcceptedTransactions() const;
  // The city differs from the server's: it still contains what the server refused, or lacks another device's changes.
  // The next pull must take the server's save even if its checksum is unchanged.
  void ForgetChecksum();
  void Forget();  // for a save that has nothing in common with the server's

  std::optional<int32_t> Checksum;
  std::optional<sdk::Cas> Cas;
  TransactionBatchList Accepted;
  bool ServerIsBehind = false;                // it lacks something it once had, so this device has the best copy
  std::optional<sdk::Pid> PlayerWithoutSave;  // the server has just said so; valid for the next push

 private:
  PlayerSave& save_;
};

}  // namespace game
