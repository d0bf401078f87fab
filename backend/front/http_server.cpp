#include "backend/front/http_server.h"

#include <algorithm>
#include <boost/asio/awaitable.hpp>
#include <boost/asio/co_spawn.hpp>
#include <boost/asio/detached.hpp>
#include <boost/asio/ip/tcp.hpp>
#include <boost/asio/redirect_error.hpp>
#include <boost/asio/steady_timer.hpp>
#include <boost/asio/use_awaitable.hpp>
#include <boost/asio/write.hpp>
#include <boost/beast/core/flat_buffer.hpp>
#include <boost/beast/core/tcp_stream.hpp>
#include <boost/beast/http.hpp>
#include <boost/beast/websocket/rfc6455.hpp>
#include <limits>
#include <list>

#include "backend/front/caller.h"
#include "backend/front/peer_connections.h"
#include "backend/front/report.h"
#include "backend/front/responses.h"
#include "base/data/compress.h"
#include "base/io/idle.h"
#include "base/io/stream.h"
#include "base/tasks/clock.h"
#include "base/text/text.h"

namespace backend {

namespace asio = boost::asio;
namespace http = boost::beast::http;
using asio::ip::tcp;
using Code = boost::system::error_code;
template <class T = void>
using Awaitable = asio::awaitable<T>;
using Parser = http::request_parser<http::string_body>;

namespace {

constexpr size_t kMaxHeadBytes = 8u << 10, kReadPieceBytes = 64u << 10;
constexpr size_t kFilePieceBytes = 64u << 10;  // files are sent in pieces of this size
constexpr double kPieceSeconds = 60;           // the client has this long to read each piece
constexpr double kClientCloseSeconds = 5;      // and this long to close the connection after the last one
constexpr std::string_view kContinueResponse = "HTTP/1.1 100 Continue\r\n\r\n";

struct Session {
  explicit Session(tcp::socket socket) : stream(std::move(socket)) {}
  void setTimeout(double seconds) {  // or the connection is closed, and what waits for it throws
    stream.expires_after(std::chrono::milliseconds(static_cast<int64_t>(seconds * 1000)));
  }
  boost::beast::tcp_stream stream;
  boost::beast::flat_buffer buffer{kReadPieceBytes};
  bool isGuest = true;  // until it has made a call that was admitted
  bool isFromOwnUser = false;
};
using Sessions = std::list<std::shared_ptr<Session>>;

std::string text(boost::beast::string_view view) { return {view.data(), view.size()}; }

Request requestOf(const Parser::value_type& head) {
  Request request{.method = text(head.method_string()), .path = text(head.target())};
  for (const auto& field : head) request.headers.emplace_back(text(field.name_string()), text(field.value()));
  request.path.resize(std::min(request.path.find('?'), request.path.size()));
  request.path.erase(0, request.path.find_first_not_of('/'));
  return request;
}

std::string headOf(const Response& response, bool keepsOpen) {
  std::string out = "HTTP/1.1 " + std::to_string(response.status) + " " +
                    text(http::obsolete_reason(static_cast<http::status>(response.status)));
  out += "\r\nContent-Type: " + response.type + "\r\nContent-Length: " + std::to_string(response.size());
  for (const auto& [name, value] : response.headers) {
    out += "\r\n" + name + ": ";
    for (const char c : value) out += c == '\r' || c == '\n' || c == '\0' ? ' ' : c;  // values may hold players' texts
  }
  // HTTP/1.0 clients need an explicit header, or they wait for the connection to close.
  return out + (keepsOpen ? "\r\nConnection: keep-alive\r\n\r\n" : "\r\nConnection: close\r\n\r\n");
}

// Appends bytes of the response's body. The file may have become shorter meanwhile.
void append(std::string& out, const Response& response, size_t from, size_t count) {
  if (!response.file) {
    out.append(response.body, from, count);
    return;
  }
  base::FileStream stream(response.file->path, base::FileOpen::Read);
  stream.seek(static_cast<int64_t>(response.file->from + from));
  size_t offset = out.size();
  out.resize(offset + count);
  for (size_t bytesRead; offset < out.size(); offset += bytesRead) {
    if ((bytesRead = stream.read(out.data() + offset, out.size() - offset)) == 0)
      throw base::BadFormat("The file has changed.");
  }
}

Awaitable<> pause(double seconds) {
  asio::steady_timer timer(co_await asio::this_coro::executor,
                           std::chrono::microseconds(static_cast<int64_t>(seconds * 1e6)));
  co_await timer.async_wait(asio::use_awaitable);
}

// Reads and drops everything, until the client closes the connection or time is up.
Awaitable<> discard(Session& session) {
  for (Code code; !code;) {
    session.buffer.clear();  // what was read together with the head may fill it
    co_await session.stream.async_read_some(session.buffer.prepare(kReadPieceBytes),
                                            asio::redirect_error(asio::use_awaitable, code));
  }
}

// False: the connection is over.
Awaitable<bool> send(Session& session, Response response, bool keepsOpen, bool hasBody) {
  const Delivery delivery = response.delivery;
  const size_t size = std::min(hasBody ? response.size() : 0, delivery.cutAfter.value_or(response.size()));
  const size_t piece = delivery.pieceBytes ? delivery.pieceBytes
                       : response.file     ? kFilePieceBytes
                                           : std::max<size_t>(size, 1);
  std::string out = headOf(response, keepsOpen);
  for (size_t offset = 0;; offset += piece, out.clear()) {
    append(out, response, offset, std::min(piece, size - offset));
    session.setTimeout(kPieceSeconds);
    co_await asio::async_write(session.stream, asio::buffer(out), asio::use_awaitable);
    if (offset + piece >= size) break;
    if (delivery.pieceSeconds > 0) co_await pause(delivery.pieceSeconds);
  }
  if (keepsOpen && !delivery.cutAfter) co_return true;
  // Closing while the client is still sending would reset the connection, and the response would be lost.
  session.stream.socket().shutdown(tcp::socket::shutdown_send);
  session.setTimeout(kClientCloseSeconds);
  co_await discard(session);
  co_return false;
}

// The unpacked size, as the sender states it at the end of the packed bytes; 0 if they are not gzip.
size_t statedSize(std::string_view gzip) {
  size_t size = 0;
  if (!gzip.starts_with("\x1f\x8b")) return size;
  for (size_t i = 1; i <= std::min<size_t>(gzip.size(), 4); ++i)
    size = size << 8 | static_cast<unsigned char>(gzip[gzip.size() - i]);
  return size;
}

Response faultResponse() {  // in a catch block
  report(base::describe(std::current_exception()));
  return {503, "", "text/plain"};
}

void throwIf(Code code, Session& session) {
  if (!session.stream.socket().is_open()) code = asio::error::operation_aborted;  // closed a moment ago
  if (code) throw boost::system::system_error(code);
}

}  // namespace

struct HttpServer::State : std::enable_shared_from_this<State> {
  State(Loop& loop, int port, Handler handler, HttpLimits limits, Admit admit, PeerHandlersPtr peerHandlers)
      : loop(loop),
        port(port),
        handler(std::move(handler)),
        limits(limits),
        admit(std::move(admit)),
        peerHandlers(std::move(peerHandlers)) {}

