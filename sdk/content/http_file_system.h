// The content host as a place with files. Whoever seeks in one asks the host to go on from there; a host that does not
// gets the reader a base::SeekFailed, and then the file from its beginning.
#pragma once

#include <atomic>

#include "base/io/http_stream.h"
#include "sdk/content/file_system.h"
#include "sdk/content/loggers.h"

namespace sdk::content {

class HttpFileSystem final : public FileSystem {
 public:
  HttpFileSystem(LoggerPtr logger, std::string remoteUriRoot, int32_t timeoutForRequestsInMilliseconds,
                 int32_t timeoutForReadWriteInMilliseconds);
  // For requests that begin from now on.
  std::atomic<int32_t> TimeoutForRequestsInMilliseconds, TimeoutForReadWriteInMilliseconds;

  bool CanSeek() const override { return true; }
  std::string GetFullPath(const std::string& path) const override { return root_ + "/" + path; }
  bool FileExists(const std::string& path) override;  // throws where the host cannot say
  int64_t GetFileLength(const std::string& path) override;
  StreamPtr Open(const std::string& path, FileMode mode, FileAccess access, FileShare share) override;

 private:
  base::HttpWaits waits() const;
  const LoggerPtr logger_;
  std::string root_;
};

}  // namespace sdk::content
