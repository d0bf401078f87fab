#include "game/transactions/saving/backing_store.h"

#include "game/transactions/saving/flushed_copy.h"

namespace game {

namespace {
template <class... A>
void note(OperationLog* log, std::string_view format, A... args) {
  if (log) log->AppendLineFormat(sdk::LogLevel::Info, format, std::move(args)...);
}
}  // namespace

std::optional<std::string> BackingStoreFile::Read() const {
  if (!Exists()) return std::nullopt;
  return files_->Read(Path);
}

void BackingStoreFile::Stage(Snapshot& snapshot, OperationLog* log) {
  if (!snapshot.IsDirty) return;
  try {
    if (snapshot.Bytes) {
      files_->Write(TempPath, *snapshot.Bytes);
      if (files_->Read(TempPath) != *snapshot.Bytes) throw base::Error("Data verification failed.");
      note(log, "{0}: Staged {1} bytes.", TempPath, snapshot.Bytes->size());
    } else {
      files_->Remove(TempPath);
      note(log, "{0}: Staged null.", TempPath);
    }
  } catch (...) {
    files_->Remove(TempPath);
    throw;
  }
  staged_ = true;
}

void BackingStoreFile::Commit(Snapshot& snapshot, OperationLog* log) {
  if (!staged_) return;
  if (snapshot.Bytes) {
    files_->Rename(TempPath, Path);
    note(log, "Rename Staged: {0} to {1}", TempPath, Path);
  } else {
    files_->Remove(Path);
  }
  snapshot.IsDirty = false;
  staged_ = false;
}

void BackingStoreFile::DeleteStagedData(OperationLog* log) {
  staged_ = false;
  if (!files_->Exists(TempPath)) return;
  files_->Remove(TempPath);
  note(log, "Delete Staged: {0}", TempPath);
}

const std::optional<std::string>& Storage::read() {
  if (file_) snapshot_.Bytes = file_->Read();
  return snapshot_.Bytes;
}

void StageAndCommitGroup::AddValidBackingStores(std::initializer_list<Storage*> storages) {
  for (Storage* storage : storages) {
    if (storage) children_.push_back(storage);
  }
}

void StageAndCommitGroup::StageAndCommit(OperationLog* log) {
  try {
    for (Storage* child : children_) child->Stage(log);
    std::unique_lock<std::mutex> whole;
    if (flushed_) whole = flushed_->PauseCopying();
    for (Storage* child : children_) child->Commit(log);
  } catch (...) {
    const std::exception_ptr first = std::current_exception();
    for (Storage* child : children_) {
      try {
        child->DeleteStagedData(log);
      } catch (const base::Error&) {
        // A twin that cannot be removed harms nobody; the first failure is the one to tell.
      }
    }
    std::rethrow_exception(first);
  }
  if (flushed_) flushed_->Saved();
}

}  // namespace game
