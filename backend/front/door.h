// Accepts connections, and decides who enters first: see fair_lines.h.
//
// It has threads of its own. The server's thread is often busy for some milliseconds, and if thousands connect in that
// time, the system's queue is full and lets callers wait for a second or more.
#pragma once

#include <boost/asio/ip/tcp.hpp>
#include <functional>
#include <memory>
#include <string>

#include "backend/front/loop.h"

namespace backend {

class Door {
 public:
  // All of it runs on the server's thread.
  struct Server {
    Loop& loop;
    std::function<void(boost::asio::ip::tcp::socket)> enter;
    std::function<std::string(std::string_view greeting)> callerOf;  // empty: a stranger. Must be fast
    std::function<bool()> takesStrangers;                            // false: they wait outside
    std::function<void()> makeRoom;  // closes a connection: those inside have all descriptors
  };

  struct Limits {
    size_t atOnce;   // callers who enter between two steps of the server's other work
    size_t silent;   // with more callers who have not said who they are, the first is turned away
    size_t waiting;  // with more others, some are turned away, but no players with few calls
    size_t ofOne;    // a player with more waiting calls than this is the first to lose one
    std::chrono::milliseconds patience{1000};  // after that, callers may enter without saying who they are
    std::chrono::milliseconds shortRush{200};  // if there are too many for longer than this, some are turned away
  };

  Door(Server server, int port, Limits limits);  // port 0: any free one
  ~Door();  // on the server's thread; closes the port and the connections that have not entered
  Door(const Door&) = delete;

  int port() const;
  // Whether such callers wait outside. Call them on the server's thread.
  bool hasStrangers() const;
  bool hasManyPlayers() const;

 private:
  class Queue;
  struct Threads;
  const std::shared_ptr<Queue> queue_;
  std::unique_ptr<Threads> threads_;
};

}  // namespace backend
