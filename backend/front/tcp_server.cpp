/*
 * Listens on the loopback address and passes the bytes of accepted connections to the handlers.
 * The shared state holds the acceptor, the handlers and the open lines; pending callbacks hold the
 * state, so it can outlive the server object. Opening and closing both run through the loop, where
 * the callbacks work on the same state without locks.
 */
#include "backend/front/tcp_server.h"

#include <sys/resource.h>

#include <array>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/write.hpp>
#include <set>

#include "backend/front/queued_peer.h"
#include "base/error/error.h"

namespace backend {

namespace asio = boost::asio;
using asio::ip::tcp;
using Code = boost::system::error_code;

// The limit for socket descriptors, which leaves some for files. If the process may open 1024,
// sockets must stay below 824; if it may open 256, half are kept back and the limit is 128. The
// cap makes even an unlimited value fit into an int.
int highestSocket() {
  constexpr rlim_t kForFiles = 200;
  rlimit limit{};
  ::getrlimit(RLIMIT_NOFILE, &limit);
  return static_cast<int>(std::min<rlim_t>(limit.rlim_cur - std::min(kForFiles, limit.rlim_cur / 2), 1 << 30));
}

struct TcpServer::State : std::enable_shared_from_this<State> {
  State(Loop& loop, TcpHandlers handlers) : loop(loop), handlers(std::move(handlers)), acceptor(loop.sockets()) {}

  class Line : public QueuedPeer, public std::enable_shared_from_this<Line> {
   public:
    Line(std::shared_ptr<State> server, tcp::socket socket) : server_(std::move(server)), socket_(std::move(socket)) {}

    void read() {
      socket_.async_read_some(asio::buffer(in_), [self = shared_from_this()](Code code, size_t count) {
        if (code) return self->end();
        // The handlers are checked before use, because `close` empties them while callbacks may
        // still be pending.
        if (self->server_->handlers.received) self->server_->handlers.received(self, {self->in_.data(), count});
        self->read();
      });
    }
    bool open() const override { return socket_.is_open(); }

    void end() override {
      if (!open()) return;
      Code ignored;
      socket_.shutdown(tcp::socket::shutdown_both, ignored);
      socket_.close(ignored);
      // The line holds the server and the server's set holds the line. Removing it here breaks
      // that cycle, without which neither would be freed.
      server_->lines.erase(shared_from_this());
      if (server_->handlers.gone) server_->handlers.gone(shared_from_this());
    }

   private:
    void write(const std::string& bytes) override {
      asio::async_write(socket_, asio::buffer(bytes),
                        [self = shared_from_this()](Code code, size_t) { self->written(!!code); });
    }
    std::shared_ptr<State> server_;
    tcp::socket socket_;
    std::array<char, 16384> in_;
  };

  Loop& loop;
  TcpHandlers handlers;
  tcp::acceptor acceptor;
  int port = 0;
  std::set<std::shared_ptr<Line>> lines;

  void listen(int wanted) {
    const tcp::endpoint place(asio::ip::address_v4::loopback(), static_cast<unsigned short>(wanted));
    acceptor.open(place.protocol());
    // Lets a restarted server bind the port while old connections on it are still timing out.
    acceptor.set_option(tcp::acceptor::reuse_address(true));
    acceptor.bind(place);
    acceptor.listen(256);
    // Asks for the actual port, as the system chooses one when `wanted` is 0.
    port = acceptor.local_endpoint().port();
    accept();
  }
  void accept() {
    acceptor.async_accept([self = shared_from_this()](Code code, tcp::socket socket) {
      // Closing the acceptor completes the pending accept with an error. Stopping here keeps that
      // from being taken for a lack of descriptors.
      if (!self->acceptor.is_open()) return;
      if (!code && socket.native_handle() >= highestSocket()) {
        // It closes itself.
      } else if (!code) {
        const auto line = std::make_shared<Line>(self, std::move(socket));
        self->lines.insert(line);
        if (self->handlers.connected) self->handlers.connected(line);
        line->read();
      } else {  // out of descriptors: let some go first
        // Accepting again at once would fail in the same way and keep the loop busy. The server
        // may be closed during the pause, hence the second check.
        return self->loop.after(0.05, [self] {
          if (self->acceptor.is_open()) self->accept();
        });
      }
      self->accept();
    });
  }
  void close() {
    Code ignored;
    acceptor.close(ignored);
    // Emptied before the lines end, so `gone` is not called for connections that the server itself
    // closes.
    handlers = {};
    // `end` removes its line from `lines`, which would invalidate the iteration. The copy also
    // keeps the lines alive meanwhile.
    const auto all = lines;
    for (const auto& line : all) line->end();
  }
};

TcpServer::TcpServer(Loop& loop, int port, TcpHandlers handlers)
    : loop_(loop), state_(std::make_shared<State>(loop, std::move(handlers))) {
  // The function refers to the constructor's arguments, so it must finish before `call` returns.
  // Failures to open, bind or listen leave as an `IoError` that names the port.
  loop_.call([&] {
    try {
      state_->listen(port);
    } catch (const boost::system::system_error& error) {
      throw base::IoError(base::IoKind::Denied,
                          "Cannot listen on port " + std::to_string(port) + ": " + error.code().message());
    }
  });
}

TcpServer::~TcpServer() {
  loop_.call([this] { state_->close(); });
}

int TcpServer::port() const { return state_->port; }

}  // namespace backend
