#include "base/io/web_socket.h"

#include <atomic>
#include <boost/asio/connect.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/post.hpp>
#include <boost/asio/ssl/context.hpp>
#include <boost/asio/ssl/host_name_verification.hpp>
#include <boost/beast/core/buffers_to_string.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/core/tcp_stream.hpp>
#include <boost/beast/ssl.hpp>
#include <boost/beast/websocket.hpp>
#include <boost/beast/websocket/ssl.hpp>
#include <deque>
#include <mutex>
#include <optional>

#include "base/io/host.h"
#include "base/io/http.h"
#include "base/io/socket_loop.h"
#include "base/tasks/task.h"
#include "base/text/text.h"

namespace base {

namespace asio = boost::asio;
namespace beast = boost::beast;
namespace websocket = beast::websocket;
using asio::ip::tcp;
using Code = boost::system::error_code;

namespace {

struct Place {
  bool secure = false;
  std::string host, port, path;
};

Place parsePlace(const std::string& url) {
  Place place;
  place.secure = url.starts_with("wss://");
  if (!place.secure && !url.starts_with("ws://")) throw BadFormat("This is no web-socket address: " + url);
  if (url.find_first_of(std::string_view("\r\n \0", 4)) != std::string::npos)
    throw BadFormat("The address holds a blank or line break.");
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
  if (place.host.empty()) throw BadFormat("This address names no host: " + url);
  return place;
}

constexpr size_t kMostMessage = 64 << 20;

}  // namespace

// What does not depend on whether the line is encrypted. All but the marked members belong to the socket thread.
struct WebSocket::Line : std::enable_shared_from_this<Line> {
  Line(Place place, std::vector<std::string> protocols, WebSocketHandlers handlers)
      : place(std::move(place)), protocols(std::move(protocols)), handlers(std::move(handlers)) {}
  virtual ~Line() = default;

  const Place place;
  const std::vector<std::string> protocols;
  std::atomic<SocketState> state{SocketState::Connecting};
  std::recursive_mutex callLock;  // handlers run under it, so that `shut` can wait for the last; they may call us back
  WebSocketHandlers handlers;

  struct Message {
    std::string data;
    bool binary;
  };
  std::deque<Message> queue;

  virtual void connect(std::vector<tcp::endpoint> ends) = 0;
  virtual void writeFirst() = 0;
  virtual void close(uint16_t code, const std::string& reason) = 0;
  virtual void shut() = 0;

  template <class F>
  void run(F work) {
    asio::post(SocketLoop::get(), [self = shared_from_this(), work = std::move(work)]() mutable { work(*self); });
  }
  template <class F, class... A>
  void tell(F WebSocketHandlers::*which, A... args) {
    std::lock_guard guard(callLock);
    const F call = handlers.*which;  // a handler may end us
    try {
      if (call) call(std::move(args)...);
    } catch (...) {  // it must not end the thread of all connections
      unseenFaults().raiseEach(nullptr, std::current_exception());
    }
  }
  void ended(uint16_t code, std::string reason, bool clean) {
    if (state.exchange(SocketState::Closed) == SocketState::Closed) return;
    tell(&WebSocketHandlers::close, code, std::move(reason), clean);
  }
  void failed(const std::string& what) {
    if (state == SocketState::Closed) return;
    tell(&WebSocketHandlers::error, what);
    ended(1006, "", false);
  }
  void look() {
    const auto addresses = resolveHost(place.host);
    addresses.onEnd([addresses, self = shared_from_this()] {
      self->run([addresses](Line& line) {
        if (!addresses.done()) return line.failed(messageOf(addresses.errors().front()));
        std::vector<tcp::endpoint> ends;
        for (const auto& address : addresses.value()) {
          ends.emplace_back(asio::ip::make_address(address.text),
                            static_cast<unsigned short>(std::atoi(line.place.port.c_str())));
        }
        line.connect(std::move(ends));
      });
    });
  }
};

namespace {

// Made anew when another authority counts, or the old one would be trusted for ever.
std::shared_ptr<asio::ssl::context> trust() {
  static std::mutex lock;
  static std::shared_ptr<asio::ssl::context> context;
  static std::string madeFor;
  const std::string authority = trustedAuthority();
  const std::lock_guard guard(lock);
  if (context && madeFor == authority) return context;
  context = std::make_shared<asio::ssl::context>(asio::ssl::context::tls_client);
  context->set_default_verify_paths();
  context->set_verify_mode(asio::ssl::verify_peer);
  Code ignored;
  if (!authority.empty()) context->load_verify_file(authority, ignored);
  madeFor = authority;
  return context;
}

template <bool Secure>
class LineOver final : public WebSocket::Line {
 public:
  using Plain = beast::tcp_stream;
  using Stream = websocket::stream<std::conditional_t<Secure, beast::ssl_stream<Plain>, Plain>>;

