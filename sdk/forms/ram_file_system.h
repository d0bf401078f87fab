// Files in memory. Unlike the device's own files, they follow sharing rules: opening one says what others may do with
// it meanwhile.
#pragma once

#include <functional>
#include <map>
#include <mutex>

#include "sdk/content/file_system.h"

namespace sdk::content {

class RamFileSystem final : public FileSystem {
 public:
  explicit RamFileSystem(std::string name);
  ~RamFileSystem() override;  // closes all open files
  int64_t FreeDiskSpace = INT64_MAX;
  bool AllowCreateFiles = true, AllowSeeking = true;
  std::function<StreamPtr(const std::string& path)> CreateStreamHandler;  // creates the stream for a new file

  bool CanCreateFiles() const override { return AllowCreateFiles; }
  bool CanDeleteFiles() const override { return true; }
  bool CanListAllFiles() const override { return true; }
  bool CanGetFreeDiskSpace() const override { return true; }
  bool CanSeek() const override { return AllowSeeking; }

  std::string GetFullPath(const std::string& path) const override { return "ramfs://" + name_ + "/" + path; }
  bool FileExists(const std::string& path) override;
  int64_t GetFileLength(const std::string& path) override;
  StreamPtr Open(const std::string& path, FileMode mode, FileAccess access, FileShare share) override;
  void DeleteFile(const std::string& path) override;  // refused while an open stream does not share deletion
  std::vector<FileRef> ListAllFiles() override;
  int64_t GetFreeDiskSpace() override { return FreeDiskSpace; }
  void AddCustomStream(const std::string& path, StreamPtr stream);
  int32_t GetOpenFileHandleCount();

 private:
  class Entry;
  class OpenFile;
  std::shared_ptr<Entry> find(const std::string& path) const;
  const std::string name_;
  std::mutex lock_;                                                                // locked before the lock of an entry
  std::map<std::string, std::pair<std::string, std::shared_ptr<Entry>>> entries_;  // by lower-case path
};

}  // namespace sdk::content
