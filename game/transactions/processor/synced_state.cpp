/*
 * Changes the last agreed state in memory and passes it to the save's stored items. AddAccepted
 * and RememberSettled touch memory only, so SaveAccepted must follow before their changes are
 * stored. SetSynced begins a new agreed state, and Forget drops it together with the accepted
 * work.
 */
#include "game/transactions/processor/synced_state.h"

#include "game/data/save/player_blob.h"
#include "game/transactions/processor/endpoints.h"

namespace game {

void SyncedState::SetSynced(int32_t checksum, std::optional<sdk::Cas> cas, std::string blob) {
  Checksum = checksum;
  Cas = cas;
  save_.LastSyncedChecksum.TakeSnapshot(Checksum);
  save_.LastSyncedCas.TakeSnapshot(Cas);
  save_.LastSyncedBlob.TakeText(std::move(blob));
  // The new blob already contains these actions; replayed on it, they would count twice. The
  // settled ids stay.
  Accepted.Batches.clear();
  save_.Accepted.TakeSnapshot(Accepted);
}

void SyncedState::AddAccepted(const TransactionBatch& batch, std::vector<TransactionPtr> transactions) {
  if (transactions.empty()) return;
  Accepted.Batches.push_back(std::make_shared<TransactionBatch>(
      TransactionBatch{std::move(transactions), batch.VariantHash, batch.ServerLabel, batch.Guid, 0, batch.Kinds}));
}

void SyncedState::RememberSettled(const TransactionBatch& batch) {
  std::vector<uint8_t>& ids = Accepted.Settled;
  ids.insert(ids.end(), batch.Guid.bytes.begin(), batch.Guid.bytes.end());
  // One erase is enough, as each call adds just one id; the oldest stands in front.
  if (ids.size() > SaveGivenBack::kMaxSettledBytes) ids.erase(ids.begin(), ids.begin() + batch.Guid.bytes.size());
}

void SyncedState::SaveAccepted() {
  // The list holds shared pointers, so this clears the logs in the accepted batches themselves.
  for (const TransactionPtr& transaction : AcceptedTransactions()) transaction->ClientProcessLog = {};
  save_.Accepted.TakeSnapshot(Accepted);
}

std::vector<TransactionPtr> SyncedState::AcceptedTransactions() const {
  std::vector<TransactionPtr> transactions;
  for (const auto& batch : Accepted.Batches) std::ranges::copy(batch->Transactions, std::back_inserter(transactions));
  return transactions;
}

void SyncedState::ForgetChecksum() {
  Checksum.reset();
  save_.LastSyncedChecksum.TakeSnapshot(Checksum);
}

void SyncedState::Forget() {
  ServerIsBehind = false;
  if (Cas) save_.LastSyncedCas.TakeSnapshot(Cas = std::nullopt);
  if (Checksum) ForgetChecksum();
  if (save_.LastSyncedBlob.Exists()) save_.LastSyncedBlob.TakeText(std::nullopt);
  if (!Accepted.Batches.empty() || !Accepted.Settled.empty()) save_.Accepted.TakeSnapshot(Accepted = {});
}

}  // namespace game
