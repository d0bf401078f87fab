/*
 * Accepts connections on the loopback address and passes their events to the given handlers. The
 * work is done by a shared State: one pending accept renews itself, and a set keeps the peers so
 * that closing can abort them. Listening and closing both run through the loop's `call`, and the
 * lambdas there use the caller's variables, so they must finish before it returns.
 */
#include "tests/kit/tcp_server.h"

#include <boost/asio/ip/tcp.hpp>
#include <set>

#include "backend/front/peer_connections.h"
#include "base/error/error.h"

namespace kit {

using boost::asio::ip::tcp;
using Code = boost::system::error_code;
using PeerPtr = std::shared_ptr<backend::Peer>;

// Must be owned by a shared_ptr: accept calls shared_from_this, and a pending accept can keep it
// beyond the TcpServer.
struct TcpServer::State : std::enable_shared_from_this<State> {
  State(backend::Loop& loop, backend::PeerHandlers peerHandlers)
      : handlers(std::move(peerHandlers)), acceptor(loop.sockets()) {}

  backend::PeerHandlers handlers;
  tcp::acceptor acceptor;
  int port = 0;
  std::set<PeerPtr> peers;

  void listen(int wantedPort) {
    const tcp::endpoint endpoint(boost::asio::ip::address_v4::loopback(), static_cast<unsigned short>(wantedPort));
    acceptor.open(endpoint.protocol());
    // Lets a port be bound again while old connections of an earlier server still linger.
    acceptor.set_option(tcp::acceptor::reuse_address(true));
    acceptor.bind(endpoint);
    acceptor.listen(256);
    // With port 0 the system picks a free one, so the real number is read back.
    port = acceptor.local_endpoint().port();
    accept();
  }
  // The handlers don't keep this alive.
  std::shared_ptr<const backend::PeerHandlers> weakHandlers() {
    // State holds the peers, and they are served with these handlers; a strong pointer here could
    // close a ring. Each event locks State just for its own call, and is dropped once State is
    // gone.
    const auto ifAlive = [weak = weak_from_this()](auto handler) {
      return [weak, handler](const PeerPtr& peer, const auto&... bytes) {
        if (const auto self = weak.lock()) handler(*self, peer, bytes...);
      };
    };
    return std::make_shared<const backend::PeerHandlers>(
        backend::PeerHandlers{ifAlive([](State& self, const PeerPtr& peer) {
                                self.peers.insert(peer);
                                if (self.handlers.connected) self.handlers.connected(peer);
                              }),
                              ifAlive([](State& self, const PeerPtr& peer, std::string_view bytes) {
                                if (self.handlers.received) self.handlers.received(peer, bytes);
                              }),
                              ifAlive([](State& self, const PeerPtr& peer) {
                                self.peers.erase(peer);
                                if (self.handlers.disconnected) self.handlers.disconnected(peer);
                              })});
  }
  void accept() {
    acceptor.async_accept([self = shared_from_this()](Code code, tcp::socket socket) {
      // Closing the acceptor ends the pending accept with an error. Returning here starts no new
      // one and lets go of State; after other errors accepting goes on.
      if (!self->acceptor.is_open()) return;
      if (!code) backend::serveTcpPeer(std::move(socket), self->weakHandlers());
      self->accept();
    });
  }
  void close() {
    // The overload with a code does not throw, which matters as the destructor leads here.
    Code ignored;
    acceptor.close(ignored);
    // Emptied before the aborts, so that a disconnect they cause no longer reaches the owner's
    // handlers.
    handlers = {};
    // Loops over a copy, as a disconnect erases its peer from the set.
    for (const PeerPtr& line : std::set(peers)) line->abort();
  }
};

TcpServer::TcpServer(backend::Loop& loop, int port, backend::PeerHandlers handlers)
    : loop_(loop), state_(std::make_shared<State>(loop, std::move(handlers))) {
  loop_.call([&] {
    try {
      state_->listen(port);
    } catch (const boost::system::system_error& error) {
      // Tests get the project's own error, with the port in it, for example when the port is
      // taken.
      throw base::IoError(base::IoKind::Denied,
                          "Cannot listen on port " + std::to_string(port) + ": " + error.code().message());
    }
  });
}

TcpServer::~TcpServer() {
  loop_.call([this] { state_->close(); });
}

int TcpServer::port() const { return state_->port; }

}  // namespace kit
