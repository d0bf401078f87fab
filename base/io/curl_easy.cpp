/*
 * Prepares curl handles and turns what curl reports back into headers, a status number and error
 * texts. A CurlEasy checks the caller's strings, makes sure curl is initialised, then sets the
 * options on a fresh handle; whoever takes that handle through get() runs the transfer. The
 * certificate file is shared by all requests and read once while each CurlEasy is built, so
 * trustAuthority affects only those created after it.
 */
#include "base/io/curl_easy.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>

#include "base/error/error.h"
#include "base/text/text.h"

namespace base {
namespace {

std::mutex authorityLock;
std::string authorityFile;

void refuseControlCharacters(std::string_view text, const char* part) {
  // The length 3 is given because a plain literal would end at its null character, and nulls would
  // then go unnoticed.
  if (text.find_first_of(std::string_view("\r\n\0", 3)) != std::string_view::npos) {
    throw BadArgument(std::string("The ") + part + " of a request contains a line break or a null character.");
  }
}

// Hosts that bypass a proxy from the environment: this machine, and those listed there.
const std::string& hostsWithoutProxy() {
  // Never destroyed: the requests' thread may use it until the process ends.
  static const auto* const hosts = [] {
    auto* list = new std::string("localhost,127.0.0.1,::1");
    for (const char* name : {"no_proxy", "NO_PROXY"}) {
      if (const char* moreHosts = std::getenv(name)) *list += std::string(",") + moreHosts;
    }
    return list;
  }();
  return *hosts;
}

// A later header replaces an earlier one of the same name. Those that curl would add by itself, for forms and old
// servers, are removed.
curl_slist* headerLinesOf(const HttpHeaders& headers) {
  const auto occursFrom = [&](size_t from, std::string_view name) {
    return std::any_of(headers.begin() + static_cast<std::ptrdiff_t>(from), headers.end(),
                       [&](const auto& header) { return equalIgnoringCase(header.first, name); });
  };
  curl_slist* lines = nullptr;
  for (size_t i = 0; i < headers.size(); ++i) {
    const auto& [name, value] = headers[i];
    // Names are compared without case, so "Accept: a" followed by "accept: b" sends just "accept:
    // b".
    if (occursFrom(i + 1, name)) continue;
    // To curl, "Name;" means a header with an empty value, while "Name:" means no such header at
    // all. The second form removes Content-Type and Expect below.
    lines = curl_slist_append(lines, (value.empty() ? name + ";" : name + ": " + value).c_str());
  }
  if (!occursFrom(0, "Content-Type")) lines = curl_slist_append(lines, "Content-Type:");
  if (!occursFrom(0, "Expect")) lines = curl_slist_append(lines, "Expect:");
  return lines;
}

}  // namespace

void trustAuthority(const std::string& certificateFile) {
  std::lock_guard guard(authorityLock);
  authorityFile = certificateFile;
}

std::string trustedAuthority() {
  std::lock_guard guard(authorityLock);
  return authorityFile;
}

void startCurl() {
  // The static initialiser runs once, even when several threads arrive together. Its result stays,
  // so after a failure each later call throws too.
  static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
  if (started != CURLE_OK) throw BadOperation("Web requests are not possible.");
}

void refuseControlCharacters(const std::string& method, const std::string& url, const HttpHeaders& headers) {
  refuseControlCharacters(method, "method");
  refuseControlCharacters(url, "address");
  for (const auto& [name, value] : headers) {
    refuseControlCharacters(name, "header name");
    refuseControlCharacters(value, "header");
  }
}

CurlEasy::CurlEasy(const std::string& method, const std::string& url, const HttpHeaders& headers,
                   std::string_view body) {
  refuseControlCharacters(method, url, headers);
  startCurl();
  handle_ = curl_easy_init();
  if (!handle_) throw BadOperation("Cannot create a web request.");

  set(CURLOPT_URL, url.c_str());
  set(CURLOPT_NOSIGNAL, 1L);
#if LIBCURL_VERSION_NUM >= 0x075700
  set(CURLOPT_QUICK_EXIT, 1L);  // else closing one request waits for its DNS look-up, and blocks all others
#endif
  set(CURLOPT_SSL_VERIFYPEER, 1L);
  set(CURLOPT_SSL_VERIFYHOST, 2L);
  if (const std::string file = trustedAuthority(); !file.empty()) {
    set(CURLOPT_CAINFO, file.c_str());
    set(CURLOPT_CAPATH, "/etc/ssl/certs");
  }
#if LIBCURL_VERSION_NUM >= 0x075500
  set(CURLOPT_PROTOCOLS_STR, "http,https,file");
  set(CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
#else
  set(CURLOPT_PROTOCOLS, long{CURLPROTO_HTTP | CURLPROTO_HTTPS | CURLPROTO_FILE});
  set(CURLOPT_REDIR_PROTOCOLS, long{CURLPROTO_HTTP | CURLPROTO_HTTPS});
#endif
  set(CURLOPT_NOPROXY, hostsWithoutProxy().c_str());
  set(CURLOPT_FOLLOWLOCATION, 1L);  // curl itself drops Authorization when redirected to another host
  set(CURLOPT_MAXREDIRS, 20L);

  // A HEAD request ignores the body. For the others curl keeps just the pointer, so the caller's
  // bytes must stay alive until the transfer ends. An empty body is passed as "" because a null
  // pointer would make curl ask a callback for the data.
  if (method == "HEAD") {
    set(CURLOPT_NOBODY, 1L);
  } else if (method != "GET" || !body.empty()) {
    set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body.size()));
    set(CURLOPT_POSTFIELDS, body.empty() ? "" : body.data());  // not copied
    // Post fields make the request a POST, so other methods, and a GET with a body, need their
    // name set on top. That name is kept across redirects, and CURL_REDIR_POST_ALL keeps the body
    // with it. A plain POST may become a GET after a 301, 302 or 303.
    if (method != "POST") {
      set(CURLOPT_CUSTOMREQUEST, method.c_str());
      set(CURLOPT_POSTREDIR, long{CURL_REDIR_POST_ALL});
    }
  }

