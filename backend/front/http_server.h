// An HTTP server for this machine only: bound to loopback, closed to other hosts' names and web pages, limited in what
// it takes in and how long it waits. Answers are made on the loop's thread.
//
// When there are too many connections the one goes that was silent for longest, so nobody is kept out by others who say
// nothing.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "backend/front/loop.h"
#include "backend/front/message.h"

namespace backend {

struct HttpLimits {
  size_t connections = 300;
  size_t openBodies = 256u << 20;                               // of all connections together
  double idleSeconds = 60, headSeconds = 10, bodySeconds = 60;  // before a request, for its head, for its body
};
// Of one request, by its head.
struct BodyLimits {
  size_t sent = 64u << 20, unpacked = 128u << 20;
};

class HttpServer {
 public:
  using Answer = std::function<Reply(Request)>;
  using Admit = std::function<BodyLimits(const Request& head)>;
  HttpServer(Loop& loop, int port, Answer answer, Admit admit = {},
             HttpLimits limits = {});  // port 0: any free one; throws IoError
  ~HttpServer();
  int port() const;
  std::string url() const;  // "http://127.0.0.1:4711"
  // Who hears those that do not speak HTTP: their first byte is no letter. None: they are cut off.
  void talk(std::shared_ptr<const TcpHandlers> handlers);
  void refuse(bool refusing);  // closes the port and every connection, or opens it again

 private:
  struct State;
  Loop& loop_;
  std::shared_ptr<State> state_;
};

}  // namespace backend
