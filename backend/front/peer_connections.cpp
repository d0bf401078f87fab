/*
 * Wraps a connected socket in a peer and reports its life to the handlers: connected, then
 * received bytes, then disconnected. A common base queues outgoing messages and has one write
 * under way at a time, while a TCP and a web socket class do the actual writing, reading and
 * ending. Pending operations hold a shared pointer to their peer, which keeps it alive without an
 * owner elsewhere. There are no locks, so calls must come from the thread that serves the socket.
 */
#include "backend/front/peer_connections.h"

#include <array>
#include <boost/asio/post.hpp>
#include <boost/asio/write.hpp>
#include <deque>

namespace backend {

namespace asio = boost::asio;
using asio::ip::tcp;
using Stream = base::WebSocketStream;
using Code = boost::system::error_code;

namespace {

// Queues what is sent; closes the connection if the other side does not read.
class QueuedPeer : public Peer, public std::enable_shared_from_this<QueuedPeer> {
 public:
  void send(Text text) final {
    if (!isOpen() || isClosing_) return;
    unsentBytes_ += text->size();
    out_.push_back(std::move(text));
    // The total includes the message now being written. With 200 KiB waiting, another 100 KiB make
    // 300 KiB, which is above the 256 KiB allowed, so the connection ends and the new message is
    // not written.
    if (unsentBytes_ > kMaxUnsentBytes) {
      // Closed later, as the caller is still using the connection.
      isClosing_ = true;
      asio::post(executor_, [self = shared_from_this()] { self->end(); });
    } else if (out_.size() == 1) {
      // Only a message that finds the queue empty starts a write here. `onWritten` starts the
      // later ones, so that two writes never mix their bytes on one connection.
      write(*out_.front());
    }
  }
  void close() override {
    isClosing_ = true;
    // With messages still queued, `onWritten` ends the connection after the last one.
    if (out_.empty()) end();
  }
  void abort() override { end(); }

 protected:
  using Handlers = std::shared_ptr<const PeerHandlers>;
  QueuedPeer(tcp::socket::executor_type executor, Handlers handlers)
      : handlers_(std::move(handlers)), executor_(std::move(executor)) {}

  virtual void write(const std::string& text) = 0;  // must call `onWritten` when done; `text` stays valid until then
  // Must do nothing when repeated: a failed read and a failed write may both call it for the same
  // connection.
  virtual void end() = 0;
  void onWritten(bool hasFailed) {
    // The message stays at the front until its write is done, as the write reads straight from its
    // text.
    unsentBytes_ -= out_.front()->size();
    out_.pop_front();
    if (hasFailed || (out_.empty() && isClosing_)) return end();
    if (!out_.empty()) write(*out_.front());
  }

  const Handlers handlers_;

 private:
  static constexpr size_t kMaxUnsentBytes = 256u << 10;

  const tcp::socket::executor_type executor_;
  std::deque<Text> out_;
  size_t unsentBytes_ = 0;
  bool isClosing_ = false;
};

class TcpPeer : public QueuedPeer {
 public:
  TcpPeer(tcp::socket socket, std::shared_ptr<const PeerHandlers> handlers)
      : QueuedPeer(socket.get_executor(), std::move(handlers)), socket_(std::move(socket)) {}

  void begin(std::string_view begin) {
    handlers_->connected(shared_from_this());
    // These bytes came first on the connection, so they are passed on before reading starts. The
    // view is valid only during the handler's call.
    if (!begin.empty()) handlers_->received(shared_from_this(), begin);
    read();
  }
  bool isOpen() const override { return socket_.is_open(); }

 private:
  void read() {
    socket_.async_read_some(asio::buffer(in_), [self = self()](Code code, size_t count) {
      if (code) return self->end();
      self->handlers_->received(self, {self->in_.data(), count});
      // Reading again reuses `in_`, so handlers must copy what they keep. If the handler has ended
      // the connection, this read fails on the closed socket and `end` returns at once.
      self->read();
    });
  }
  std::shared_ptr<TcpPeer> self() { return std::static_pointer_cast<TcpPeer>(shared_from_this()); }
  void write(const std::string& text) override {
    asio::async_write(socket_, asio::buffer(text), [self = self()](Code code, size_t) { self->onWritten(!!code); });
  }
  void end() override {
    if (!isOpen()) return;
    Code ignored;
    socket_.shutdown(tcp::socket::shutdown_both, ignored);
    socket_.close(ignored);
    // Comes after closing, so `isOpen` is already false and anything the handler sends is dropped.
    handlers_->disconnected(shared_from_this());
  }

  tcp::socket socket_;
  std::array<char, 2048> in_;
};

constexpr size_t kMaxMessageBytes = 4 << 10;

class WebSocketPeer : public QueuedPeer {
 public:
  WebSocketPeer(tcp::socket socket, std::shared_ptr<const PeerHandlers> handlers)
      : QueuedPeer(socket.get_executor(), std::move(handlers)), stream_(std::move(socket), kMaxMessageBytes) {}

  void begin(const std::shared_ptr<const Stream::Request>& request) {
    stream_.accept(request, [self = self()](const Stream::Code& code) {
      // A failed handshake is silent: the handlers have not seen this peer, so they get no
      // disconnected call either.
      if (code) return;
      self->isOpen_ = true;
      self->handlers_->connected(self);
      self->read();
    });
  }
  bool isOpen() const override { return isOpen_; }

 private:
  std::shared_ptr<WebSocketPeer> self() { return std::static_pointer_cast<WebSocketPeer>(shared_from_this()); }
  void read() {
    stream_.read([self = self()](const Stream::Code& code, const std::string& line, base::FrameKind) {
      if (code) return self->end();
      // The line end is put back, so "ping" reaches the handler as "ping\n". A read can still
      // complete after the peer has ended; its text is then dropped.
      if (self->isOpen_) self->handlers_->received(self, line + "\n");
      self->read();
    });
  }
  void write(const std::string& text) override {
    // Each message is a line, without its line end.
    const std::string_view line(text.data(), text.size() - text.ends_with('\n'));
    stream_.write(line, base::FrameKind::Text, [self = self()](const Stream::Code& code) { self->onWritten(!!code); });
  }
  void end() override {
    // Clearing the flag first makes a nested or second call return here, so the handlers hear of
    // the end once.
    if (!std::exchange(isOpen_, false)) return;
    stream_.abort();
    handlers_->disconnected(shared_from_this());
  }

  Stream stream_;
  bool isOpen_ = false;
};

}  // namespace

void serveTcpPeer(tcp::socket socket, std::shared_ptr<const PeerHandlers> handlers, std::string_view begin) {
  std::make_shared<TcpPeer>(std::move(socket), std::move(handlers))->begin(begin);
}

void serveWebSocketPeer(tcp::socket socket, Stream::Request request, std::shared_ptr<const PeerHandlers> handlers) {
  std::make_shared<WebSocketPeer>(std::move(socket), std::move(handlers))
      ->begin(std::make_shared<const Stream::Request>(std::move(request)));
}

}  // namespace backend