  headerLines_ = headerLinesOf(headers);
  set(CURLOPT_HTTPHEADER, headerLines_);
}

CurlEasy::~CurlEasy() {
  // The handle goes first, since it still refers to the header list, which curl does not copy.
  curl_easy_cleanup(handle_);
  curl_slist_free_all(headerLines_);
}

void ResponseHead::add(std::string_view line) {
  while (line.ends_with('\n') || line.ends_with('\r')) line.remove_suffix(1);
  if (line.starts_with("HTTP/")) {
    statusLine = line;
    headers.clear();
    return;
  }
  const size_t colon = line.find(':');
  // The blank line that ends the headers has no colon and is dropped here.
  if (colon == std::string_view::npos) return;
  std::string name(line.substr(0, colon));
  const std::string_view value = trim(line.substr(colon + 1));
  // "Vary: a" and then "Vary: b" end as one entry with the text "a, b".
  for (auto& [headerName, text] : headers) {
    if (headerName == name) {  // repeated headers are joined into one list
      text.append(", ").append(value);
      return;
    }
  }
  headers.emplace_back(std::move(name), value);
}

// The result is a negative number, a comma and words, except that success gives an empty text and
// a timeout has no number. Codes without their own case get -1 and curl's wording.
std::string transportError(CURLcode code) {
  switch (code) {
    case CURLE_OK:
      return {};
    case CURLE_OPERATION_TIMEDOUT:
      return "Request timeout";
    case CURLE_URL_MALFORMAT:
    case CURLE_UNSUPPORTED_PROTOCOL:
      return "-1000,This address cannot be used.";
    case CURLE_COULDNT_RESOLVE_PROXY:
    case CURLE_COULDNT_RESOLVE_HOST:
      return "-1003,The name of the server is not known.";
    case CURLE_COULDNT_CONNECT:
      return "-1004,Could not connect to the server.";
    case CURLE_TOO_MANY_REDIRECTS:
      return "-1007,Too many redirects.";
    case CURLE_BAD_CONTENT_ENCODING:
      return "-1016,The packed response is damaged.";
    case CURLE_FILE_COULDNT_READ_FILE:
      return "-1100,The file cannot be read.";
    case CURLE_WRITE_ERROR:
      return "-1103,The response is too large.";
    case CURLE_SSL_CONNECT_ERROR:
    case CURLE_SSL_CERTPROBLEM:
    case CURLE_SSL_CIPHER:
    case CURLE_SSL_CACERT_BADFILE:
    case CURLE_SSL_ISSUER_ERROR:
    case CURLE_SSL_PINNEDPUBKEYNOTMATCH:
    case CURLE_SSL_INVALIDCERTSTATUS:
    case CURLE_PEER_FAILED_VERIFICATION:
      return std::string("-1200,No secure connection: ") + curl_easy_strerror(code);
    case CURLE_SEND_ERROR:
    case CURLE_RECV_ERROR:
    case CURLE_GOT_NOTHING:
    case CURLE_PARTIAL_FILE:
    case CURLE_HTTP2:
    case CURLE_HTTP2_STREAM:
    case CURLE_WEIRD_SERVER_REPLY:
      return "-1005,The network connection was lost.";
    default:
      return std::string("-1,") + curl_easy_strerror(code);
  }
}

int64_t statusOf(CURL* handle) {
  // It must be a long, the type that curl writes through this pointer. It stays 0 when no response
  // came.
  long status = 0;
  curl_easy_getinfo(handle, CURLINFO_RESPONSE_CODE, &status);
  return status;
}

}  // namespace base
