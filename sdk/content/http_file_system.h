// The content host as a place with files. Whoever seeks in one asks the host to go on from there; a host that does not
// gets the reader a base::SeekFailed, and then the file from its beginning.
#pragma once

#include <atomic>
#include <set>

#include "base/io/http_stream.h"
#include "sdk/content/file_system.h"
#include "sdk/content/loggers.h"

namespace sdk::content {

// The answer to a request, with a line in the log for how it went.
using HttpAnswerPtr = std::unique_ptr<base::HttpAnswer>;
HttpAnswerPtr toldAnswer(const std::function<HttpAnswerPtr()>& request, const LoggerPtr& logger,
                         const std::string& operation);

// Lets the hosts of a list in, though no authority vouches for them. The game has none.
class SslCertificateValidator {
 public:
  SslCertificateValidator(LoggerPtr logger, std::set<std::string> trustedCertificateHashes)
      : logger_(std::move(logger)), trusted_(std::move(trustedCertificateHashes)) {}
  bool ValidateCertificate(const std::string& hash) const;  // SHA-1 of the host's own, in capital digits

 private:
  const LoggerPtr logger_;
  const std::set<std::string> trusted_;
};

class HttpFileSystem final : public FileSystem {
 public:
  HttpFileSystem(LoggerPtr logger, std::string remoteUriRoot, int32_t timeoutForRequestsInMilliseconds,
                 int32_t timeoutForReadWriteInMilliseconds);
  // For requests that begin from now on.
  std::atomic<int32_t> TimeoutForRequestsInMilliseconds, TimeoutForReadWriteInMilliseconds;
  std::shared_ptr<const SslCertificateValidator> CertificateValidator;  // none: as everywhere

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