  Loop& loop;
  int port;
  Handler handler;  // null once the server has ended
  const HttpLimits limits;
  const Admit admit;
  PeerHandlersPtr peerHandlers;
  const std::string sudoUser = std::getenv("SUDO_UID") ? std::getenv("SUDO_UID") : "";
  std::shared_ptr<tcp::acceptor> acceptor;  // null while it is closed
  Sessions guests, callers;                 // the oldest first

  // With sudo, the game runs as root, but the player's browser doesn't. Root itself can do anything anyway.
  bool isPlayer(uid_t user) const { return user == ::geteuid() || user == 0 || std::to_string(user) == sudoUser; }

  void open() {
    acceptor = std::make_shared<tcp::acceptor>(
        loop.sockets(), tcp::endpoint(asio::ip::address_v4::loopback(), static_cast<uint16_t>(port)));
    if (port == 0) port = acceptor->local_endpoint().port();  // other threads may read it when the port is opened again
    asio::co_spawn(loop.sockets(), accept(shared_from_this(), acceptor), asio::detached);
  }

  void close() {
    if (acceptor) acceptor->close();
    acceptor = nullptr;
    for (const Sessions* sessions : {&guests, &callers}) {
      for (const auto& session : *sessions) session->stream.close();
    }
  }

  static Awaitable<> accept(std::shared_ptr<State> self, std::shared_ptr<tcp::acceptor> acceptor) {
    while (acceptor->is_open()) {
      Code code;
      tcp::socket socket = co_await acceptor->async_accept(asio::redirect_error(asio::use_awaitable, code));
      if (code) {
        co_await pause(0.01);  // too many files are open
        continue;
      }
      const std::optional<uid_t> user = userBehind(socket.native_handle());
      if (user == kHasClosed) continue;
      if (user && !self->isPlayer(*user)) {
        report("A program of another user was turned away. Its user id is " + std::to_string(*user) + ".");
        continue;
      }
      socket.set_option(tcp::no_delay(true), code);
      const auto session = std::make_shared<Session>(std::move(socket));
      session->isFromOwnUser = user.has_value();
      if (self->guests.size() >= self->limits.connections) {
        self->guests.front()->stream.close();
        self->guests.pop_front();
      }
      self->guests.push_back(session);
      asio::co_spawn(self->loop.sockets(), serve(self, session), asio::detached);
    }
  }

