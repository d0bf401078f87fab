// An HTTP server for this machine only: bound to loopback, closed to other hosts' names and web pages, limited in what
// it takes in. Answers are made on the loop's thread.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "backend/front/loop.h"
#include "backend/front/message.h"

namespace backend {

struct HttpLimits {
  size_t body = 64u << 20;  // a batch after weeks offline is large
  size_t unpacked = 256u << 20;
};

class HttpServer {
 public:
  using Answer = std::function<Reply(Request)>;
  HttpServer(Loop& loop, int port, Answer answer, HttpLimits limits = {});  // port 0: any free one; throws IoError
  ~HttpServer();
  int port() const;
  std::string url() const;     // "http://127.0.0.1:4711"
  void refuse(bool refusing);  // closes the port and every connection, or opens it again

 private:
  struct State;
  Loop& loop_;
  std::shared_ptr<State> state_;
};

}  // namespace backend
