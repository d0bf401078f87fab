// Reads a file from a web server as a blocking stream, for worker threads: one response at a time, received only as
// fast as it is read, with a time-out for the start of the response and another for each read.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "base/io/http.h"
#include "base/io/stream.h"

namespace base {

struct HttpStreamOptions {
  double responseTimeoutSeconds = 100;
  double readTimeoutSeconds = 5;
  // Called for a host whose certificate no authority vouches for; if not set, the host is refused. Gets the SHA-1 of
  // the host's own certificate, in upper-case hex.
  std::function<bool(const std::string& fingerprint)> trusts = nullptr;
};

std::string httpStatusText(int status);  // "NotFound (404)"

// The transfer itself failed: no address, no connection, time-out, broken off. A response with a bad status is not a
// failure.
class HttpFailure : public IoError {
 public:
  using IoError::IoError;
  std::string_view name() const noexcept override { return "HttpFailure"; }
};

// The response to one GET or HEAD; the constructor returns when status and headers have arrived.
class HttpResponse {
 public:
  HttpResponse(const std::string& method, const std::string& url, int64_t from,
               const HttpStreamOptions& options);  // throws HttpFailure
  ~HttpResponse();
  HttpResponse(const HttpResponse&) = delete;
  int status() const;
  int64_t length() const;  // of this response's body; -1 when the server does not say
  const HttpHeaders& headers() const;
  size_t read(char* to, size_t count);  // 0: the end; throws HttpFailure when the body breaks off or stalls

 private:
  struct State;
  std::unique_ptr<State> state_;
};

// The server did not continue at the requested position. The stream is then at the start of the file and can be read.
class SeekFailed : public Error {
 public:
  SeekFailed(int64_t position, int status);
  std::string_view name() const noexcept override { return "SeekFailed"; }
  int status() const { return status_; }

 private:
  int status_;
};

class HttpStream : public Stream {
 public:
  explicit HttpStream(std::string url, HttpStreamOptions options = {});  // asks for the length; throws HttpFailure
  HttpStream(std::string url, HttpStreamOptions options,
             const HttpResponse& head);  // if the caller sent the HEAD request
  size_t read(char* to, size_t count) override;
  void seek(int64_t position) override;  // sends a new request, unless already at `position`
  int64_t position() const override { return position_; }
  int64_t length() const override { return length_; }  // from the latest response
  void flush() override { throw BadOperation("This stream can only be read."); }

 protected:
  virtual std::unique_ptr<HttpResponse> get(const std::string& url, int64_t from, const HttpStreamOptions& options);

 private:
  void request(int64_t from);
  void throwIfFailed(const HttpResponse& response) const;
  std::string url_;
  HttpStreamOptions options_;
  std::unique_ptr<HttpResponse> response_;
  int64_t position_ = 0, length_ = 0;
};

}  // namespace base
