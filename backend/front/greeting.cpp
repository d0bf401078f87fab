#include "backend/front/greeting.h"

#include <algorithm>
#include <limits>

#include "backend/front/http_parser.h"

namespace backend {

namespace http = boost::beast::http;

static constexpr std::string_view kEndOfHead = "\r\n\r\n";

// False: the server will refuse this request. Anyone can send thousands in a second, so parsing must be cheap.
static bool parse(HttpParser& parser, std::string_view greeting) {
  if (std::ranges::count(greeting.substr(0, greeting.find(kEndOfHead)), '\n') > kMostFields) return false;
  parser.header_limit(kLongestHead);
  parser.body_limit(std::numeric_limits<uint64_t>::max());  // the server's limit depends on the caller
  parser.eager(true);
  boost::system::error_code code;
  parser.put(boost::asio::buffer(greeting.data(), greeting.size()), code);
  return !code || code == http::error::need_more;
}

size_t missingIn(std::string_view greeting) {
  if (greeting.size() >= kLongestGreeting) return 0;
  if (greeting.empty()) return 1;
  if (!speaksHttp(greeting)) return greeting.find('\n') == std::string_view::npos;
  if (greeting.find(kEndOfHead) == std::string_view::npos) return 1;  // it may come byte by byte
  HttpParser parser;
  if (!parse(parser, greeting) || parser.is_done() || !parser.is_header_done()) return 0;
  const auto& head = parser.get();
  // Clients with the second field wait for an answer before they send the body.
  if (head.count(http::field::authorization) > 0 || head.count(http::field::expect) > 0) return 0;
  const uint64_t rest = parser.content_length_remaining().value_or(0);
  return rest <= kLongestGreeting - greeting.size() ? static_cast<size_t>(rest) : 0;
}

std::optional<Request> requestIn(std::string_view greeting) {
  HttpParser parser;
  if (!parse(parser, greeting) || !parser.is_header_done()) return std::nullopt;
  Request request = requestOf(parser.get());
  if (parser.is_done()) request.body = std::move(parser.get().body());
  return request;
}

}  // namespace backend
