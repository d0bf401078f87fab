/*
 * Writes several files so that they change together, with a seal that records the checksum and
 * length of each. StageAndCommitGroup first stages all content, then writes the seal, and only
 * then commits, which moves temporary files into place. The seal is the turning point: before it
 * the old state counts, after it the new one. Reading checks each file against the seal, and a
 * group whose files could not be read refuses to write.
 */
#include "game/transactions/saving/backing_store.h"

#include "base/io/files.h"
#include "game/transactions/saving/flushed_copy.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {
template <class... A>
void logLine(OperationLog* log, std::string_view format, A... args) {
  if (log) log->AppendLineFormat(sdk::LogLevel::Info, format, std::move(args)...);
}
}  // namespace

std::optional<std::string> BackingStoreFile::Read(const std::optional<SaveSeal>& seal) const {
  std::optional<std::string> bytes = ReadIfThere(*files_, Path);
  if (!seal) return bytes;
  const std::string name(base::fileName(Path));
  if (!seal->Fits(name, bytes))
    throw base::BadFormat(Path + (bytes ? " is damaged, or belongs to another save." : " is missing."));
  // Appended bytes may have reached the file without a new seal; the cut drops what lies beyond
  // the sealed length.
  return seal->CutToValidLength(name, std::move(bytes));
}

void BackingStoreFile::Stage(Snapshot& snapshot, OperationLog* log) {
  if (!snapshot.IsDirty) return;
  // Content that only grew is added in place. With 100 bytes written and 130 in memory, the last
  // 30 go to offset 100, and the old seal does not count them yet.
  if (snapshot.WrittenBytes > 0) {
    // If this fails, the next save writes the whole file.
    const size_t before = std::exchange(snapshot.WrittenBytes, 0);
    if (!files_->Write(Path, std::string_view(*snapshot.Bytes).substr(before), before))
      throw base::Error("Data verification failed.");
    snapshot.WrittenBytes = before;
    logLine(log, "{0}: Added {1} bytes.", Path, snapshot.Bytes->size() - before);
    isStaged_ = true;
    return;
  }
  try {
    if (snapshot.Bytes) {
      if (!files_->Write(TempPath, *snapshot.Bytes)) throw base::Error("Data verification failed.");
      logLine(log, "{0}: Staged {1} bytes.", TempPath, snapshot.Bytes->size());
    } else {
      // Null content means that the file is to be deleted. Nothing is staged for it, and Commit
      // removes the real file.
      files_->Remove(TempPath);
      logLine(log, "{0}: Staged null.", TempPath);
    }
  } catch (...) {
    files_->Remove(TempPath);
    throw;
  }
  isStaged_ = true;
}

void BackingStoreFile::Commit(Snapshot& snapshot, OperationLog* log) {
  if (!isStaged_) return;
  if (snapshot.WrittenBytes > 0) {
    // Already written in place.
  } else if (snapshot.Bytes) {
    files_->Rename(TempPath, Path);
    logLine(log, "Rename Staged: {0} to {1}", TempPath, Path);
  } else {
    files_->Remove(Path);
  }
  // Reached only if the move succeeded; after an exception the snapshot stays dirty and staged.
  snapshot.IsDirty = false;
  // Lets the next Stage append. Null or empty content gives 0, which leads to a whole file through
  // TempPath.
  snapshot.WrittenBytes = snapshot.Bytes ? snapshot.Bytes->size() : 0;
  isStaged_ = false;
}

void BackingStoreFile::DeleteStagedData(OperationLog* log) {
  isStaged_ = false;
  if (!files_->Exists(TempPath)) return;
  files_->Remove(TempPath);
  logLine(log, "Delete Staged: {0}", TempPath);
}

void Storage::Open(const std::optional<SaveSeal>& seal) {
  readError_ = nullptr;
  try {
    if (file_) snapshot_ = {file_->Read(seal)};
    checksumProgress_ = {};
  } catch (...) {
    // Kept so that read() throws it again, and a file that failed to load is not taken for an
    // empty one.
    readError_ = std::current_exception();
    throw;
  }
}

std::string Storage::Checksum() const {
  if (!snapshot_.Bytes) return SaveSeal::ChecksumOf(std::nullopt);
  // Adds only what is new: after 100 bytes, content of 130 costs 30. The bytes already counted
  // must not have changed since.
  checksumProgress_.sum.add(std::string_view(*snapshot_.Bytes).substr(checksumProgress_.length));
  checksumProgress_.length = snapshot_.Bytes->size();
  return SaveSeal::ChecksumOf(checksumProgress_.sum);
}

