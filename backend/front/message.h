// What a service is asked and what it answers.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "backend/front/tcp_server.h"
#include "base/io/http.h"

namespace backend {

struct Request {
  std::string method;
  std::string path;         // as sent, without slash in front and without query
  std::string target;       // as sent
  base::HttpHeaders query;  // decoded
  base::HttpHeaders headers;
  std::string body;  // unpacked

  std::string_view header(std::string_view name) const;  // empty when missing
  std::string_view queried(std::string_view name) const;
};

// How the answer leaves. Anything but the default is a fault that tests ask for.
struct Delivery {
  double delaySeconds = 0;
  bool never = false;              // the caller waits in vain
  std::optional<size_t> cutAfter;  // so many bytes of the body, then the connection breaks
  size_t pieceBytes = 0;           // above 0: in such pieces ...
  double pieceSeconds = 0;         // ... with such pauses
};

struct Reply {
  int status = 200;
  std::string body;
  std::string type = "application/json; charset=utf-8";
  base::HttpHeaders headers;
  Delivery delivery;
  // For long work: asked again and again until it gives the answer, with everybody else served in between. It is told
  // whether the caller still listens.
  std::function<std::optional<Reply>(bool listens)> more;
  // For a caller who wants a web socket: who hears him from now on.
  std::shared_ptr<const TcpHandlers> talk;
};

// The bytes that a "Range: bytes=N-M" asks for, as status 206; the whole reply where none is asked for.
Reply ranged(Reply whole, const Request& request);

std::string decodeUrl(std::string_view text, bool plusIsBlank = false);

}  // namespace backend
