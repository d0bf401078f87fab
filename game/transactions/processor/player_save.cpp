/*
 * Ties the storages of one save to their files and opens them as one group. The public constructor
 * chooses a file, or null, for each storage; the private one builds the storages and registers
 * them with the group; then `Read` opens them. After a failure `Read` can be repeated, with
 * `MoveUnreadAside` before it if files stay unreadable.
 */
#include "game/transactions/processor/player_save.h"

#include "base/io/files.h"
#include "game/transactions/saving/flushed_copy.h"

namespace game {

// Indices in `FileNames`.
enum : size_t { kBlobFile, kBatchesFile, kVariantsFile, kChecksumFile, kCasFile, kSyncedBlobFile, kAcceptedFile };

const std::vector<std::string>& PlayerSave::FileNames() {
  // The order must match the enum: `kCasFile` is 4 and so gives "LastSyncedCas.bin". The seal
  // comes last, without an index, as no storage is made for it.
  static const std::vector<std::string> names = {
      "PlayerBlob.json",   "TransactionBatchList.bin", "Variants.bin",     "LastSyncedChecksum.bin",
      "LastSyncedCas.bin", "LastSyncedBlob.json",      "TakenBatches.bin", SaveSeal::kFileName};
  return names;
}

PlayerSave::PlayerSave(PlayerBlob& blob, const std::string& folder, std::shared_ptr<SaveFiles> files,
                       std::shared_ptr<FlushedCopy> flushed)
    : PlayerSave(
          blob,
          [&](size_t index) {
            // Uses the parameter, because `files_` and `folder_` are set only after the delegated
            // constructor has ended.
            return files ? std::make_unique<BackingStoreFile>(files, base::joinPath(folder, FileNames()[index]))
                         : nullptr;
          },
          flushed) {
  folder_ = folder;
  files_ = std::move(files);
  flushed_ = std::move(flushed);
  Read();
}

bool PlayerSave::Read() {
  // Without files there is nothing to read, so it succeeds at once. Otherwise the flushed copy is
  // restored before the group opens the files; if that fails, they stay unopened and the next call
  // starts over. After a success, further calls do nothing.
  if (!isRead_) isRead_ = !files_ || ((!flushed_ || flushed_->Restore()) && Group.Open(files_, folder_));
  return isRead_;
}

void PlayerSave::MoveUnreadAside() const {
  std::vector<std::string> names = FileNames();
  // Not in `FileNames`, but `Read` depends on it too.
  names.emplace_back(FlushedCopy::kFileName);
  // Keeps only the names whose reading throws an `IoError`; any other exception leaves before a
  // file is moved.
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
  // A save in memory has no folder and skips this. `game::` is needed because the method hides the
  // free function of the same name.
  if (!folder_.empty()) game::CopyAside(folder_, FileNames());
}

PlayerSave::PlayerSave(PlayerBlob& blob, const FileMaker& file, std::shared_ptr<FlushedCopy> flushed)
    : Blob(file(kBlobFile), blob),
      LastSyncedBlob(file(kSyncedBlobFile), blob),
      Batches(file(kBatchesFile)),
      Variants(file(kVariantsFile)),
      LastSyncedChecksum(file(kChecksumFile)),
      LastSyncedCas(file(kCasFile)),
      Accepted(file(kAcceptedFile)),
      Group(std::move(flushed)) {
  // The batches first: an action that is in the save but in no batch would never reach the server, and be lost later.
  Group.AddValidBackingStores(
      {&Batches, &Blob, &Variants, &LastSyncedChecksum, &LastSyncedCas, &LastSyncedBlob, &Accepted});
}

}  // namespace game
