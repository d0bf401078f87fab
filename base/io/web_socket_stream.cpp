/*
 * Puts Beast's web-socket stream on a transport that is plain TCP or TLS, chosen when the stream
 * is made. Transport passes reads and writes on to whichever it holds and wraps their handlers in
 * a std::function, so the library sees one transport type and few handler types. A client goes
 * through connect, secure and handshake, a server starts from an accepted socket with accept;
 * reading, writing and closing are the same for both. One buffer serves all reads, so a read must
 * end before the next one starts.
 */
#include "base/io/web_socket_stream.h"

#include <boost/asio/ssl/context.hpp>
#include <boost/asio/ssl/host_name_verification.hpp>
#include <boost/beast/core/buffers_to_string.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/core/tcp_stream.hpp>
#include <boost/beast/ssl.hpp>
#include <boost/beast/websocket.hpp>
#include <boost/beast/websocket/ssl.hpp>
#include <mutex>
#include <variant>

#include "base/io/http.h"

namespace base {

namespace asio = boost::asio;
namespace beast = boost::beast;
namespace websocket = beast::websocket;
using asio::ip::tcp;
using Code = WebSocketStream::Code;

namespace {

// Rebuilt when the trusted authority changes, or the old one would stay trusted.
std::shared_ptr<asio::ssl::context> trustedContext() {
  static std::mutex lock;
  static std::shared_ptr<asio::ssl::context> context;
  static std::string contextAuthority;
  const std::string authority = trustedAuthority();
  const std::lock_guard guard(lock);
  // Connections made with an earlier context keep it alive through their own shared pointer.
  if (context && contextAuthority == authority) return context;
  context = std::make_shared<asio::ssl::context>(asio::ssl::context::tls_client);
  context->set_default_verify_paths();
  context->set_verify_mode(asio::ssl::verify_peer);
  Code ignored;
  if (!authority.empty()) context->load_verify_file(authority, ignored);
  contextAuthority = authority;
  return context;
}

using Plain = beast::tcp_stream;
using Secure = beast::ssl_stream<Plain>;
using TransferEnded = std::function<void(const Code&, size_t)>;

// A plain or an encrypted connection. The library's templates are instantiated for each type of connection and handler;
// one type for both halves that.
class Transport {
 public:
  using executor_type = Plain::executor_type;
  using next_layer_type = Plain;

  explicit Transport(Plain plain) : stream_(std::in_place_type<Plain>, std::move(plain)) {}
  Transport(asio::io_context& context, asio::ssl::context& trusted)
      : stream_(std::in_place_type<Secure>, context, trusted) {}

  Secure* secure() { return std::get_if<Secure>(&stream_); }
  // With Plain as the next layer, get_lowest_layer on the web-socket stream arrives at the TCP
  // stream in both cases, past the encryption. Timeouts and `abort` rely on that.
  Plain& next_layer() { return secure() ? beast::get_lowest_layer(*secure()) : std::get<Plain>(stream_); }
  const Plain& next_layer() const { return const_cast<Transport*>(this)->next_layer(); }
  executor_type get_executor() { return next_layer().get_executor(); }

  template <class Buffers, class Handler>
  void async_read_some(const Buffers& buffers, Handler&& handler) {
    move<asio::mutable_buffer>(buffers, shared<TransferEnded>(std::forward<Handler>(handler)));
  }
  template <class Buffers, class Handler>
  void async_write_some(const Buffers& buffers, Handler&& handler) {
    move<asio::const_buffer>(buffers, shared<TransferEnded>(std::forward<Handler>(handler)));
  }

  // std::function needs a copyable target, but the library's handlers may be movable only. The
  // copies made here share one handler through the pointer.
  template <class Function, class Handler>
  static Function shared(Handler&& handler) {
    return [kept = std::make_shared<std::decay_t<Handler>>(std::forward<Handler>(handler))](const auto&... results) {
      (*kept)(results...);
    };
  }

 private:
  // Copies pointers and sizes, not the bytes, so the memory must stay valid until `onEnd`. The
  // streams thus see one sequence type instead of many. `Buffer` also chooses the direction:
  // mutable buffers are read into, const ones written.
  template <class Buffer, class Buffers>
  void move(const Buffers& buffers, TransferEnded onEnd) {
    std::vector<Buffer> pieces(asio::buffer_sequence_begin(buffers), asio::buffer_sequence_end(buffers));
    if constexpr (std::is_same_v<Buffer, asio::mutable_buffer>) {
      std::visit([&](auto& stream) { stream.async_read_some(pieces, std::move(onEnd)); }, stream_);
    } else {
      std::visit([&](auto& stream) { stream.async_write_some(pieces, std::move(onEnd)); }, stream_);
    }
  }

