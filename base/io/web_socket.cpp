/*
 * Runs a client web socket as a chain of callbacks on the socket thread. Calls from other threads
 * are posted there by `run`, so the queue and the stream need no lock. Connecting goes through
 * resolve, secure, handshake and open, each started when the step before has succeeded; after that
 * a read loop and a write queue run side by side. Pending callbacks share ownership of the
 * Connection, which can therefore outlive its WebSocket. The end is reported in `finish`, whatever
 * caused it.
 */
#include "base/io/web_socket.h"

#include <atomic>
#include <boost/asio/post.hpp>
#include <deque>
#include <mutex>
#include <optional>

#include "base/io/host.h"
#include "base/io/socket_loop.h"
#include "base/io/web_socket_stream.h"
#include "base/tasks/task.h"
#include "base/text/text.h"

namespace base {

namespace asio = boost::asio;
using asio::ip::tcp;
using Code = WebSocketStream::Code;

namespace {

struct ServerUrl {
  bool isSecure = false;
  std::string host, port, path;
};

ServerUrl parseUrl(const std::string& url) {
  ServerUrl server;
  server.isSecure = url.starts_with("wss://");
  if (!server.isSecure && !url.starts_with("ws://")) throw BadFormat("This is not a WebSocket address: " + url);
  if (url.find_first_of(std::string_view("\r\n \0", 4)) != std::string::npos)
    throw BadFormat("The address contains a space, a line break or a null character.");
  const size_t begin = url.find("//") + 2;
  const size_t slash = std::min(url.find_first_of("/?", begin), url.size());
  server.host = url.substr(begin, slash - begin);
  server.path = slash < url.size() ? url.substr(slash) : "/";
  if (server.path[0] == '?') server.path.insert(0, "/");
  // The colons inside a bracketed IPv6 address do not separate a port, so the search starts at the
  // closing bracket.
  const size_t colon = server.host.find(':', server.host.starts_with('[') ? server.host.find(']') : 0);
  server.port = server.isSecure ? "443" : "80";
  if (colon != std::string::npos) {
    server.port = server.host.substr(colon + 1);
    server.host.resize(colon);
  }
  if (server.host.starts_with('[') && server.host.ends_with(']'))
    server.host = server.host.substr(1, server.host.size() - 2);
  if (server.host.empty()) throw BadFormat("This address has no host: " + url);
  return server;
}

constexpr size_t kMaxMessageBytes = 64 << 20;

}  // namespace

// All but the marked members belong to the socket thread.
struct WebSocket::Connection : std::enable_shared_from_this<Connection> {
  Connection(ServerUrl server, const std::vector<std::string>& protocols, WebSocketHandlers handlers)
      : server(std::move(server)),
        protocols(join(protocols, ", ")),
        handlers(std::move(handlers)),
        stream(SocketLoop::get(), this->server.isSecure, kMaxMessageBytes) {}

  const ServerUrl server;
  const std::string protocols;
  std::atomic<SocketState> state{SocketState::Connecting};
  std::recursive_mutex callLock;  // held while handlers run, so that the destructor waits; they may call us back
  WebSocketHandlers handlers;

  struct Message {
    std::string data;
    FrameKind kind;
  };
  struct CloseNotice {
    uint16_t code;
    std::string reason;
  };
  // The first message is the one being written. It stays here until that has ended, since the
  // stream reads its bytes; appending to a deque leaves it in place.
  std::deque<Message> queue;
  std::optional<CloseNotice> closeNotice;  // sent once the queue is empty
  WebSocketStream stream;

  template <class F>
  void run(F work) {
    asio::post(SocketLoop::get(), [self = shared_from_this(), work = std::move(work)]() mutable { work(*self); });
  }
  // The destructor empties `handlers` under the same lock, so a call either ends before that or
  // finds no function and is skipped.
  template <class F, class... A>
  void callHandler(F WebSocketHandlers::*which, A... args) {
    std::lock_guard guard(callLock);
    const F call = handlers.*which;  // a copy: the handler may destroy this object
    try {
      if (call) call(std::move(args)...);
    } catch (...) {  // it must not end the thread of all connections
      unseenFaults().raiseGuarded(nullptr, std::current_exception());
    }
  }
  // The first caller wins, as the read loop and the callback of `stream.close` may both arrive
  // here. `state` is already Closed when the handler looks at it.
  void finish(uint16_t code, std::string reason, bool isClean) {
    if (state.exchange(SocketState::Closed) == SocketState::Closed) return;
    callHandler(&WebSocketHandlers::close, code, std::move(reason), isClean);
  }
  void finishAbnormally() { finish(1006, "", false); }
  // After an abort the cancelled operation still reports an error; the state is Closed by then, so
  // no handler hears of it.
  void failed(const std::string& message) {
    if (state == SocketState::Closed) return;
    callHandler(&WebSocketHandlers::error, message);
    finishAbnormally();
  }

  // Continues with the next step if this one succeeded.
  auto then(void (Connection::*next)()) {
    return [self = shared_from_this(), next](const Code& code) {
      if (code) return self->failed(code.message());
      ((*self).*next)();
    };
  }

