/*
 * Carries the line protocol of `TcpHandlers` over a web socket. Once the upgrade is accepted, one
 * read at a time is pending; each message goes to `received` with a line end added, and a text to
 * be sent loses its own. The pending callbacks hold the connection, so no other owner is needed
 * while it is in use.
 */
#include "backend/front/web_socket.h"

#include "backend/front/queued_peer.h"

namespace backend {

using boost::asio::ip::tcp;
using Stream = base::WebSocketStream;

namespace {

constexpr size_t kMostMessage = 4 << 10;

class WebSocketTalker : public QueuedPeer {
 public:
  WebSocketTalker(tcp::socket socket, std::shared_ptr<const TcpHandlers> handlers)
      : QueuedPeer(socket.get_executor(), std::move(handlers)), stream_(std::move(socket), kMostMessage) {}

  void begin(const std::shared_ptr<const Stream::Request>& request) {
    // A failed upgrade ends here without `gone`, since `connected` was never called.
    stream_.accept(request, [self = self()](const Stream::Code& code) {
      if (code) return;
      // Set first, so that `connected` already sees an open peer.
      self->open_ = true;
      self->handlers_->connected(self);
      self->read();
    });
  }
  bool open() const override { return open_; }

 private:
  std::shared_ptr<WebSocketTalker> self() { return std::static_pointer_cast<WebSocketTalker>(shared_from_this()); }
  void read() {
    stream_.read([self = self()](const Stream::Code& code, const std::string& line, bool) {
      if (code) return self->end();
      // A message that still arrives after `end` is dropped.
      if (self->open_) self->handlers_->received(self, line + "\n");
      self->read();
    });
  }
  void write(const std::string& text) override {
    // Each message is a line, without its line end.
    const std::string_view line(text.data(), text.size() - text.ends_with('\n'));
    stream_.write(line, false, [self = self()](const Stream::Code& code) { self->written(!!code); });
  }
  void end() override {
    // May be called repeatedly: the exchange lets `gone` run once, and not at all before
    // `connected`.
    if (!std::exchange(open_, false)) return;
    stream_.cut();
    handlers_->gone(shared_from_this());
  }

  Stream stream_;
  bool open_ = false;
};

}  // namespace

void talkOverWebSocket(tcp::socket socket, Stream::Request request, std::shared_ptr<const TcpHandlers> handlers) {
  std::make_shared<WebSocketTalker>(std::move(socket), std::move(handlers))
      ->begin(std::make_shared<const Stream::Request>(std::move(request)));
}

}  // namespace backend