const std::optional<std::string>& Storage::read() const {
  if (readError_) std::rethrow_exception(readError_);
  return snapshot_.Bytes;
}

void StageAndCommitGroup::AddValidBackingStores(std::initializer_list<Storage*> storages) {
  for (Storage* storage : storages) {
    if (storage) storages_.push_back(storage);
  }
}

bool StageAndCommitGroup::Open(std::shared_ptr<SaveFiles> files, std::string folder) {
  files_ = std::move(files);
  folder_ = std::move(folder);
  isRead_ = true;
  // One unreadable part does not keep the others from being read. Only an IoError clears isRead_,
  // which then blocks later writes over files that may be intact.
  const auto guarded = [this](const auto& read) {
    try {
      read();
    } catch (const base::Error& error) {
      sdk::Log<StageAndCommitGroup>::Error(error, "A part of the save cannot be read.");
      isRead_ = isRead_ && !dynamic_cast<const base::IoError*>(&error);
    }
  };
  std::optional<SaveSeal> seal;
  guarded([&] { seal = SaveSeal::Open(*files_, folder_); });
  for (Storage* child : storages_) guarded([&] { child->Open(seal); });
  // Without a usable seal the files were read unchecked, and a new seal is begun.
  seal_ = seal ? *seal : SaveSeal::New();
  Owner = seal_.Owner;
  return isRead_;
}

bool StageAndCommitGroup::IsDirty() const {
  return (files_ && Owner != seal_.Owner) || std::ranges::any_of(storages_, [](const Storage* child) {
           return child->File() && child->CurrentSnapshot().IsDirty;
         });
}

void StageAndCommitGroup::writeSeal() {
  // Works on a copy, so if writing fails, seal_ still describes the last seal that was written.
  SaveSeal next = seal_;
  ++next.Number;
  next.Owner = Owner;
  for (const Storage* child : storages_) {
    if (!child->File()) continue;
    const std::string name(base::fileName(child->File()->Path));
    const std::string* oldSum = seal_.Sums.find(name);
    const bool isStored = child->File()->Staged() || !child->CurrentSnapshot().IsDirty;
    // A file in the seal gets a new checksum if it was just staged; another joins the seal once its content is stored.
    if (oldSum ? !child->File()->Staged() : !child->CurrentSnapshot().Bytes || !isStored) continue;
    // The file is moved only after the seal is written, so it may still have its old content for a
    // while; the old checksum is kept for that case.
    if (oldSum) next.Before.set(name, *oldSum);
    next.Sums.set(name, child->Checksum());
    if (child->CurrentSnapshot().Bytes)
      next.Lengths.set(name, std::ssize(*child->CurrentSnapshot().Bytes));
    else
      next.Lengths.remove(name);
  }
  next.Write(*files_, folder_);
  seal_ = std::move(next);
}

void StageAndCommitGroup::SealOwner() {
  if (!files_ || Owner == seal_.Owner) return;
  if (!isRead_) throw base::IoError(base::IoKind::Other, "The files have not been read yet.");
  {
    // Held only while the seal is written, and released before OnSaved.
    const auto copyingPause = flushed_ ? flushed_->PauseCopying() : std::unique_lock<std::mutex>();
    writeSeal();
  }
  if (flushed_) flushed_->OnSaved();
}

void StageAndCommitGroup::StageAndCommit(OperationLog* log, bool isRoutine) {
  if (!IsDirty()) return;
  if (!isRead_) throw base::IoError(base::IoKind::Other, "The files have not been read yet.");
  // Declared outside the try block so that the pause lasts from the seal until all files are
  // committed.
  std::unique_lock<std::mutex> copyingPause;
  try {
    for (Storage* child : storages_) child->Stage(log);
    if (flushed_) copyingPause = flushed_->PauseCopying();
    if (files_) writeSeal();
  } catch (...) {
    // Saved first, because the cleanup can throw errors of its own. The content stays dirty, and
    // the next save tries again.
    const std::exception_ptr first = std::current_exception();
    for (Storage* child : storages_) {
      try {
        child->DeleteStagedData(log);
      } catch (const base::Error&) {
        // A leftover temporary file does no harm; report the first failure.
      }
    }
    std::rethrow_exception(first);
  }
  // From here on the new state counts. If a temporary file cannot be moved, the next start moves it, and its content
  // stays dirty.
  for (Storage* child : storages_) child->Commit(log);
  copyingPause = {};
  if (flushed_) flushed_->OnSaved(isRoutine);
}

}  // namespace game
