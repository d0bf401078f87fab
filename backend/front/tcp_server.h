// Lines that stay open, from this machine only, served on the loop's thread: plain TCP connections here, web sockets
// through `Reply::talk`.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "backend/front/loop.h"

namespace backend {

// One connection. May be kept and used after its end; nothing happens then. Who does not read what he is sent is cut
// off.
class Peer {
 public:
  virtual ~Peer() = default;
  virtual void send(std::string bytes) = 0;  // whole texts, one after the other
  virtual void cut() = 0;                    // at once
  virtual void close() = 0;                  // after what was sent
  virtual bool open() const = 0;
};

struct TcpHandlers {
  std::function<void(const std::shared_ptr<Peer>&)> connected;
  std::function<void(const std::shared_ptr<Peer>&, std::string_view bytes)> received;
  std::function<void(const std::shared_ptr<Peer>&)> gone;
};

constexpr size_t kMostUnsent = 1u << 20;

// Descriptors from here on are for files: a connection that gets one has to go.
int highestSocket();

class TcpServer {
 public:
  TcpServer(Loop& loop, int port, TcpHandlers handlers);  // port 0: any free one; throws IoError
  ~TcpServer();
  int port() const;

 private:
  struct State;
  Loop& loop_;
  std::shared_ptr<State> state_;
};

}  // namespace backend
