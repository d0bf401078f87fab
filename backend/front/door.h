// Accepts connections, and decides who enters first.
//
// It has a thread of its own: the server's thread is often busy for some milliseconds, and if thousands connect in that
// time, the system's queue is full and lets callers wait for a second or more.
//
// Each player's connections stand in a line, those without a login in another one, and the lines take turns: hundreds
// of connections of a few callers do not hold up the others.
#pragma once

#include <boost/asio/ip/tcp.hpp>
#include <functional>
#include <memory>

#include "backend/front/loop.h"

namespace backend {

class Door {
 public:
  using Enter = std::function<void(boost::asio::ip::tcp::socket)>;

  struct Limits {
    size_t atOnce;   // connections that enter between two steps of the server's other work
    size_t waiting;  // with more, the account with the most loses one
    size_t ofOne;    // no account loses one of so few while others have more
  };

  // Port 0: any free one. Calls `enter` on the server's thread.
  Door(Loop& server, int port, Limits limits, Enter enter);
  ~Door();  // on the server's thread; closes the port and the connections that have not entered
  Door(const Door&) = delete;

  int port() const;
  size_t waiting() const;  // callers that have spoken and may not enter yet

 private:
  class Lines;
  struct Porch;
  const std::shared_ptr<Lines> lines_;
  std::unique_ptr<Porch> porch_;
};

}  // namespace backend
