// An HTTP server for this machine only: bound to loopback, closed to other hosts' names and web pages, limited in what
// it takes in and how long it waits. Answers are made on the loop's thread.
//
// Nobody keeps others out. When there are too many connections the one goes that was silent for longest; when too much
// is on its way, the largest of all; and whoever gives the server much to do waits for it himself. What one sends is
// answered in the order in which it came.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "backend/front/loop.h"
#include "backend/front/message.h"

namespace backend {

struct HttpLimits {
  size_t connections = 300;
  size_t openBodies = 256u << 20;                               // what has come of them, of all connections together
  double idleSeconds = 60, headSeconds = 10, bodySeconds = 60;  // before a request, for its head, for its body
  double freshSeconds = 0.1;  // of silence cost nobody his place: what he says may just be on its way
};
// Of one request, by its head.
struct BodyLimits {
  size_t sent = 64u << 20, unpacked = 128u << 20;
  std::string who;  // asks; he sends one large body at a time
  // For who tells it only in the body; empty: a stranger. Anybody may send anything, so it has to be quick.
  std::function<std::string(const Request& whole)> sender = nullptr;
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
