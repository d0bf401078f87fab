// What all transfers share, blocking or not: verified TLS, allowed protocols, redirects, headers, and the wording of
// failures.
#pragma once

#include <curl/curl.h>

#include <string>
#include <string_view>

#include "base/io/http.h"

namespace base {

// Call it before creating any curl handle; `CurlEasy` does so itself. Throws BadOperation.
void startCurl();

// Throws BadArgument for line breaks and null characters, which could add headers to the request.
void refuseControlCharacters(const std::string& method, const std::string& url, const HttpHeaders& headers);

class CurlEasy {
 public:
  CurlEasy(const std::string& method, const std::string& url, const HttpHeaders& headers,
           std::string_view body);  // throws BadArgument
  ~CurlEasy();
  CurlEasy(const CurlEasy&) = delete;
  CURL* get() const { return handle_; }
  template <class T>
  void set(CURLoption option, T value) {
    curl_easy_setopt(handle_, option, value);
  }

 private:
  CURL* handle_;
  curl_slist* headerLines_ = nullptr;
};

// Collects status line and headers; a further response of the same transfer, as after a redirect, replaces them.
struct ResponseHead {
  std::string statusLine;
  HttpHeaders headers;
  void add(std::string_view line);
};

std::string transportError(CURLcode code);  // "-1004,Could not connect to the server."
int64_t statusOf(CURL* handle);

}  // namespace base
