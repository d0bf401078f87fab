#include "game/transactions/saving/backing_store.h"

#include "base/io/files.h"
#include "game/transactions/saving/flushed_copy.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {
template <class... A>
void note(OperationLog* log, std::string_view format, A... args) {
  if (log) log->AppendLineFormat(sdk::LogLevel::Info, format, std::move(args)...);
}
}  // namespace

std::optional<std::string> BackingStoreFile::Read(const std::optional<SaveSeal>& seal) const {
  std::optional<std::string> bytes = ReadIfThere(*files_, Path);
  if (seal && !seal->Fits(std::string(base::fileName(Path)), bytes))
    throw base::BadFormat(Path + (bytes ? " is damaged, or belongs to another save." : " is gone."));
  return bytes;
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

void Storage::Open(const std::optional<SaveSeal>& seal) {
  try {
    if (file_) snapshot_ = {file_->Read(seal)};
  } catch (...) {
    unreadable_ = std::current_exception();
    throw;
  }
}

const std::optional<std::string>& Storage::read() const {
  if (unreadable_) std::rethrow_exception(unreadable_);
  return snapshot_.Bytes;
}

void StageAndCommitGroup::AddValidBackingStores(std::initializer_list<Storage*> storages) {
  for (Storage* storage : storages) {
    if (storage) children_.push_back(storage);
  }
}

void StageAndCommitGroup::Open(std::shared_ptr<SaveFiles> files, std::string folder) {
  files_ = std::move(files), folder_ = std::move(folder);
  std::optional<SaveSeal> seal;
  try {
    seal = SaveSeal::Open(*files_, folder_);
  } catch (const base::Error& error) {
    sdk::Log<StageAndCommitGroup>::Error(error, "The seal of the save cannot be read.");
  }
  for (Storage* child : children_) {
    try {
      child->Open(seal);
    } catch (const base::Error& error) {
      sdk::Log<StageAndCommitGroup>::Error(error, "A part of the save cannot be read.");
    }
  }
  seal_ = seal ? *seal : SaveSeal::New();
}

bool StageAndCommitGroup::IsDirty() const {
  return std::ranges::any_of(children_, [](const Storage* child) { return child->File() && child->Held().IsDirty; });
}

void StageAndCommitGroup::writeSeal() {
  SaveSeal next = seal_;
  ++next.Number;
  for (const Storage* child : children_) {
    if (!child->File()) continue;
    const std::string name(base::fileName(child->File()->Path));
    const std::string* now = seal_.Sums.find(name);
    if (now ? !child->File()->Staged() : !child->Held().Bytes) continue;
    if (now) next.Before.set(name, *now);
    next.Sums.set(name, SaveSeal::SumOf(child->Held().Bytes));
  }
  next.Write(*files_, folder_);
  seal_ = std::move(next);
}

void StageAndCommitGroup::StageAndCommit(OperationLog* log) {
  if (!IsDirty()) return;
  std::unique_lock<std::mutex> whole;
  try {
    for (Storage* child : children_) child->Stage(log);
    if (flushed_) whole = flushed_->PauseCopying();
    if (files_) writeSeal();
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
  // The new state counts now. A twin that cannot be moved stays for the next start, and its content dirty.
  for (Storage* child : children_) child->Commit(log);
  whole = {};
  if (flushed_) flushed_->Saved();
}

}  // namespace game
