/*
 * Looks up headers and query values, decodes URL text, and narrows a complete response to the byte
 * range that a request asks for. A range that cutToRange can't read leaves the response whole; one
 * that starts past the end becomes a 416.
 */
#include "backend/front/message.h"

#include <algorithm>

#include "base/io/url.h"
#include "base/text/number.h"
#include "base/text/text.h"

namespace backend {
namespace {

std::string_view find(const base::HttpHeaders& list, std::string_view name) {
  // The first match wins, and a missing name looks the same as an empty value. Query names ignore
  // case too.
  for (const auto& [headerName, value] : list) {
    if (base::equalIgnoringCase(headerName, name)) return value;
  }
  return {};
}

std::optional<size_t> parseSize(std::string_view text) {
  // At most 18 digits fit in 64 bits, so neither the sum below nor adding 1 to it can overflow.
  if (text.empty() || text.size() > 18 || text.find_first_not_of("0123456789") != std::string_view::npos)
    return std::nullopt;
  size_t value = 0;
  for (const char c : text) value = value * 10 + static_cast<size_t>(c - '0');
  return value;
}

}  // namespace

std::string_view Request::header(std::string_view name) const { return find(headers, name); }
std::string_view Request::queryValue(std::string_view name) const { return find(query, name); }
int64_t Request::queryNumber(std::string_view name, int64_t otherwise) const {
  int64_t value;
  return base::parse(queryValue(name), value) == base::Parse::Ok ? value : otherwise;
}

std::string decodeUrl(std::string_view text) { return base::toValidUtf8(base::decodeUrlPart(text)); }
std::string decodeForm(std::string_view text) { return base::toValidUtf8(base::decodeFormPart(text)); }

Response cutToRange(Response response, const Request& request) {
  std::string_view range = request.header("Range");
  // If-Range continues only an unchanged file, named by an ETag or date; our responses have neither.
  if (response.status != 200 || !range.starts_with("bytes=") || !request.header("If-Range").empty()) return response;
  range.remove_prefix(6);
  const size_t dash = range.find('-');
  if (dash == std::string_view::npos) return response;
  // In "bytes=500-" the last position is empty and means up to the end, whereas an unreadable one
  // rejects the range.
  const auto from = parseSize(range.substr(0, dash)), last = parseSize(range.substr(dash + 1));
  // Ranges from the end and several ranges are not supported: clients of this server do not use them.
  if (!from || (dash + 1 < range.size() && (!last || *last < *from))) return response;
  const size_t size = response.size();
  if (*from >= size) {
    Response error{416, "", "text/plain"};
    error.headers.emplace_back("Content-Range", "bytes */" + std::to_string(size));
    return error;
  }
  // The client's last position is inclusive, end is not. With 1000 bytes, "bytes=900-2000" gives
  // end 1000 and "Content-Range: bytes 900-999/1000".
  const size_t end = last ? std::min(*last + 1, size) : size;
  response.status = 206;
  response.headers.emplace_back(
      "Content-Range", "bytes " + std::to_string(*from) + "-" + std::to_string(end - 1) + "/" + std::to_string(size));
  if (response.file) {
    // Added, not assigned, because the response may already start partway into its file.
    response.file->from += *from;
    response.file->size = end - *from;
  } else {
    response.body = response.body.substr(*from, end - *from);
  }
  return response;
}

}  // namespace backend
