// An HTTP server for this machine only: bound to loopback, closed to other hosts' names and web pages, with limits on
// size and time. Responses are made on the loop's thread.
//
// No client can block the others. With too many connections, the one that has been waiting for its client for longest
// is closed; with too many open calls, one of an account with more than a game makes; with too much data in memory, the
// largest one of the client with the most, or of the one that has held some for longest; and clients that cause much
// work wait themselves. Each client's requests are answered in order.
#pragma once

#include <functional>
#include <memory>
#include <string>

#include "backend/front/loop.h"
#include "backend/front/message.h"

namespace backend {

struct HttpLimits {
  size_t connections = 300;  // that wait for their clients and are quiet
  size_t unfinished = 4000;  // that wait for their clients
  size_t crowd = 1000;       // open calls; hundreds of players have fewer
  size_t held = 64u << 20;   // bytes of request bodies and of responses that are not read yet, in total
  double idleSeconds = 60, headSeconds = 10, bodySeconds = 60;  // waiting for a request, for its header, for its body
  double freshSeconds = 0.1;  // connections silent for less than this are not closed: data may be on its way
};
// Of one request, by its head.
struct BodyLimits {
  size_t sent = 8u << 20, unpacked = 12u << 20;
  std::string who;           // the sender, who may send one large body at a time
  std::string kind;          // calls of one kind take about as long
  bool staysPacked = false;  // the service unpacks the body itself, when it is needed
};

class HttpServer {
 public:
  using Answer = std::function<Reply(Request)>;
  using Admit = std::function<BodyLimits(const Request& head)>;
  // Finds the player who sent a small request; empty: a stranger. Must be fast, as anyone can send anything.
  using SenderOf = std::function<std::string(const Request& whole)>;
  HttpServer(Loop& loop, int port, Answer answer, Admit admit = {}, HttpLimits limits = {},
             SenderOf senderOf = {});  // port 0: any free one; throws IoError
  ~HttpServer();
  int port() const;
  std::string url() const;  // "http://127.0.0.1:4711"
  // Handles connections that do not speak HTTP: their first byte is not a letter. Without handlers they are closed.
  void talk(std::shared_ptr<const TcpHandlers> handlers);
  void refuse(bool refusing);  // closes the port and every connection, or opens it again

 private:
  struct State;
  Loop& loop_;
  std::shared_ptr<State> state_;
};

}  // namespace backend