  std::variant<Plain, Secure> stream_;
};

// Beast finds this overload by its argument types when a web socket ends. TLS has to end its own
// session first, plain TCP only the connection, so each goes to the library's version for it.
template <class Handler>
void async_teardown(beast::role_type role, Transport& transport, Handler&& handler) {
  const auto onEnd = Transport::shared<WebSocketStream::Ended>(std::forward<Handler>(handler));
  using websocket::async_teardown;
  if (transport.secure()) return async_teardown(role, *transport.secure(), onEnd);
  async_teardown(role, transport.next_layer(), onEnd);
}

}  // namespace

// Members are destroyed in reverse order, so the stream goes before the context it uses.
struct WebSocketStream::Parts {
  std::shared_ptr<asio::ssl::context> trusted;  // must live as long as the connection
  websocket::stream<Transport, false> stream;   // messages are small, so no compression
  beast::flat_buffer buffer;
};

WebSocketStream::WebSocketStream(asio::io_context& context, bool secure, size_t maxMessageBytes) {
  const auto trusted = secure ? trustedContext() : nullptr;
  parts_.reset(new Parts{trusted, secure ? websocket::stream<Transport, false>(context, *trusted)
                                         : websocket::stream<Transport, false>(Plain(context))});
  parts_->stream.set_option(websocket::stream_base::timeout::suggested(beast::role_type::client));
  parts_->stream.read_message_max(maxMessageBytes);
}

WebSocketStream::WebSocketStream(tcp::socket socket, size_t maxMessageBytes)
    : parts_(new Parts{nullptr, websocket::stream<Transport, false>(Plain(std::move(socket)))}) {
  // The suggested limits depend on the role: the server's also end connections that stay idle.
  parts_->stream.set_option(websocket::stream_base::timeout::suggested(beast::role_type::server));
  parts_->stream.read_message_max(maxMessageBytes);
}

WebSocketStream::~WebSocketStream() = default;

void WebSocketStream::connect(const std::vector<tcp::endpoint>& endpoints, Ended onEnd) {
  Plain& plain = beast::get_lowest_layer(parts_->stream);
  // `secure` does not renew the deadline, so connecting and the TLS handshake share these 30
  // seconds.
  plain.expires_after(std::chrono::seconds(30));
  plain.async_connect(endpoints, [onEnd = std::move(onEnd)](const Code& code, const tcp::endpoint&) { onEnd(code); });
}

void WebSocketStream::secure(const std::string& host, Ended onEnd) {
  Secure* transport = parts_->stream.next_layer().secure();
  // Without TLS the callback runs at once, inside this call.
  if (!transport) return onEnd({});
  SSL_set_tlsext_host_name(transport->native_handle(), host.c_str());
  // verify_peer alone checks the chain of signatures; this also requires the certificate to be for
  // this host.
  transport->set_verify_callback(asio::ssl::host_name_verification(host));
  transport->async_handshake(asio::ssl::stream_base::client, std::move(onEnd));
}

void WebSocketStream::handshake(const std::string& host, const std::string& path, const std::string& protocols,
                                Ended onEnd) {
  // The web-socket layer has its own timeouts. The deadline from `connect` would otherwise cut the
  // connection after 30 seconds.
  beast::get_lowest_layer(parts_->stream).expires_never();
  parts_->stream.set_option(websocket::stream_base::decorator([protocols](websocket::request_type& request) {
    if (!protocols.empty()) request.set(beast::http::field::sec_websocket_protocol, protocols);
  }));
  parts_->stream.async_handshake(host, path, std::move(onEnd));
}

void WebSocketStream::accept(const std::shared_ptr<const Request>& request, Ended onEnd) {
  // Holding the request in the callback keeps it alive until the answer has been sent.
  parts_->stream.async_accept(*request, Ended([request, onEnd = std::move(onEnd)](const Code& code) { onEnd(code); }));
}

void WebSocketStream::read(Read onEnd) {
  parts_->stream.async_read(parts_->buffer, TransferEnded([this, onEnd = std::move(onEnd)](const Code& code, size_t) {
                              if (code) return onEnd(code, {}, FrameKind::Text);
                              // The message is copied out and the buffer emptied before `onEnd`,
                              // which may start the next read; that one would otherwise append to
                              // this message.
                              std::string data = beast::buffers_to_string(parts_->buffer.data());
                              parts_->buffer.clear();
                              onEnd(code, std::move(data),
                                    parts_->stream.got_binary() ? FrameKind::Binary : FrameKind::Text);
                            }));
}

void WebSocketStream::write(std::string_view data, FrameKind kind, Ended onEnd) {
  // The setting stays for later messages, so it is made before each one.
  parts_->stream.binary(kind == FrameKind::Binary);
  parts_->stream.async_write(asio::buffer(data),
                             TransferEnded([onEnd = std::move(onEnd)](const Code& code, size_t) { onEnd(code); }));
}

void WebSocketStream::close(uint16_t code, const std::string& reason, Ended onEnd) {
  parts_->stream.async_close({static_cast<websocket::close_code>(code), reason}, std::move(onEnd));
}

// The socket may not be connected yet, so an error from the shutdown does not matter. Closing the
// stream cancels pending operations, whose callbacks then run with an error.
void WebSocketStream::abort() {
  Plain& plain = beast::get_lowest_layer(parts_->stream);
  Code ignored;
  plain.socket().shutdown(tcp::socket::shutdown_both, ignored);
  plain.close();
}

bool WebSocketStream::isNormalClose(const Code& code) { return code == websocket::error::closed; }

std::pair<uint16_t, std::string> WebSocketStream::reason() const {
  const auto& closeReason = parts_->stream.reason();
  return {static_cast<uint16_t>(closeReason.code), std::string(closeReason.reason.data(), closeReason.reason.size())};
}

}  // namespace base
