// Saving in two steps. First every changed file is written whole to a temporary file beside it and read back. When all
// of them are there, the seal names them, and each is moved over its main file. A temporary file that no seal names is
// ignored. A file that only grows needs none: what is appended counts once the seal names the new length. README.md
// lists what holds under which failure.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "game/data/save/operation_log.h"
#include "game/transactions/saving/save_seal.h"

namespace game {

class FlushedCopy;

// The content that a file should have. No bytes: the file should not exist.
struct Snapshot {
  std::optional<std::string> Bytes;
  bool IsDirty = false;     // not written yet
  size_t WrittenBytes = 0;  // bytes that are in the file already; only the rest is appended
};

class BackingStoreFile {
 public:
  BackingStoreFile(std::shared_ptr<SaveFiles> files, std::string path)
      : Path(std::move(path)), TempPath(Path + ".temp"), files_(std::move(files)) {}

  const std::string Path, TempPath;

  // Null if there is no file. Throws if it cannot be read, or is not the one that the seal names.
  std::optional<std::string> Read(const std::optional<SaveSeal>& seal) const;

  void Stage(Snapshot& snapshot, OperationLog* log);
  bool Staged() const { return isStaged_; }
  void Commit(Snapshot& snapshot, OperationLog* log);
  void DeleteStagedData(OperationLog* log);

 private:
  std::shared_ptr<SaveFiles> files_;
  bool isStaged_ = false;
};

// A value with a file of its own. Without a file it is kept in memory only.
class Storage {
 public:
  explicit Storage(std::unique_ptr<BackingStoreFile> file) : file_(std::move(file)) {}
  virtual ~Storage() = default;
  Storage(const Storage&) = delete;

  const Snapshot& CurrentSnapshot() const { return snapshot_; }
  const BackingStoreFile* File() const { return file_.get(); }
  std::string Checksum() const;  // checksum of the held bytes; only hashes what was added since the last call
  // Reads the file. Throws if that fails; later reads then throw the same error.
  void Open(const std::optional<SaveSeal>& seal);
  void Stage(OperationLog* log) {
    if (file_) file_->Stage(snapshot_, log);
  }
  void Commit(OperationLog* log) {
    if (file_) file_->Commit(snapshot_, log);
  }
  void DeleteStagedData(OperationLog* log) {
    if (file_) file_->DeleteStagedData(log);
  }

 protected:
  // The last value taken, written or not; otherwise the file's content.
  const std::optional<std::string>& read() const;
  bool isThere() const { return readError_ || snapshot_.Bytes; }
  void take(std::optional<std::string> bytes) {
    snapshot_ = {std::move(bytes), true};
    checksumProgress_ = {};
    readError_ = nullptr;
  }
  void append(std::string_view bytes) {
    if (!snapshot_.Bytes) return take(std::string(bytes));
    *snapshot_.Bytes += bytes;
    snapshot_.IsDirty = true;
  }

 private:
  std::unique_ptr<BackingStoreFile> file_;
  Snapshot snapshot_;
  struct Summed {
    base::RunningHash sum{base::RunningHash::Kind::Sha256};
    size_t length = 0;
  };
  mutable Summed checksumProgress_;
  std::exception_ptr readError_;
};

// Files that are saved together.
class StageAndCommitGroup {
 public:
  explicit StageAndCommitGroup(std::shared_ptr<FlushedCopy> flushed = nullptr) : flushed_(std::move(flushed)) {}
  void AddValidBackingStores(std::initializer_list<Storage*> storages);
  // Call after all storages were added: completes an interrupted save, then reads the files. False if the device cannot
  // read one of them now, though it may be intact. Nothing is written until all of them were read.
  bool Open(std::shared_ptr<SaveFiles> files, std::string folder);
  // A failure while staging leaves every file as it was; after that, what could not be written stays dirty.
  // `isRoutine`: see `FlushedCopy::OnSaved`.
  void StageAndCommit(OperationLog* log, bool isRoutine = false);
  bool IsDirty() const;
  // The player whose city this is: see `SaveSeal`. Written with the next save, or at once by `SealOwner`, which needs
  // no space on the disk.
  int64_t Owner = 0;
  void SealOwner();
  const std::vector<Storage*>& Children() const { return storages_; }

 private:
  void writeSeal();

  std::vector<Storage*> storages_;
  std::shared_ptr<FlushedCopy> flushed_;
  std::shared_ptr<SaveFiles> files_;  // null: in memory only
  std::string folder_;
  SaveSeal seal_;
  bool isRead_ = true;
};

}  // namespace game
