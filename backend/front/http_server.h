// An HTTP server for programs of its own user on this computer. It answers calls on the loop's thread, one after
// another, in the order in which they arrive.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "backend/front/loop.h"
#include "backend/front/message.h"

namespace backend {

struct HttpLimits {
  size_t connections = 250;     // for admitted callers; further ones get 503. As many for guests: the oldest is closed
  size_t bodyBytes = 4u << 20;  // packed, and also unpacked; larger bodies are answered with 413
  double silentSeconds = 60;    // then the connection is closed
};

class HttpServer {
 public:
  using Handler = std::function<Response(const Request&)>;
  // Called before the body is read; may change the request's path, or throw a Refusal. False: a guest, whose connection
  // is the first to be closed when there are too many.
  using Admit = std::function<bool(Request& head)>;
  // For connections that do not speak HTTP: their first byte is not a letter.
  using PeerHandlersPtr = std::shared_ptr<const PeerHandlers>;
  HttpServer(Loop& loop, int port, Handler handler, HttpLimits limits = {}, Admit admit = {},
             PeerHandlersPtr peerHandlers = {});  // port 0: any free one; throws IoError
  ~HttpServer();
  int port() const;
  std::string url() const;                  // "http://127.0.0.1:4711"
  void setUnreachable(bool isUnreachable);  // closes the port and every connection, or opens it again

 private:
  struct State;
  Loop& loop_;
  std::shared_ptr<State> state_;
};

}  // namespace backend