  static Awaitable<> serve(std::shared_ptr<State> self, std::shared_ptr<Session> session) {
    const base::Hold after([&] { (session->isGuest ? self->guests : self->callers).remove(session); });
    try {
      while (co_await self->serveOne(*session)) {
      }
    } catch (const boost::system::system_error&) {  // the client has disconnected, or was silent for too long
    } catch (const base::Error& error) {
      report(error.what());
    }
  }

  // One call. False: the connection is over.
  Awaitable<bool> serveOne(Session& session) {
    session.setTimeout(limits.silentSeconds);
    if (session.buffer.size() == 0)
      session.buffer.commit(
          co_await session.stream.async_read_some(session.buffer.prepare(kReadPieceBytes), asio::use_awaitable));
    const std::string_view begin(static_cast<const char*>(session.buffer.data().data()), session.buffer.size());
    if (!std::isalpha(static_cast<unsigned char>(begin[0]))) {
      if (peerHandlers) serveTcpPeer(session.stream.release_socket(), peerHandlers, begin);
      co_return false;
    }
    Parser parser;
    Request request;
    std::optional<Response> response = co_await read(session, parser, request);
    const bool keepsOpen = !response && parser.keep_alive() && !session.isGuest;
    if (!response) {
      response = respondTo(request, text(parser.get().target()));
      co_await prepare(session, *response);
    }
    if (response->webSocket) {
      if (boost::beast::websocket::is_upgrade(parser.get())) {
        serveWebSocketPeer(session.stream.release_socket(), parser.release(), std::move(response->webSocket));
        co_return false;
      }
      response = Response{426, "", "text/plain"};
    }
    co_return co_await send(session, std::move(*response), keepsOpen, parser.get().method() != http::verb::head);
  }

  // Returns a response if the call is refused. Its body is not read then.
  Awaitable<std::optional<Response>> read(Session& session, Parser& parser, Request& request) {
    session.setTimeout(limits.silentSeconds);  // the connection may have been idle for nearly as long
    parser.header_limit(kMaxHeadBytes);
    parser.body_limit(std::numeric_limits<uint64_t>::max());  // a refusal needs the whole head
    Code code;
    co_await http::async_read_header(session.stream, session.buffer, parser,
                                     asio::redirect_error(asio::use_awaitable, code));
    if (code == http::error::header_limit) co_return Response{431, "", "text/plain"};
    throwIf(code, session);
    request = requestOf(parser.get());
    request.isFromOwnUser = session.isFromOwnUser;
    if (std::optional<Response> refusal = admitOrRefuse(session, parser, request)) co_return refusal;
    if (base::equalIgnoringCase(request.header("Expect"), "100-continue"))
      co_await asio::async_write(session.stream, asio::buffer(kContinueResponse), asio::use_awaitable);
    parser.body_limit(limits.bodyBytes);
    co_await http::async_read(session.stream, session.buffer, parser, asio::redirect_error(asio::use_awaitable, code));
    if (code == http::error::body_limit) co_return Response{413, "", "text/plain"};
    throwIf(code, session);
    request.body = std::move(parser.get().body());
    co_return std::nullopt;
  }

