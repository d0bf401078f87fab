#include "backend/front/web_socket.h"

#include "backend/front/queued_peer.h"

namespace backend {

using boost::asio::ip::tcp;
using Stream = base::WebSocketStream;

namespace {

constexpr size_t kMostMessage = 64 << 10;

class WebSocketTalker : public QueuedPeer, public std::enable_shared_from_this<WebSocketTalker> {
 public:
  WebSocketTalker(tcp::socket socket, std::shared_ptr<const TcpHandlers> handlers)
      : stream_(std::move(socket), kMostMessage), handlers_(std::move(handlers)) {}

  void begin(const std::shared_ptr<const Stream::Request>& request) {
    stream_.accept(request, [self = shared_from_this()](const Stream::Code& code) {
      if (code) return;
      self->open_ = true;
      self->handlers_->connected(self);
      self->read();
    });
  }
  void send(std::string bytes) override {
    if (bytes.ends_with('\n')) bytes.pop_back();  // each message is a line, without its line end
    QueuedPeer::send(std::move(bytes));
  }
  bool open() const override { return open_; }

 private:
  void read() {
    stream_.read([self = shared_from_this()](const Stream::Code& code, const std::string& line, bool) {
      if (code) return self->end();
      if (self->open_) self->handlers_->received(self, line + "\n");
      self->read();
    });
  }
  void write(const std::string& bytes) override {
    stream_.write(bytes, false, [self = shared_from_this()](const Stream::Code& code) { self->written(!!code); });
  }
  void end() override {
    if (!std::exchange(open_, false)) return;
    stream_.cut();
    handlers_->gone(shared_from_this());
  }

  Stream stream_;
  const std::shared_ptr<const TcpHandlers> handlers_;
  bool open_ = false;
};

}  // namespace

void talkOverWebSocket(tcp::socket socket, Stream::Request request, std::shared_ptr<const TcpHandlers> handlers) {
  std::make_shared<WebSocketTalker>(std::move(socket), std::move(handlers))
      ->begin(std::make_shared<const Stream::Request>(std::move(request)));
}

}  // namespace backend
