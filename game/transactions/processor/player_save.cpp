#include "game/transactions/processor/player_save.h"

#include "base/io/files.h"

namespace game {

const std::vector<std::string>& PlayerSave::FileNames() {
  static const std::vector<std::string> names = {"PlayerBlob.json",   "TransactionBatchList.bin",
                                                 "Variants.bin",      "LastSyncedChecksum.bin",
                                                 "LastSyncedCas.bin", "LastSyncedBlob.json"};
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
          std::move(flushed)) {}

PlayerSave::PlayerSave(PlayerBlob& blob, const FileMaker& file, std::shared_ptr<FlushedCopy> flushed)
    : Blob(file(0), blob),
      LastSyncedBlob(file(5), blob),
      Batches(file(1)),
      Variants(file(2)),
      LastSyncedChecksum(file(3)),
      LastSyncedCas(file(4)),
      Group(std::move(flushed)) {
  // The batches first: an action that the save shows but no batch holds would never reach the server, and vanish later.
  Group.AddValidBackingStores({&Batches, &Blob, &Variants, &LastSyncedChecksum, &LastSyncedCas, &LastSyncedBlob});
}

}  // namespace game
