// One TCP connection. Tasks complete on the socket thread: use `onEnd` to stay there, or co_await to continue on your
// own thread.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "base/tasks/task.h"

namespace base {

class TcpClient {
 public:
  enum class Send : uint8_t { Buffered, AtOnce };  // whether small writes may wait to share a packet
  explicit TcpClient(Send send = Send::Buffered);
  ~TcpClient();  // closes
  TcpClient(const TcpClient&) = delete;

  static bool isPort(int port) { return port >= 0 && port <= 65535; }
  Task<> connect(std::string host, int port);  // faults with an IoError
  Task<std::string> read(size_t maxBytes);     // one at a time; empty: the other side has closed
  Task<> write(std::string bytes);             // buffers are written whole, in order
  bool connected() const;
  void close();  // after sending what was written; pending reads end without an error, with no bytes

  struct State;

 private:
  std::shared_ptr<State> state_;
};

}  // namespace base
