// All that the device keeps of the player between two starts of the game, saved together.
#pragma once

#include "game/transactions/processor/transaction_batch.h"
#include "game/transactions/saving/object_storage.h"
#include "sdk/services/storage/storage_service.h"

namespace game {

class PlayerSave {
 public:
  // In memory only, for tests and short-lived sessions.
  explicit PlayerSave(PlayerBlob& blob) : PlayerSave(blob, "", nullptr, nullptr) {}
  // In files in `folder`. `flushed` is updated after them.
  PlayerSave(PlayerBlob& blob, const std::string& folder,
             std::shared_ptr<SaveFiles> files = std::make_shared<SaveFiles>(),
             std::shared_ptr<FlushedCopy> flushed = nullptr);

  // Reads the files again after a failure. False if the device cannot read them at the moment, for example without free
  // file handles. They may be intact, so nothing is written to them.
  bool Read();
  bool IsRead() const { return isRead_; }
  // Moves unreadable files to the folder for replaced saves and treats them as missing.
  void MoveUnreadAside() const;

  static const std::vector<std::string>& FileNames();
  // Call before another save replaces this one.
  void CopyAside() const;

  PlayerBlobStorage Blob;
  // The save as it was when both sides last agreed. Both storages share one `PlayerBlob`: loading this one replaces the
  // player's current state with the old one. To only look at the old state, use `Text`.
  PlayerBlobStorage LastSyncedBlob;
  ProtobufStorage<TransactionBatchList> Batches;
  StringStorage Variants;
  BinaryStorage<int32_t> LastSyncedChecksum;
  ProtobufStorage<std::optional<sdk::Cas>> LastSyncedCas;
  ProtobufStorage<TransactionBatchList> Accepted;  // accepted by the server since both sides last agreed
  StageAndCommitGroup Group;

 private:
  using FileMaker = std::function<std::unique_ptr<BackingStoreFile>(size_t index)>;  // index in `FileNames`
  PlayerSave(PlayerBlob& blob, const FileMaker& file, std::shared_ptr<FlushedCopy> flushed);
  std::string folder_;
  std::shared_ptr<SaveFiles> files_;
  std::shared_ptr<FlushedCopy> flushed_;
  bool isRead_ = false;
};

}  // namespace game
