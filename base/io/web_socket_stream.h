// Whole messages over one socket, for client and server. It hides all of the library's web-socket code, which is slow
// to compile. Its own includes are heavy too, so include it only in sources that handle sockets.
//
// Make every call on the thread of the socket's context, and keep the stream alive until its callback has run.
#pragma once

#include <boost/asio/ip/tcp.hpp>
#include <boost/beast/http/message.hpp>
#include <boost/beast/http/string_body.hpp>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/io/web_socket.h"

namespace base {

class WebSocketStream {
 public:
  using Code = boost::system::error_code;
  using Ended = std::function<void(const Code&)>;
  using Read = std::function<void(const Code&, std::string data, FrameKind kind)>;
  using Request = boost::beast::http::request<boost::beast::http::string_body>;

  WebSocketStream(boost::asio::io_context& context, bool secure, size_t maxMessageBytes);  // client side
  WebSocketStream(boost::asio::ip::tcp::socket socket, size_t maxMessageBytes);            // accepted by a server
  ~WebSocketStream();

  // ---- client: call these in order ----
  void connect(const std::vector<boost::asio::ip::tcp::endpoint>& endpoints, Ended onEnd);
  void secure(const std::string& host, Ended onEnd);  // verifies the certificate; does nothing on a plain connection
  void handshake(const std::string& host, const std::string& path, const std::string& protocols, Ended onEnd);

  // ---- server: answers the client's upgrade request ----
  void accept(const std::shared_ptr<const Request>& request, Ended onEnd);

  void read(Read onEnd);
  void write(std::string_view data, FrameKind kind, Ended onEnd);  // one at a time; keep `data` until it has ended
  void close(uint16_t code, const std::string& reason, Ended onEnd);
  void abort();  // closes without a handshake

  // Whether an error is the other side's normal close, and its close code; 0 if none was given.
  static bool isNormalClose(const Code& code);
  std::pair<uint16_t, std::string> reason() const;

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}  // namespace base
