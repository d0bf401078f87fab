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

struct Place {
  bool secure = false;
  std::string host, port, path;
};

Place parsePlace(const std::string& url) {
  Place place;
  place.secure = url.starts_with("wss://");
  if (!place.secure && !url.starts_with("ws://")) throw BadFormat("This is not a WebSocket address: " + url);
  if (url.find_first_of(std::string_view("\r\n \0", 4)) != std::string::npos)
    throw BadFormat("The address contains a space, a line break or a null character.");
  const size_t begin = url.find("//") + 2;
  const size_t slash = std::min(url.find_first_of("/?", begin), url.size());
  place.host = url.substr(begin, slash - begin);
  place.path = slash < url.size() ? url.substr(slash) : "/";
  if (place.path[0] == '?') place.path.insert(0, "/");
  const size_t colon = place.host.find(':', place.host.starts_with('[') ? place.host.find(']') : 0);
  place.port = place.secure ? "443" : "80";
  if (colon != std::string::npos) {
    place.port = place.host.substr(colon + 1);
    place.host.resize(colon);
  }
  if (place.host.starts_with('[') && place.host.ends_with(']'))
    place.host = place.host.substr(1, place.host.size() - 2);
  if (place.host.empty()) throw BadFormat("This address has no host: " + url);
  return place;
}

constexpr size_t kMostMessageBytes = 64 << 20;

}  // namespace

// All but the marked members belong to the socket thread.
struct WebSocket::Line : std::enable_shared_from_this<Line> {
  Line(Place place, const std::vector<std::string>& protocols, WebSocketHandlers handlers)
      : place(std::move(place)),
        protocols(join(protocols, ", ")),
        handlers(std::move(handlers)),
        stream(SocketLoop::get(), this->place.secure, kMostMessageBytes) {}

  const Place place;
  const std::string protocols;
  std::atomic<SocketState> state{SocketState::Connecting};
  std::recursive_mutex callLock;  // held while handlers run, so that `shut` can wait for them; they may call us back
  WebSocketHandlers handlers;

  struct Message {
    std::string data;
    bool binary;
  };
  struct Farewell {
    uint16_t code;
    std::string reason;
  };
  std::deque<Message> queue;
  std::optional<Farewell> farewell;  // sent once the queue is empty
  WebSocketStream stream;

  template <class F>
  void run(F work) {
    asio::post(SocketLoop::get(), [self = shared_from_this(), work = std::move(work)]() mutable { work(*self); });
  }
  template <class F, class... A>
  void callHandler(F WebSocketHandlers::*which, A... args) {
    std::lock_guard guard(callLock);
    const F call = handlers.*which;  // a copy: the handler may destroy this object
    try {
      if (call) call(std::move(args)...);
    } catch (...) {  // it must not end the thread of all connections
      unseenFaults().raiseEach(nullptr, std::current_exception());
    }
  }
  void ended(uint16_t code, std::string reason, bool clean) {
    if (state.exchange(SocketState::Closed) == SocketState::Closed) return;
    callHandler(&WebSocketHandlers::close, code, std::move(reason), clean);
  }
  void failed(const std::string& what) {
    if (state == SocketState::Closed) return;
    callHandler(&WebSocketHandlers::error, what);
    ended(1006, "", false);
  }

  // Continues with the next step if this one succeeded.
  auto then(void (Line::*next)()) {
    return [self = shared_from_this(), next](const Code& code) {
      code ? self->failed(code.message()) : ((*self).*next)();
    };
  }

  void resolve() {
    const auto addresses = resolveHost(place.host);
    addresses.onEnd([addresses, self = shared_from_this()] {
      self->run([addresses](Line& line) {
        if (!addresses.done()) return line.failed(messageOf(addresses.errors().front()));
        if (line.state == SocketState::Closed) return;
        std::vector<tcp::endpoint> ends;
        for (const auto& address : addresses.value()) {
          ends.emplace_back(asio::ip::make_address(address.text),
                            static_cast<unsigned short>(std::atoi(line.place.port.c_str())));
        }
        line.stream.connect(ends, line.then(&Line::secure));
      });
    });
  }
  void secure() { stream.secure(place.host, then(&Line::greet)); }
  void greet() {
    const bool usual = place.port == (place.secure ? "443" : "80");
    stream.greet(usual ? place.host : place.host + ":" + place.port, place.path, protocols, then(&Line::open));
  }
  void open() {
    if (state != SocketState::Connecting) return;
    state = SocketState::Open;
    callHandler(&WebSocketHandlers::open);
    read();
  }

  void read() {
    stream.read([self = shared_from_this()](const Code& code, std::string data, bool binary) {
      if (WebSocketStream::isFarewell(code)) return self->parted(true);
      if (code) return self->state == SocketState::Closing ? self->parted(false) : self->failed(code.message());
      self->callHandler(&WebSocketHandlers::message, std::move(data), binary);
      self->read();
    });
  }

  void writeFirst() {
    stream.write(queue.front().data, queue.front().binary, [self = shared_from_this()](const Code& code) {
      self->queue.pop_front();
      if (code) return self->failed(code.message());
      if (!self->queue.empty()) return self->writeFirst();
      if (self->farewell) self->sendFarewell();
    });
  }

  void close(uint16_t code, const std::string& reason) {
    const SocketState before = state;
    if (before == SocketState::Closed || before == SocketState::Closing) return;
    if (before == SocketState::Connecting) {
      stream.cut();
      return ended(1006, "", false);
    }
    state = SocketState::Closing;
    farewell = Farewell{code, std::string(shortened(reason, 120).substr(0, 123))};
    if (queue.empty()) sendFarewell();  // else after the queued messages
  }
  void sendFarewell() {
    const Farewell said = *std::exchange(farewell, std::nullopt);
    stream.close(said.code, said.reason, [self = shared_from_this()](const Code& code) { self->parted(!code); });
  }

  // `came`: the other side closed too; it need not give a reason.
  void parted(bool came) {
    auto [code, reason] = stream.reason();
    const uint16_t silent = came ? 1005 : 1006;
    ended(code ? code : silent, std::move(reason), code || came);
  }
};

WebSocket::WebSocket(const std::string& url, std::vector<std::string> protocols, WebSocketHandlers handlers)
    : line_(std::make_shared<Line>(parsePlace(url), protocols, std::move(handlers))) {}

WebSocket::~WebSocket() { shut(); }

void WebSocket::connect() { line_->resolve(); }

void WebSocket::send(std::string data, bool binary) {
  line_->run([message = Line::Message{std::move(data), binary}](Line& line) mutable {
    if (line.state != SocketState::Open) return;
    line.queue.push_back(std::move(message));
    if (line.queue.size() == 1) line.writeFirst();
  });
}

void WebSocket::close(uint16_t code, std::string reason) {
  line_->run([code, reason = std::move(reason)](Line& line) { line.close(code, reason); });
}

void WebSocket::shut() {
  {
    std::lock_guard guard(line_->callLock);
    line_->handlers = {};
  }
  line_->state = SocketState::Closed;
  line_->run([](Line& line) { line.stream.cut(); });
}

SocketState WebSocket::state() const { return line_->state; }

}  // namespace base
