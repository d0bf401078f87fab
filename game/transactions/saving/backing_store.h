// Saving in two steps. First every changed file is written whole to a twin beside it and read back; only when all twins
// stand, each is moved over its main file. Only main files are ever read, so a twin that an interrupted save has left
// behind means nothing.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "game/data/save/operation_log.h"
#include "game/transactions/saving/save_files.h"

namespace game {

class FlushedCopy;

// What a file shall hold. No bytes: there shall be no file.
struct Snapshot {
  std::optional<std::string> Bytes;
  bool IsDirty = false;  // not written yet
};

class BackingStoreFile {
 public:
  BackingStoreFile(std::shared_ptr<SaveFiles> files, std::string path)
      : Path(std::move(path)), TempPath(Path + ".temp"), files_(std::move(files)) {}

  const std::string Path, TempPath;

  bool Exists() const { return files_->Exists(Path); }
  std::optional<std::string> Read() const;  // none without a file; throws when there is one that cannot be read

  void Stage(Snapshot& snapshot, OperationLog* log);
  void Commit(Snapshot& snapshot, OperationLog* log);
  void DeleteStagedData(OperationLog* log);

 private:
  std::shared_ptr<SaveFiles> files_;
  bool staged_ = false;
};

// Anything that is kept in a file of its own. Without a file it lives in memory only.
class Storage {
 public:
  explicit Storage(std::unique_ptr<BackingStoreFile> file) : file_(std::move(file)) {}
  virtual ~Storage() = default;
  Storage(const Storage&) = delete;

  const Snapshot& Held() const { return snapshot_; }
  const BackingStoreFile* File() const { return file_.get(); }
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
  const std::optional<std::string>& read();
  void take(std::optional<std::string> bytes) { snapshot_ = {std::move(bytes), true}; }

 private:
  std::unique_ptr<BackingStoreFile> file_;
  Snapshot snapshot_;
};

// Files that are saved together.
class StageAndCommitGroup {
 public:
  explicit StageAndCommitGroup(std::shared_ptr<FlushedCopy> flushed = nullptr) : flushed_(std::move(flushed)) {}
  void AddValidBackingStores(std::initializer_list<Storage*> storages);
  // A failure while staging leaves every file as it was; afterwards what could not be written stays dirty.
  void StageAndCommit(OperationLog* log);
  const std::vector<Storage*>& Children() const { return children_; }

 private:
  std::vector<Storage*> children_;
  std::shared_ptr<FlushedCopy> flushed_;
};

}  // namespace game
