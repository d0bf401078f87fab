/*
 * Answers questions about remote files with HEAD requests and reads their content through a stream
 * that sends GET requests. Requests pass through sendRequest to SendAndLog, which writes one line
 * before the request and one for its outcome. Each operation builds its address from the root and
 * takes a fresh set of options from timeouts(), which is how a changed timeout reaches later
 * requests.
 */
#include "sdk/content/http_file_system.h"

#include "base/io/local_address.h"

namespace sdk::content {

namespace {

HttpResponsePtr sendRequest(const LoggerPtr& logger, const std::string& operation, const char* method,
                            const std::string& url, int64_t from, const base::HttpStreamOptions& timeouts) {
  return SendAndLog([&] { return std::make_unique<base::HttpResponse>(method, url, from, timeouts); }, logger,
                    operation);
}

class HttpFileStream final : public base::HttpStream {
 public:
  // The HEAD request goes out before the base class is built, and its response lives only until
  // that constructor returns. Bases are initialized before members, so `logger` is still intact
  // here and is moved only afterwards.
  HttpFileStream(LoggerPtr logger, const std::string& url, const base::HttpStreamOptions& timeouts)
      : HttpStream(url, timeouts, *sendRequest(logger, "HttpFileStream(HEAD " + url + ")", "HEAD", url, 0, timeouts)),
        logger_(std::move(logger)) {}

 private:
  static constexpr int64_t kLastResume = 2147483646;  // hosts refuse ranges beyond this
  std::unique_ptr<base::HttpResponse> get(const std::string& url, int64_t from,
                                          const base::HttpStreamOptions& timeouts) override {
    const std::string operation = base::format("MakeWebRequest(GET {0} at offset {1})", url, from);
    // An offset that is too large is sent as 0: for 3000000000 the host is asked for the file from
    // its start, while the log line still names the offset that was wanted.
    return sendRequest(logger_, operation, "GET", url, from > kLastResume ? 0 : from, timeouts);
  }
  const LoggerPtr logger_;
};

}  // namespace

// A failure is logged and thrown on, so callers must still handle it. Statuses such as 404 come
// back as a normal response, which FileExists relies on.
HttpResponsePtr SendAndLog(const std::function<HttpResponsePtr()>& request, const LoggerPtr& logger,
                           const std::string& operation) {
  Trace(logger, "{0}: HTTP request starting...", operation);
  try {
    HttpResponsePtr response = request();
    Trace(logger, "{0}: Got response: HttpStatusCode.{1}", operation, base::httpStatusText(response->status()));
    return response;
  } catch (const base::HttpFailure& failure) {
    Trace(logger, "{0}: WebException {1} with no Response", operation, failure.message());
    throw;
  }
}

// Slashes at the end of the root are dropped because GetFullPath adds its own: "content//" and
// "data/a.bytes" give "content/data/a.bytes".
HttpFileSystem::HttpFileSystem(LoggerPtr logger, std::string remoteUriRoot, int32_t timeoutForRequestsInMilliseconds,
                               int32_t timeoutForReadWriteInMilliseconds)
    : TimeoutForRequestsInMilliseconds(timeoutForRequestsInMilliseconds),
      TimeoutForReadWriteInMilliseconds(timeoutForReadWriteInMilliseconds),
      logger_(std::move(logger)),
      root_(std::move(remoteUriRoot)) {
  while (root_.ends_with('/')) root_.pop_back();
}

bool SslCertificateValidator::ValidateCertificate(const std::string& hash) const {
  // The lookup is exact, so a hash listed in lower case would not match.
  if (trusted_.contains(hash)) return true;
  Error(logger_, "SslCertificateValidator rejected certificate: {0}", hash);
  return false;
}

base::HttpStreamOptions HttpFileSystem::timeouts() const {
  // Milliseconds become seconds. Dividing by 1000.0 keeps the fraction: 1500 gives 1.5, where an
  // integer division would give 1.
  base::HttpStreamOptions timeouts{TimeoutForRequestsInMilliseconds / 1000.0,
                                   TimeoutForReadWriteInMilliseconds / 1000.0};
  if (CertificateValidator) {
    // The lambda holds its own reference, so the validator lives as long as these options, even if
    // CertificateValidator is replaced meanwhile.
    timeouts.trusts = [check = CertificateValidator](const std::string& hash) {
      return check->ValidateCertificate(hash);
    };
  }
  return timeouts;
}

bool HttpFileSystem::FileExists(const std::string& path) {
  const std::string url = GetFullPath(path);
  const int status = sendRequest(logger_, "FileExists(HEAD " + url + ")", "HEAD", url, 0, timeouts())->status();
  if (status == 200) return true;
  // These answers count as "not there", redirects included. Others, such as 403 or 500, say
  // nothing about the file and throw, so that a host in trouble is not mistaken for one without
  // the file.
  if (status < 300 || status == 301 || status == 302 || status == 404 || status == 410) return false;
  throw base::HttpFailure(base::IoKind::Other, base::withoutSecret(url) + " answered " + std::to_string(status) + ".");
}

int64_t HttpFileSystem::GetFileLength(const std::string& path) {
  const std::string url = GetFullPath(path);
  const HttpResponsePtr head = sendRequest(logger_, "GetFileLength(HEAD " + url + ")", "HEAD", url, 0, timeouts());
  return base::HttpStream(url, timeouts(), *head).length();
}

StreamPtr HttpFileSystem::Open(const std::string& path, FileMode mode, FileAccess access, FileShare share) {
  // All three values must match exactly; even FileShare::Read is refused.
  if (mode != FileMode::Open || access != FileAccess::Read || share != FileShare::None) {
    throw base::BadOperation("HttpFileSystem currently only supports FileMode.Open, FileAccess.Read, FileShare.None");
  }
  return std::make_shared<HttpFileStream>(logger_, GetFullPath(path), timeouts());
}

}  // namespace sdk::content
