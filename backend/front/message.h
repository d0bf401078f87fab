// Requests to services, and their replies.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "backend/front/peer.h"
#include "base/io/http.h"

namespace backend {

struct Request {
  std::string method;
  std::string path;         // without the secret, the slash in front and the query; otherwise as sent
  base::HttpHeaders query;  // decoded
  base::HttpHeaders headers;
  std::string body;            // unpacked
  bool isFromOwnUser = false;  // beyond doubt, no other user of the computer has sent it

  std::string_view header(std::string_view name) const;  // empty when missing
  std::string_view queryValue(std::string_view name) const;
  int64_t queryNumber(std::string_view name, int64_t otherwise) const;  // `otherwise` if it is missing or no number
};

// How the response is sent. Everything but the default is a fault for tests.
struct Delivery {
  double delaySeconds = 0;
  bool neverResponds = false;
  std::optional<size_t> cutAfter;  // closes the connection after this many bytes of the body
  size_t pieceBytes = 0;           // above 0: in such pieces ...
  double pieceSeconds = 0;         // ... with such pauses
};

// Part of a file. It is read while it is sent, so that slow readers take up no memory.
struct FilePart {
  std::string path;
  size_t from = 0, size = 0;
};

struct Response {
  int status = 200;
  std::string body;
  std::string type = "application/json; charset=utf-8";
  base::HttpHeaders headers;
  Delivery delivery;
  // Accepts a web socket: these handlers get its messages.
  std::shared_ptr<const PeerHandlers> webSocket;
  std::optional<FilePart> file;  // sent instead of `body`

  size_t size() const { return file ? file->size : body.size(); }
};

// Applies a "Range: bytes=N-M" header: returns those bytes with status 206, or the whole response without such a
// header.
Response cutToRange(Response response, const Request& request);

// Decode a part of a URL, or a form field, into well-formed text, as it may be returned in responses.
std::string decodeUrl(std::string_view text);
std::string decodeForm(std::string_view text);

}  // namespace backend
