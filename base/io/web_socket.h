// A web-socket client. Its calls may come from any thread; its handlers run on the socket thread, and no longer
// once it is destroyed.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace base {

enum class SocketState : uint16_t { Connecting, Open, Closing, Closed };

enum class FrameKind : uint8_t { Text, Binary };

struct WebSocketHandlers {
  std::function<void()> open;
  std::function<void(std::string data, FrameKind kind)> message;
  std::function<void(uint16_t code, std::string reason, bool clean)> close;  // once, whatever ended the connection
  std::function<void(std::string message)> error;                            // `close` follows
};

class WebSocket {
 public:
  // "ws://host:port/path", or wss with a verified certificate. Throws BadFormat for anything else.
  WebSocket(const std::string& url, std::vector<std::string> protocols, WebSocketHandlers handlers);
  ~WebSocket();  // closes normally, after sending what is queued
  WebSocket(const WebSocket&) = delete;

  void connect();
  void send(std::string data, FrameKind kind);  // dropped unless open
  void close(uint16_t code, std::string reason);
  SocketState state() const;

  struct Connection;

 private:
  std::shared_ptr<Connection> connection_;
};

}  // namespace base
