// Saving in two steps. First every changed file is written whole to a twin beside it and read back; only when all twins
// stand, the seal names them, and each is moved over its main file. A twin that no seal names means nothing. A file
// that only grows needs no twin: what is written behind its end counts once the seal names the new length. What holds
// when something breaks stands in README.md.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "game/data/save/operation_log.h"
#include "game/transactions/saving/save_seal.h"

namespace game {

class FlushedCopy;

// What a file shall hold. No bytes: there shall be no file.
struct Snapshot {
  std::optional<std::string> Bytes;
  bool IsDirty = false;  // not written yet
  size_t Written = 0;    // the file begins with so many of the bytes; the rest comes behind them
};

class BackingStoreFile {
 public:
  BackingStoreFile(std::shared_ptr<SaveFiles> files, std::string path)
      : Path(std::move(path)), TempPath(Path + ".temp"), files_(std::move(files)) {}

  const std::string Path, TempPath;

  // None without a file. Throws when there is one that cannot be read, or not the one that the seal names.
  std::optional<std::string> Read(const std::optional<SaveSeal>& seal) const;

  void Stage(Snapshot& snapshot, OperationLog* log);
  bool Staged() const { return staged_; }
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
  std::string Sum() const;  // of what is held; costs what came since it was asked for last
  // What is in the file now, before anybody asks for it. Throws as reading does; whoever asks then hears of it too.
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
  // What was taken last, written or not; else what the file held.
  const std::optional<std::string>& read() const;
  bool isThere() const { return unreadable_ || snapshot_.Bytes; }
  void take(std::optional<std::string> bytes) {
    snapshot_ = {std::move(bytes), true};
    summed_ = {};
    unreadable_ = nullptr;
  }
  void extend(std::string_view end) {
    if (!snapshot_.Bytes) return take(std::string(end));
    *snapshot_.Bytes += end;
    snapshot_.IsDirty = true;
  }

 private:
  std::unique_ptr<BackingStoreFile> file_;
  Snapshot snapshot_;
  struct Summed {
    base::RunningSha256 sum;
    size_t length = 0;
  };
  mutable Summed summed_;
  std::exception_ptr unreadable_;
};

// Files that are saved together.
class StageAndCommitGroup {
 public:
  explicit StageAndCommitGroup(std::shared_ptr<FlushedCopy> flushed = nullptr) : flushed_(std::move(flushed)) {}
  void AddValidBackingStores(std::initializer_list<Storage*> storages);
  // Once all are there: ends an interrupted save, then reads the files. False: the device cannot read one of them now,
  // and it may be whole. Until all were read, nothing is written.
  bool Open(std::shared_ptr<SaveFiles> files, std::string folder);
  // A failure while staging leaves every file as it was; afterwards what could not be written stays dirty.
  void StageAndCommit(OperationLog* log);
  bool IsDirty() const;
  const std::vector<Storage*>& Children() const { return children_; }

 private:
  void writeSeal();

  std::vector<Storage*> children_;
  std::shared_ptr<FlushedCopy> flushed_;
  std::shared_ptr<SaveFiles> files_;  // none: in memory only
  std::string folder_;
  SaveSeal seal_;
  bool isRead_ = true;
};

}  // namespace game
