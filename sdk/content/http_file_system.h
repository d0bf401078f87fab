// The content host as a file system. A seek asks the host to continue from that byte; if the host cannot, the reader
// gets a base::SeekFailed, and then the file from its beginning.
#pragma once

#include <atomic>
#include <set>

#include "base/io/http_stream.h"
#include "sdk/content/file_system.h"
#include "sdk/content/loggers.h"

namespace sdk::content {

// Sends a request, and logs it with its response or failure.
using HttpResponsePtr = std::unique_ptr<base::HttpResponse>;
HttpResponsePtr SendAndLog(const std::function<HttpResponsePtr()>& request, const LoggerPtr& logger,
                           const std::string& operation);

// Accepts the listed hosts although no certificate authority vouches for them. The game has none.
class SslCertificateValidator {
 public:
  SslCertificateValidator(LoggerPtr logger, std::set<std::string> trustedCertificateHashes)
      : logger_(std::move(logger)), trusted_(std::move(trustedCertificateHashes)) {}
  bool ValidateCertificate(const std::string& hash) const;  // SHA-1 of the host's certificate, in upper case

 private:
  const LoggerPtr logger_;
  const std::set<std::string> trusted_;
};

class HttpFileSystem final : public FileSystem {
 public:
  HttpFileSystem(LoggerPtr logger, std::string remoteUriRoot, int32_t timeoutForRequestsInMilliseconds,
                 int32_t timeoutForReadWriteInMilliseconds);
  // Apply to requests that start after the change.
  std::atomic<int32_t> TimeoutForRequestsInMilliseconds, TimeoutForReadWriteInMilliseconds;
  std::shared_ptr<const SslCertificateValidator> CertificateValidator;  // null: only the usual checks

  bool CanSeek() const override { return true; }
  std::string GetFullPath(const std::string& path) const override { return root_ + "/" + path; }
  bool FileExists(const std::string& path) override;  // throws if the host gives no clear answer
  int64_t GetFileLength(const std::string& path) override;
  StreamPtr Open(const std::string& path, FileMode mode, FileAccess access, FileShare share) override;

 private:
  base::HttpStreamOptions timeouts() const;
  const LoggerPtr logger_;
  std::string root_;
};

}  // namespace sdk::content
