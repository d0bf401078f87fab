// One HTTP request, polled by the main thread. A background thread does the work; nothing here blocks.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace base {

using HttpHeaders = std::vector<std::pair<std::string, std::string>>;

struct HttpCall {
  std::string method = "GET";
  std::string url;      // http, https; file for reading only
  HttpHeaders headers;  // a later header replaces an earlier one of the same name
  std::string body;
  int timeoutSeconds = 0;        // from sending to the last byte; 0: none
  size_t maxBytes = 256u << 20;  // of the unpacked response
};

// `error` begins with a code and a comma where the transport failed (-1003 name, -1004 refused, -1005 lost, -1200 TLS,
// -1000 address), is exactly "Request timeout", or the status line from 400 on; callers classify by that.
class HttpRequest {
 public:
  explicit HttpRequest(HttpCall call);  // throws BadArgument for control characters in address or headers
  ~HttpRequest();                       // aborts; legal inside the request's own completion
  HttpRequest(const HttpRequest&) = delete;

  void send();
  bool isDone() const;
  bool isTimedOut() const;
  int64_t status() const;              // 0 without a response
  const std::string& error() const;    // empty when there is none
  const std::string& bytes() const;    // like the headers: empty until the request is done
  const HttpHeaders& headers() const;  // of the last response after redirects
  float uploadProgress() const;        // the sum of both changes whenever bytes move
  float downloadProgress() const;

  struct State;

 private:
  std::shared_ptr<State> state_;
};

// Requests that were sent and have no response yet, in the whole program. Code that steps the game's time by hand
// should pause it meanwhile: responses take real time.
int openHttpRequests();
// No longer counts the requests that are open now. Call it if their responses will not come.
void ignoreOpenHttpRequests();

// Trusts one more certificate authority, for tests: the only exception to the certificate checks. An empty name removes
// it.
void trustAuthority(const std::string& certificateFile);
std::string trustedAuthority();

}  // namespace base
