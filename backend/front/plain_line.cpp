/*
 * Runs a plain TCP connection for a set of handlers, with sending and its limit left to the queue
 * in the base class. Reading is a chain: each completed read passes its bytes on and starts the
 * next, until an error ends the connection. The callbacks' shared pointers keep the object alive.
 */
#include "backend/front/plain_line.h"

#include <array>
#include <boost/asio/write.hpp>

#include "backend/front/queued_peer.h"

namespace backend {

namespace asio = boost::asio;
using asio::ip::tcp;
using Code = boost::system::error_code;

namespace {

class PlainTalker : public QueuedPeer {
 public:
  PlainTalker(tcp::socket socket, std::shared_ptr<const TcpHandlers> handlers)
      : QueuedPeer(socket.get_executor(), std::move(handlers)), socket_(std::move(socket)) {}

  void begin(std::string_view begin) {
    handlers_->connected(shared_from_this());
    if (!begin.empty()) handlers_->received(shared_from_this(), begin);
    read();
  }
  bool open() const override { return socket_.is_open(); }

 private:
  void read() {
    socket_.async_read_some(asio::buffer(in_), [self = self()](Code code, size_t count) {
      if (code) return self->end();
      // The pieces are as the network delivers them, at most 2048 bytes, so a message may be split
      // or joined with others. The view points into `in_`, which the next read overwrites.
      self->handlers_->received(self, {self->in_.data(), count});
      self->read();
    });
  }
  std::shared_ptr<PlainTalker> self() { return std::static_pointer_cast<PlainTalker>(shared_from_this()); }
  void write(const std::string& text) override {
    asio::async_write(socket_, asio::buffer(text), [self = self()](Code code, size_t) { self->written(!!code); });
  }
  void end() override {
    // The open socket serves as the flag that `gone` is still due, so it is called once.
    if (!open()) return;
    Code ignored;
    socket_.shutdown(tcp::socket::shutdown_both, ignored);
    socket_.close(ignored);
    handlers_->gone(shared_from_this());
  }

  tcp::socket socket_;
  std::array<char, 2048> in_;
};

}  // namespace

void talkOverTcp(tcp::socket socket, std::shared_ptr<const TcpHandlers> handlers, std::string_view begin) {
  std::make_shared<PlainTalker>(std::move(socket), std::move(handlers))->begin(begin);
}

}  // namespace backend