  void resolve() {
    const auto addresses = resolveHost(server.host);
    addresses.onEnd([addresses, self = shared_from_this()] {
      self->run([addresses](Connection& connection) {
        if (!addresses.succeeded()) return connection.failed(messageOf(addresses.errors().front()));
        // The connection may have been closed during the lookup, and then no socket must be
        // opened.
        if (connection.state == SocketState::Closed) return;
        std::vector<tcp::endpoint> endpoints;
        for (const auto& address : addresses.value()) {
          endpoints.emplace_back(asio::ip::make_address(address.text),
                                 static_cast<unsigned short>(std::atoi(connection.server.port.c_str())));
        }
        connection.stream.connect(endpoints, connection.then(&Connection::secure));
      });
    });
  }
  void secure() { stream.secure(server.host, then(&Connection::handshake)); }
  void handshake() {
    // The Host header names the port only if it is not the scheme's own: "example.org" for wss on
    // 443, "example.org:8443" on 8443.
    const bool isUsualPort = server.port == (server.isSecure ? "443" : "80");
    stream.handshake(isUsualPort ? server.host : server.host + ":" + server.port, server.path, protocols,
                     then(&Connection::open));
  }
  void open() {
    if (state != SocketState::Connecting) return;
    state = SocketState::Open;
    callHandler(&WebSocketHandlers::open);
    read();
  }

  void read() {
    stream.read([self = shared_from_this()](const Code& code, std::string data, FrameKind kind) {
      if (WebSocketStream::isNormalClose(code)) return self->closeFinished(Peer::Closed);
      // While closing, an error only means that the other side has gone, so the error handler is
      // not called.
      if (code)
        return self->state == SocketState::Closing ? self->closeFinished(Peer::Gone) : self->failed(code.message());
      self->callHandler(&WebSocketHandlers::message, std::move(data), kind);
      self->read();
    });
  }

  void writeFirst() {
    stream.write(queue.front().data, queue.front().kind, [self = shared_from_this()](const Code& code) {
      self->queue.pop_front();
      if (code) return self->failed(code.message());
      if (!self->queue.empty()) return self->writeFirst();
      if (self->closeNotice) self->sendCloseNotice();
    });
  }

  void close(uint16_t code, const std::string& reason) {
    const SocketState before = state;
    if (before == SocketState::Closed || before == SocketState::Closing) return;
    if (before == SocketState::Connecting) {
      abort();
      return finishAbnormally();
    }
    state = SocketState::Closing;
    // A close frame holds 125 bytes, two of them for the code. If a two-byte character lies at
    // bytes 122 and 123, a cut at 123 would split it, so the size goes back to 122.
    size_t size = std::min<size_t>(reason.size(), 123);
    while (size < reason.size() && (reason[size] & 0xC0) == 0x80) --size;  // no part of a character
    closeNotice = CloseNotice{code, reason.substr(0, size)};
    if (queue.empty()) return sendCloseNotice();  // else after the queued messages
    limitClosing(shared_from_this());
  }
  void abort() { stream.abort(); }
  void sendCloseNotice() {
    const CloseNotice notice = *std::exchange(closeNotice, std::nullopt);
    stream.close(notice.code, notice.reason, [self = shared_from_this()](const Code& code) {
      self->closeFinished(code ? Peer::Gone : Peer::Closed);
    });
  }

  enum class Peer : uint8_t { Closed, Gone };  // whether the other side closed too; it need not give a reason
  // Without a code from the other side, an empty close frame gives 1005 and counts as clean, while
  // a lost connection gives 1006 and does not.
  void closeFinished(Peer peer) {
    auto [code, reason] = stream.reason();
    const uint16_t codeWithoutReason = peer == Peer::Closed ? 1005 : 1006;
    finish(code ? code : codeWithoutReason, std::move(reason), code || peer == Peer::Closed);
  }
};

WebSocket::WebSocket(const std::string& url, std::vector<std::string> protocols, WebSocketHandlers handlers)
    : connection_(std::make_shared<Connection>(parseUrl(url), protocols, std::move(handlers))) {}

// Waits for a handler running on the socket thread, unless that handler itself destroys the
// object: the lock is recursive. The closing is only posted, so nothing here waits for the
// network.
WebSocket::~WebSocket() {
  {
    std::lock_guard guard(connection_->callLock);
    connection_->handlers = {};
  }
  close(1000, "");
}

void WebSocket::connect() { connection_->resolve(); }

void WebSocket::send(std::string data, FrameKind kind) {
  connection_->run([message = Connection::Message{std::move(data), kind}](Connection& connection) mutable {
    // Checked on the socket thread, not at the call: a message whose turn comes before the opening
    // has finished is dropped.
    if (connection.state != SocketState::Open) return;
    connection.queue.push_back(std::move(message));
    // A size of one means that no write was under way; otherwise `writeFirst` gets to this message
    // by itself.
    if (connection.queue.size() == 1) connection.writeFirst();
  });
}

void WebSocket::close(uint16_t code, std::string reason) {
  connection_->run([code, reason = std::move(reason)](Connection& connection) { connection.close(code, reason); });
}

SocketState WebSocket::state() const { return connection_->state; }

}  // namespace base
