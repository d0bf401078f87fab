// Whole messages over one socket, for either of its ends: all of the library's web-socket code stands behind this face,
// as it takes long to compile. Heavy itself, so only for sources that serve sockets.
//
// Every call belongs to the thread of the socket's context. Who waits for an answer keeps the stream alive until then.
#pragma once

#include <boost/asio/ip/tcp.hpp>
#include <boost/beast/http/message.hpp>
#include <boost/beast/http/string_body.hpp>
#include <functional>
#include <memory>
#include <string>
#include <vector>

namespace base {

class WebSocketStream {
 public:
  using Code = boost::system::error_code;
  using Ended = std::function<void(const Code&)>;
  using Read = std::function<void(const Code&, std::string data, bool binary)>;
  using Request = boost::beast::http::request<boost::beast::http::string_body>;

  WebSocketStream(boost::asio::io_context& context, bool secure, size_t mostMessage);  // to a server
  WebSocketStream(boost::asio::ip::tcp::socket socket, size_t mostMessage);            // from a caller
  ~WebSocketStream();

  // ---- to a server: one after the other ----
  void connect(const std::vector<boost::asio::ip::tcp::endpoint>& ends, Ended ended);
  void secure(const std::string& host, Ended ended);  // checks that it is this host; an open line ends at once
  void greet(const std::string& host, const std::string& path, const std::string& protocols, Ended ended);

  // ---- from a caller, who asked for the change so ----
  void accept(const std::shared_ptr<const Request>& request, Ended ended);

  void read(Read ended);
  void write(const std::string& data, bool binary, Ended ended);  // one at a time; `data` stays until then
  void close(uint16_t code, const std::string& reason, Ended ended);
  void cut();  // without a farewell

  // Whether an error is the other side's farewell, and what it gave as its reason; 0 for none.
  static bool isFarewell(const Code& code);
  std::pair<uint16_t, std::string> reason() const;

 private:
  struct Parts;
  std::unique_ptr<Parts> parts_;
};

}  // namespace base
