#include "game/transactions/processor/player_save.h"

#include "base/io/files.h"
#include "game/transactions/saving/flushed_copy.h"

namespace game {

const std::vector<std::string>& PlayerSave::FileNames() {
  static const std::vector<std::string> names = {
      "PlayerBlob.json",   "TransactionBatchList.bin", "Variants.bin",     "LastSyncedChecksum.bin",
      "LastSyncedCas.bin", "LastSyncedBlob.json",      "TakenBatches.bin", SaveSeal::kFileName};
  return names;
}

PlayerSave::PlayerSave(PlayerBlob& blob, const std::string& folder, std::shared_ptr<SaveFiles> files,
                       std::shared_ptr<FlushedCopy> flushed)
    : PlayerSave(
          blob,
          [&](size_t name) {
            return files ? std::make_unique<BackingStoreFile>(files, base::joinPath(folder, FileNames()[name]))
                         : nullptr;
          },
          flushed) {
  folder_ = folder, files_ = std::move(files), flushed_ = std::move(flushed);
  Read();
}

bool PlayerSave::Read() {
  if (!isRead_) isRead_ = !files_ || ((!flushed_ || flushed_->Restore()) && Group.Open(files_, folder_));
  return isRead_;
}

void PlayerSave::MoveUnreadAside() const {
  std::vector<std::string> names = FileNames();
  names.emplace_back(FlushedCopy::kFileName);
  std::erase_if(names, [this](const std::string& name) {
    try {
      ReadIfThere(*files_, base::joinPath(folder_, name));
      return true;
    } catch (const base::IoError&) {
      return false;
    }
  });
  MoveAside(folder_, names);
}

void PlayerSave::CopyAside() const {
  if (!folder_.empty()) game::CopyAside(folder_, FileNames());
}

PlayerSave::PlayerSave(PlayerBlob& blob, const FileMaker& file, std::shared_ptr<FlushedCopy> flushed)
    : Blob(file(0), blob),
      LastSyncedBlob(file(5), blob),
      Batches(file(1)),
      Variants(file(2)),
      LastSyncedChecksum(file(3)),
      LastSyncedCas(file(4)),
      Accepted(file(6)),
      Group(std::move(flushed)) {
  // The batches first: an action that is in the save but in no batch would never reach the server, and be lost later.
  Group.AddValidBackingStores(
      {&Batches, &Blob, &Variants, &LastSyncedChecksum, &LastSyncedCas, &LastSyncedBlob, &Accepted});
}

}  // namespace game