  // Once a call of it is admitted, a guest becomes a caller.
  std::optional<Response> admitOrRefuse(Session& session, const Parser& parser, Request& head) {
    try {
      if ((!admit || admit(head)) && session.isGuest) {
        if (callers.size() >= limits.connections) return Response{503, "There are too many connections.", "text/plain"};
        session.isGuest = false;
        const auto found = std::ranges::find(guests, &session, &std::shared_ptr<Session>::get);
        callers.splice(callers.end(), guests, found);
      }
    } catch (const Refusal& refusal) {
      return refusal.response;
    }
    const auto& fields = parser.get();
    if (fields.count(http::field::host) > 1) return Response{400, "", "text/plain"};
    // The end of such a body is unclear, so what follows could be taken for another call.
    if (fields.count(http::field::transfer_encoding) > 0 && !parser.chunked()) return Response{501, "", "text/plain"};
    if (parser.content_length().value_or(0) > limits.bodyBytes) return Response{413, "", "text/plain"};
    return std::nullopt;
  }

  Response respondTo(Request& request, std::string_view target) const {
    try {
      if (const size_t mark = target.find('?'); mark != std::string::npos) {
        for (const auto& pair : base::split(target.substr(mark + 1), "&", base::EmptyParts::Drop)) {
          const size_t equals = std::min(pair.find('='), pair.size());
          request.query.emplace_back(decodeForm(pair.substr(0, equals)),
                                     equals < pair.size() ? decodeForm(pair.substr(equals + 1)) : "");
        }
      }
      if (base::equalIgnoringCase(request.header("Content-Encoding"), "gzip")) {
        if (statedSize(request.body) > limits.bodyBytes) return {413, "", "text/plain"};
        try {
          request.body = base::unpack(request.body, base::Packing::Gzip, limits.bodyBytes);
        } catch (const base::BadFormat& error) {
          return {400, error.message(), "text/plain"};
        }
      }
      return handler(request);
    } catch (...) {
      return faultResponse();
    }
  }

  // Waits until the response may be sent.
  Awaitable<> prepare(Session& session, Response& response) const {
    if (response.delivery.neverResponds) {
      const base::Hold unanswered = base::expectLateResponse();
      session.stream.expires_never();
      co_await discard(session);
      throw boost::system::system_error(asio::error::eof);
    }
    if (response.delivery.delaySeconds > 0) {  // in the game's time, which a rehearsal moves by hand
      const auto unanswered = std::make_shared<base::Hold>(base::expectLateResponse());
      const auto due = std::make_shared<asio::steady_timer>(loop.sockets(), asio::steady_timer::time_point::max());
      const base::Timer timer =
          base::Timer::after(base::TimeSpan::exactSeconds(response.delivery.delaySeconds), [=, this] {
            unanswered->release();
            loop.post([due] { due->cancel(); });
          });
      Code code;
      co_await due->async_wait(asio::redirect_error(asio::use_awaitable, code));
    }
  }
};

HttpServer::HttpServer(Loop& loop, int port, Handler handler, HttpLimits limits, Admit admit,
                       PeerHandlersPtr peerHandlers)
    : loop_(loop),
      state_(
          std::make_shared<State>(loop, port, std::move(handler), limits, std::move(admit), std::move(peerHandlers))) {
  loop_.call([this] {
    try {
      state_->open();
    } catch (const boost::system::system_error& error) {
      throw base::IoError(base::IoKind::Denied,
                          "Cannot listen on port " + std::to_string(state_->port) + ": " + error.code().message());
    }
  });
}

HttpServer::~HttpServer() {
  loop_.call([this] {
    state_->close();
    state_->handler = nullptr;
    state_->peerHandlers = nullptr;
  });
}

int HttpServer::port() const { return state_->port; }
std::string HttpServer::url() const { return "http://127.0.0.1:" + std::to_string(state_->port); }

void HttpServer::setUnreachable(bool isUnreachable) {
  loop_.call([&] {
    if (isUnreachable) state_->close();
    if (!isUnreachable && !state_->acceptor) state_->open();
  });
}

}  // namespace backend
