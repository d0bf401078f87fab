#include "sdk/net/web_errors.h"

#include <charconv>

namespace sdk {
namespace {

struct CodeRule {
  int32_t from, to;
  WebError error;
  bool isLowLevel;
};
constexpr CodeRule kCodes[] = {
    {-1205, -1200, WebError::SslError, true},      // certificates and secure connections
    {-1013, -1012, WebError::UnknownError, true},  // authentication
    {-1009, -1009, WebError::NoInternet, true},   {-1008, -1008, WebError::UnknownError, true},  // resource unavailable
    {-1006, -1006, WebError::NoDns, true},        {-1005, -1004, WebError::NoInternet, true},    // lost; cannot connect
    {-1003, -1003, WebError::NoDns, true},        {-1002, -1002, WebError::BadRequest, false},   // unsupported address
    {-1001, -1001, WebError::Timeout, false},     {-1000, -1000, WebError::BadRequest, false}};

struct TextRule {
  std::string_view text;
  bool isWholeText;  // else only the beginning must match
  WebError error;
  bool isLowLevel;
};
constexpr TextRule kTexts[] = {
    {"A server with the specified hostname could not be found.", true, WebError::NoDns, false},
    {"Could not resolve host:", false, WebError::NoDns, false},
    {"Resolving host timed out:", false, WebError::NoDns, false},
    {"java.net.UnknownHostException:", false, WebError::NoDns, false},
    {"No internet connection found.", true, WebError::NoInternet, false},
    {"The Internet connection appears to be offline.", true, WebError::NoInternet, false},
    {"Network is unreachable", true, WebError::NoInternet, false},
    {"Cannot resolve destination host", true, WebError::NoInternet, false},
    {"java.net.NoRouteToHostException:", false, WebError::NoInternet, false},
    {"timeout exceeded", true, WebError::Timeout, false},
    {"java.net.SocketTimeoutException:", false, WebError::Timeout, false},
    {"The network connection was lost.", true, WebError::NetworkingError, true},
    {"An SSL error has occurred and a secure connection to the server cannot be made.", true, WebError::UnknownError,
     true},
    {"javax.net.ssl.SSLHandshakeException:", false, WebError::UnknownError, true},
    {"javax.net.ssl.SSLException: SSL handshake", false, WebError::UnknownError, true}};

constexpr int32_t kNoCode = -1;

std::optional<int32_t> parseNumber(std::string_view text) {
  int32_t value = 0;
  const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), value);
  return fault == std::errc() && end == text.data() + text.size() ? std::optional(value) : std::nullopt;
}

int32_t codeOf(std::string_view error) {
  const size_t comma = error.find(',');
  return comma == std::string_view::npos ? kNoCode : parseNumber(error.substr(0, comma)).value_or(kNoCode);
}

const CodeRule* codeRule(int32_t code) {
  for (const CodeRule& rule : kCodes) {
    if (code >= rule.from && code <= rule.to) return &rule;
  }
  return nullptr;
}

const TextRule* textRule(std::string_view error) {
  for (const TextRule& rule : kTexts) {
    if (rule.isWholeText ? error == rule.text : error.starts_with(rule.text)) return &rule;
  }
  return nullptr;
}

// The last number after a space: "HTTP/1.1 503 Gone 2 lunch" gives 2.
std::string_view statusIn(std::string_view line) {
  const size_t begin = line.find("HTTP");
  if (begin == std::string_view::npos) return line;
  constexpr std::string_view digits = "0123456789";
  for (size_t blank = line.rfind(' '); blank != std::string_view::npos && blank >= begin + 4;
       blank = line.rfind(' ', blank - 1)) {
    const size_t end = std::min(line.find_first_not_of(digits, blank + 1), line.size());
    if (end > blank + 1) return line.substr(blank + 1, end - blank - 1);
  }
  return line;
}

}  // namespace

WebError WebErrorOf(std::string_view error) {
  if (error.empty()) return WebError::None;
  const int32_t code = codeOf(error);
  if (code < 0 && code != kNoCode) {
    const CodeRule* rule = codeRule(code);
    return rule ? rule->error : WebError::UnknownError;
  }
  const TextRule* rule = textRule(error);
  return rule ? rule->error : WebError::UnknownError;
}

bool IsLowLevelNetworkError(std::string_view error) {
  if (error.empty()) return false;
  const int32_t code = codeOf(error);
  if (code == kNoCode) {
    const TextRule* rule = textRule(error);
    return rule && rule->isLowLevel;
  }
  const CodeRule* rule = codeRule(code);
  return rule && rule->isLowLevel;
}

int32_t StatusOf(int64_t responseCode, const WebHeaders& headers, std::string_view error) {
  int32_t status = static_cast<int32_t>(responseCode);
  if (status <= 0) {
    if (const std::string* line = headers.find("STATUS")) {
      status = parseNumber(statusIn(*line)).value_or(status);
    } else if (error.size() >= 5 && error[3] == ':') {
      status = parseNumber(error.substr(0, 3)).value_or(status);
    }
  }
  return std::max(status, 0);
}

}  // namespace sdk
