#include "backend/front/web_socket.h"

#include <boost/beast/core/buffers_to_string.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/websocket.hpp>

#include "backend/front/queued_peer.h"

namespace backend {

namespace asio = boost::asio;
namespace beast = boost::beast;
using Code = boost::system::error_code;
using HttpRequest = beast::http::request<beast::http::string_body>;

namespace {

class Talker : public QueuedPeer, public std::enable_shared_from_this<Talker> {
 public:
  Talker(asio::ip::tcp::socket socket, std::shared_ptr<const TcpHandlers> handlers)
      : stream_(std::move(socket)), handlers_(std::move(handlers)) {
    stream_.set_option(beast::websocket::stream_base::timeout::suggested(beast::role_type::server));
    stream_.read_message_max(64 << 10);
    stream_.text(true);
  }

  void begin(const std::shared_ptr<HttpRequest>& request) {
    stream_.async_accept(*request, [self = shared_from_this(), request](Code code) {
      if (code) return;
      self->open_ = true;
      self->handlers_->connected(self);
      self->read();
    });
  }
  void send(std::string bytes) override {
    if (bytes.ends_with('\n')) bytes.pop_back();  // each message is a line
    QueuedPeer::send(std::move(bytes));
  }
  bool open() const override { return open_; }

 private:
  void read() {
    stream_.async_read(in_, [self = shared_from_this()](Code code, size_t) {
      if (code) return self->end();
      const std::string line = beast::buffers_to_string(self->in_.data()) + "\n";
      self->in_.clear();
      if (self->open_) self->handlers_->received(self, line);
      self->read();
    });
  }
  void write(const std::string& bytes) override {
    stream_.async_write(asio::buffer(bytes), [self = shared_from_this()](Code code, size_t) { self->written(!!code); });
  }
  void end() override {
    if (!std::exchange(open_, false)) return;
    Code ignored;
    stream_.next_layer().shutdown(asio::ip::tcp::socket::shutdown_both, ignored);
    stream_.next_layer().close(ignored);
    handlers_->gone(shared_from_this());
  }

  beast::websocket::stream<asio::ip::tcp::socket> stream_;
  const std::shared_ptr<const TcpHandlers> handlers_;
  beast::flat_buffer in_;
  bool open_ = false;
};

}  // namespace

void talkOverWebSocket(asio::ip::tcp::socket socket, HttpRequest request, std::shared_ptr<const TcpHandlers> handlers) {
  std::make_shared<Talker>(std::move(socket), std::move(handlers))
      ->begin(std::make_shared<HttpRequest>(std::move(request)));
}

}  // namespace backend