  LineOver(Place place, std::vector<std::string> protocols, WebSocketHandlers handlers)
      : Line(std::move(place), std::move(protocols), std::move(handlers)), stream_(make()) {}

  void connect(std::vector<tcp::endpoint> ends) override {
    if (state == SocketState::Closed) return;
    auto& plain = beast::get_lowest_layer(stream_);
    plain.expires_after(std::chrono::seconds(30));
    plain.async_connect(ends, [self = own()](Code code, const tcp::endpoint&) {
      if (code) return self->failed(code.message());
      self->secure();
    });
  }

  void writeFirst() override {
    stream_.binary(queue.front().binary);
    stream_.async_write(asio::buffer(queue.front().data), [self = own()](Code code, size_t) {
      self->queue.pop_front();
      if (code) return self->failed(code.message());
      if (!self->queue.empty()) return self->writeFirst();
      if (self->farewell_) self->sendFarewell();
    });
  }

  void close(uint16_t code, const std::string& reason) override {
    const SocketState before = state;
    if (before == SocketState::Closed || before == SocketState::Closing) return;
    if (before == SocketState::Connecting) {
      shut();
      return ended(1006, "", false);
    }
    state = SocketState::Closing;
    farewell_.emplace(static_cast<websocket::close_code>(code), std::string(shortened(reason, 120).substr(0, 123)));
    if (queue.empty()) sendFarewell();  // else behind what was said before
  }

  void shut() override { beast::get_lowest_layer(stream_).close(); }

 private:
  std::shared_ptr<LineOver> own() { return std::static_pointer_cast<LineOver>(shared_from_this()); }
  static Stream make() {
    if constexpr (Secure) {
      return Stream(SocketLoop::get(), *trust());
    } else {
      return Stream(SocketLoop::get());
    }
  }

  void secure() {
    if constexpr (Secure) {
      auto& tls = stream_.next_layer();
      SSL_set_tlsext_host_name(tls.native_handle(), place.host.c_str());
      tls.set_verify_callback(asio::ssl::host_name_verification(place.host));
      tls.async_handshake(asio::ssl::stream_base::client, [self = own()](Code code) {
        if (code) return self->failed(code.message());
        self->greet();
      });
    } else {
      greet();
    }
  }

  void greet() {
    beast::get_lowest_layer(stream_).expires_never();
    stream_.set_option(websocket::stream_base::timeout::suggested(beast::role_type::client));
    stream_.read_message_max(kMostMessage);
    stream_.set_option(websocket::stream_base::decorator([this](websocket::request_type& request) {
      if (!protocols.empty()) request.set(beast::http::field::sec_websocket_protocol, join(protocols, ", "));
    }));
    const bool usual = place.port == (Secure ? "443" : "80");
    stream_.async_handshake(usual ? place.host : place.host + ":" + place.port, place.path, [self = own()](Code code) {
      if (code) return self->failed(code.message());
      if (self->state != SocketState::Connecting) return;
      self->state = SocketState::Open;
      self->tell(&WebSocketHandlers::open);
      self->read();
    });
  }

  void read() {
    stream_.async_read(buffer_, [self = own()](Code code, size_t) {
      if (code == websocket::error::closed) return self->farewell(true);
      if (code) return self->state == SocketState::Closing ? self->farewell(false) : self->failed(code.message());
      std::string data = beast::buffers_to_string(self->buffer_.data());
      self->buffer_.consume(self->buffer_.size());
      self->tell(&WebSocketHandlers::message, std::move(data), self->stream_.got_binary());
      self->read();
    });
  }

  void sendFarewell() {
    stream_.async_close(*std::exchange(farewell_, std::nullopt), [self = own()](Code code) { self->farewell(!code); });
  }

  // `came`: the other side has said farewell, too; it need not say why.
  void farewell(bool came) {
    const auto& reason = stream_.reason();
    const bool why = reason.code != websocket::close_code::none;
    ended(why    ? static_cast<uint16_t>(reason.code)
          : came ? uint16_t{1005}
                 : uint16_t{1006},
          std::string(reason.reason.data(), reason.reason.size()), why || came);
  }

  Stream stream_;
  beast::flat_buffer buffer_;
  std::optional<websocket::close_reason> farewell_;  // waits until the queue is empty
};

}  // namespace

WebSocket::WebSocket(const std::string& url, std::vector<std::string> protocols, WebSocketHandlers handlers) {
  Place place = parsePlace(url);
  if (place.secure) {
    line_ = std::make_shared<LineOver<true>>(std::move(place), std::move(protocols), std::move(handlers));
  } else {
    line_ = std::make_shared<LineOver<false>>(std::move(place), std::move(protocols), std::move(handlers));
  }
}

WebSocket::~WebSocket() { shut(); }

void WebSocket::connect() { line_->look(); }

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
  line_->run([](Line& line) { line.shut(); });
}

SocketState WebSocket::state() const { return line_->state; }

}  // namespace base
