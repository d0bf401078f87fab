// Connections that stay open, from this machine only, served on the loop's thread: plain ones that do not use HTTP, and
// web sockets through `Response::webSocket`.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

namespace backend {

// One connection. It may be used after it has ended; calls then do nothing. It is closed if the other side does not
// read.
class Peer {
 public:
  virtual ~Peer() = default;
  using Text = std::shared_ptr<const std::string>;  // shared by all receivers
  virtual void send(Text text) = 0;                 // one complete message; sent in order. It never ends the connection
  void send(std::string text) { send(std::make_shared<const std::string>(std::move(text))); }
  virtual void abort() = 0;  // at once
  virtual void close() = 0;  // closes after sending what is queued
  virtual bool isOpen() const = 0;
};

struct PeerHandlers {
  std::function<void(const std::shared_ptr<Peer>&)> connected;
  std::function<void(const std::shared_ptr<Peer>&, std::string_view bytes)> received;
  std::function<void(const std::shared_ptr<Peer>&)> disconnected;
};

}  // namespace backend
