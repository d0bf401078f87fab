// The entries of a zip archive as readable files. Names are case-sensitive; the list of entries is read once.
#pragma once

#include <mutex>
#include <semaphore>
#include <unordered_map>

#include "sdk/content/file_system.h"

namespace sdk::content {

class ZipFileSystem : public FileSystem {
 public:
  std::string GetFullPath(const std::string& path) const override { return "zip://" + path; }
  bool FileExists(const std::string& path) override;
  int64_t GetFileLength(const std::string& path) override;
  StreamPtr Open(const std::string& path, FileMode mode, FileAccess access, FileShare share) override;

 protected:
  // The whole archive; released with the last reference to it.
  virtual StreamPtr AcquireZipStream() = 0;

 private:
  const std::unordered_map<std::string, int64_t>& sizes();
  std::mutex lock_;
  std::optional<std::unordered_map<std::string, int64_t>> sizes_;
};

class ZipFileSystem_Path final : public ZipFileSystem {
 public:
  explicit ZipFileSystem_Path(std::string path) : path_(std::move(path)) {}

 private:
  StreamPtr AcquireZipStream() override { return std::make_shared<base::FileStream>(path_, base::FileOpen::Read); }
  const std::string path_;
};

class ZipFileSystem_FileRef final : public ZipFileSystem {
 public:
  explicit ZipFileSystem_FileRef(FileRef file) : file_(std::move(file)) {}

 private:
  StreamPtr AcquireZipStream() override { return file_.Open(FileMode::Open, FileAccess::Read, FileShare::Read); }
  const FileRef file_;
};

// Only one reader at a time can use the stream: an open entry blocks the others.
class ZipFileSystem_Stream final : public ZipFileSystem {
 public:
  explicit ZipFileSystem_Stream(StreamPtr stream);

 private:
  StreamPtr AcquireZipStream() override;
  const StreamPtr stream_;
  const std::shared_ptr<std::binary_semaphore> streamSemaphore_ = std::make_shared<std::binary_semaphore>(1);
};

}  // namespace sdk::content
