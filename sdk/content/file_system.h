// A common interface for all places that contain content files: a folder, the files shipped with the game, the content
// host, an archive, memory. Paths are relative to the place. Unsupported calls throw BadOperation.
//
//   const auto cache = std::make_shared<StandardFileSystem>(folder, true);
//   FileRef(host, "data/game.protodb").CopyTo(FileRef(cache, "data/game.protodb"));
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "base/io/files.h"
#include "base/io/stream.h"
#include "sdk/content/async_control.h"

namespace sdk {
enum class FileMode { CreateNew = 1, Create, Open, OpenOrCreate, Truncate, Append };
}

namespace sdk::content {

using base::FileAccess;
enum class FileShare { None = 0, Read = 1, Write = 2, ReadWrite = 3, Delete = 4, Inheritable = 16 };
using StreamPtr = std::shared_ptr<base::Stream>;

class FileRef;

class FileSystem : public std::enable_shared_from_this<FileSystem> {
 public:
  virtual ~FileSystem() = default;
  virtual bool CanCreateFiles() const { return false; }
  virtual bool CanDeleteFiles() const { return false; }
  virtual bool CanListAllFiles() const { return false; }
  virtual bool CanGetFreeDiskSpace() const { return false; }
  virtual bool CanSeek() const { return false; }  // whether streams from `Open` can seek

  virtual std::string GetFullPath(const std::string& path) const = 0;  // unique among all places
  virtual bool FileExists(const std::string& path) = 0;
  virtual int64_t GetFileLength(const std::string& path) = 0;
  virtual StreamPtr Open(const std::string& path, FileMode mode, FileAccess access, FileShare share) = 0;
  virtual void DeleteFile(const std::string& path);
  virtual std::vector<FileRef> ListAllFiles();
  virtual int64_t GetFreeDiskSpace();
  // The file holds all of the old or all of the new bytes, whatever happens meanwhile.
  virtual void ReplaceFile(const std::string& path, std::string_view bytes, base::Flush flush = base::Flush::Now);
};
using FileSystemPtr = std::shared_ptr<FileSystem>;

struct StreamCopyArgs {
  std::span<char> Buffer = {};                         // if empty, a copy uses its own buffer of 1024 bytes
  const AsyncControlHandle* Control = nullptr;         // may stop it between two pieces
  const std::function<void()>* PieceCopied = nullptr;  // called after each piece
};

class FileRef {
 public:
  FileRef(FileSystemPtr fileSystem, std::string path);
  const FileSystemPtr& FileSystem() const { return fileSystem_; }
  const std::string& Path() const { return path_; }
  const std::string& FullPath() const { return fullPath_; }

  bool Exists() const { return fileSystem_->FileExists(path_); }
  int64_t Length() const { return fileSystem_->GetFileLength(path_); }
  void Delete() const { fileSystem_->DeleteFile(path_); }
  StreamPtr Open(FileMode mode, FileAccess access, FileShare share) const {
    return fileSystem_->Open(path_, mode, access, share);
  }
  std::string ReadAll(size_t limit = 256u << 20) const;
  void CopyTo(const FileRef& destination, const StreamCopyArgs& args = {}) const;
  void CopyTo(base::Stream& destination, const StreamCopyArgs& args = {}) const;

  friend bool operator==(const FileRef& a, const FileRef& b) { return a.fullPath_ == b.fullPath_; }
  friend std::string toText(const FileRef& file) { return file.fullPath_; }

 private:
  FileSystemPtr fileSystem_;
  std::string path_, fullPath_;
};

struct StreamUtil {
  // Copies everything from the source's current position.
  static void Copy(base::Stream& source, base::Stream& destination, const StreamCopyArgs& args = {});
  // Cuts the stream down to these bytes.
  static void ShiftAndTruncate(base::Stream& stream, int64_t offset, int64_t count, std::span<char> buffer = {});
};

struct PathUtil {
  static std::string Combine(std::span<const std::string> paths);  // as this system joins them; empty ones don't count
  static std::string CombineWithExplicitSeparator(char separator, std::span<const std::string> paths);
  // Whether a path is relative and does not leave its folder: names in a manifest come from outside.
  static bool StaysInside(std::string_view path);
};

// A folder of this device. Paths that lead out of it are refused. If it may create folders, it owns this one: whatever
// is in the way of a new file in it is deleted.
class StandardFileSystem final : public FileSystem {
 public:
  explicit StandardFileSystem(std::string rootPath, bool allowCreatingFolders = false);
  bool CanCreateFiles() const override { return true; }
  bool CanDeleteFiles() const override { return true; }
  bool CanListAllFiles() const override { return true; }
  bool CanGetFreeDiskSpace() const override { return true; }
  bool CanSeek() const override { return true; }

  std::string GetFullPath(const std::string& path) const override;
  bool FileExists(const std::string& path) override;
  int64_t GetFileLength(const std::string& path) override;
  StreamPtr Open(const std::string& path, FileMode mode, FileAccess access, FileShare share) override;
  void DeleteFile(const std::string& path) override;
  std::vector<FileRef> ListAllFiles() override;
  int64_t GetFreeDiskSpace() override;
  void ReplaceFile(const std::string& path, std::string_view bytes, base::Flush flush = base::Flush::Now) override;

 private:
  void makeWayFor(const std::string& fullPath) const;
  const std::string root_;
  const bool makesFolders_;
};

// What came with the game, to be read in place: a folder, or the archive that the game was installed from
// ("jar:file:///data/app/city/base.apk!/assets").
class StreamingAssetsFileSystem final : public FileSystem {
 public:
  explicit StreamingAssetsFileSystem(std::string rootPath);
  bool CanSeek() const override { return inner_->CanSeek(); }
  std::string GetFullPath(const std::string& path) const override;
  bool FileExists(const std::string& path) override { return inner_->FileExists(prefix_ + path); }
  int64_t GetFileLength(const std::string& path) override { return inner_->GetFileLength(prefix_ + path); }
  StreamPtr Open(const std::string& path, FileMode mode, FileAccess access, FileShare share) override;
  void DeleteFile(const std::string&) override {
    throw base::BadOperation("Deleting files from StreamingAssets is not supported.");
  }

 private:
  const std::string root_;
  std::string prefix_;  // the folder inside the archive
  FileSystemPtr inner_;
};

// Used when no place was configured.
class NonFunctionalFileSystem final : public FileSystem {
 public:
  explicit NonFunctionalFileSystem(std::string rootPath) : root_(std::move(rootPath)) {}
  std::string GetFullPath(const std::string& path) const override;
  bool FileExists(const std::string&) override { return true; }
  int64_t GetFileLength(const std::string& path) override;
  StreamPtr Open(const std::string& path, FileMode mode, FileAccess access, FileShare share) override;

 private:
  const std::string root_;
};

}  // namespace sdk::content

template <>
struct base::Names<sdk::content::FileAccess> {
  static constexpr EnumName list[] = {{"Read", sdk::content::FileAccess::Read},
                                      {"Write", sdk::content::FileAccess::Write},
                                      {"ReadWrite", sdk::content::FileAccess::ReadWrite}};
};
template <>
struct base::Names<sdk::content::FileShare> {
  static constexpr EnumName list[] = {
      {"None", sdk::content::FileShare::None},     {"Read", sdk::content::FileShare::Read},
      {"Write", sdk::content::FileShare::Write},   {"ReadWrite", sdk::content::FileShare::ReadWrite},
      {"Delete", sdk::content::FileShare::Delete}, {"Inheritable", sdk::content::FileShare::Inheritable}};
};
