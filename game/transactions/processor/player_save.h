// All that the device keeps of the player between two starts of the game, saved together.
#pragma once

#include "game/transactions/processor/transaction_batch.h"
#include "game/transactions/saving/object_storage.h"

namespace game {

class PlayerSave {
 public:
  // In memory only, for tests and short-lived sessions.
  explicit PlayerSave(PlayerBlob& blob) : PlayerSave(blob, "", nullptr, nullptr) {}
  // In files of the folder. `flushed` follows behind them.
  PlayerSave(PlayerBlob& blob, const std::string& folder,
             std::shared_ptr<SaveFiles> files = std::make_shared<SaveFiles>(),
             std::shared_ptr<FlushedCopy> flushed = nullptr);

  // Reads the files anew when that has failed before. False: the device cannot read them now, as when it is out of file
  // handles. They may be whole, so nothing is written to them.
  bool Read();
  bool IsRead() const { return isRead_; }
  // What cannot be read goes to the folder for replaced saves, and counts as gone.
  void GiveUpUnread() const;

  static const std::vector<std::string>& FileNames();
  // Before another save takes the place of this one.
  void SetAside() const;

  PlayerBlobStorage Blob;
  // The same object as it was when both sides last agreed: a snapshot writes it, loading puts it back.
  PlayerBlobStorage LastSyncedBlob;
  ProtobufStorage<TransactionBatchList> Batches;
  StringStorage Variants;
  BinaryStorage<int32_t> LastSyncedChecksum;
  ProtobufStorage<std::optional<sdk::Cas>> LastSyncedCas;
  ProtobufStorage<TransactionBatchList> Taken;  // by the server, since both sides last agreed
  StageAndCommitGroup Group;

 private:
  using FileMaker = std::function<std::unique_ptr<BackingStoreFile>(size_t name)>;
  PlayerSave(PlayerBlob& blob, const FileMaker& file, std::shared_ptr<FlushedCopy> flushed);
  std::string folder_;
  std::shared_ptr<SaveFiles> files_;
  std::shared_ptr<FlushedCopy> flushed_;
  bool isRead_ = false;
};

}  // namespace game
