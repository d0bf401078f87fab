/*
 * Runs a socket over the network and, beside it, a stand-alone echo for tests. Connect builds a
 * base::WebSocket whose handlers lead to the raise methods, and these write a trace and then raise
 * the public events. Sending and closing go to that same socket, so they do nothing but fail their
 * check until Connect has made one. The echo variant shares the url check, the logging and the
 * raise methods but has no socket: it opens from a pool task and answers in the caller's thread.
 */
#include "sdk/net/web_socket.h"

#include "base/tasks/pool.h"
#include "base/text/text.h"
#include "sdk/core/preconditions.h"
#include "sdk/net/log_text.h"

namespace sdk {

using SocketLog = Log<WebSocketPackageWrapper>;

bool WebSocketPackageWrapper::checkUrl(const base::OptText& url) const {
  if (!Preconditions::NotNull(url, "url")) return false;
  SocketLog::Trace("Connect url {0}", ForLog(*url));
  return true;
}

void WebSocketPackageWrapper::Connect(const base::OptText& url, std::vector<std::string> protocols) {
  if (!checkUrl(url)) return;
  // The handlers hold a bare `this`, so the socket that owns them must not outlive the wrapper.
  base::WebSocketHandlers handlers;
  handlers.open = [this] { raiseOpen(); };
  handlers.message = [this](std::string data, base::FrameKind kind) { raiseMessage(std::move(data), kind); };
  handlers.close = [this](uint16_t code, std::string reason, bool clean) {
    raiseClose(code, std::move(reason), clean);
  };
  handlers.error = [this](const std::string& message) { raiseError(message); };
  // A second Connect replaces the earlier socket here. The new one is stored before connect()
  // runs, so a handler that sends at once already finds `socket_` set.
  socket_ = std::make_unique<base::WebSocket>(*url, std::move(protocols), std::move(handlers));
  socket_->connect();
}

void WebSocketPackageWrapper::logSend(const std::string& data, base::FrameKind kind) {
  if (kind == base::FrameKind::Binary) {
    SocketLog::Trace("Sending byte[] length {0}", data.size());
  } else {
    SocketLog::Trace("Send string length {0}", base::utf16Length(data));
  }
}

void WebSocketPackageWrapper::sendFrame(const base::OptText& data, base::FrameKind kind) {
  // Both checks run before the result is asked for, so a call with neither socket nor data has
  // both tested.
  MultiPreconditions checks;
  checks.NotNull(socket_, "websocket");
  checks.NotNull(data, "data");
  if (!checks.IsSuccessful()) return;
  logSend(*data, kind);
  // Only text is passed through toValidUtf8; binary data goes out byte for byte.
  socket_->send(kind == base::FrameKind::Binary ? *data : base::toValidUtf8(*data), kind);
}

void WebSocketPackageWrapper::Close(uint16_t code, std::string reason) {
  if (!Preconditions::NotNull(socket_, "websocket")) return;
  SocketLog::Trace("Close {0}, {1}", code, reason);
  socket_->close(code, std::move(reason));
}

ReadyState WebSocketPackageWrapper::ReadyState() const {
  return Preconditions::NotNull(socket_, "websocket") ? socket_->state() : sdk::ReadyState::Closed;
}

void WebSocketPackageWrapper::Dispose() {
  SocketLog::Trace("Dispose");
  socket_.reset();
}

void WebSocketPackageWrapper::raiseOpen() {
  SocketLog::Trace("OnOpen");
  OnOpen.raise();
}
void WebSocketPackageWrapper::raiseMessage(std::string data, base::FrameKind kind) {
  const bool isBinary = kind == base::FrameKind::Binary;
  // The trace has to come before the move below, which leaves `data` without its content.
  SocketLog::Trace("OnMessageHandler {0} length {1}", isBinary ? "byte[]" : "string",
                   isBinary ? data.size() : base::utf16Length(data));
  OnMessage.raise({std::move(data), isBinary});
}
void WebSocketPackageWrapper::raiseClose(uint16_t code, std::string reason, bool isClean) {
  SocketLog::Trace("OnCloseHandler - {0}, {1}, {2}", code, reason, isClean);
  OnClose.raise({code, std::move(reason), isClean});
}
void WebSocketPackageWrapper::raiseError(const std::string& message) {
  SocketLog::Trace("OnErrorHandler - {0}", message);
  OnError.raise();
}

void WebSocketPackageWrapperNoOp::Connect(const base::OptText& url, std::vector<std::string>) {
  if (!checkUrl(url)) return;
  state_ = sdk::ReadyState::Open;
  // The task takes its own reference to `life_`, because the socket and its members may be gone
  // when it runs. ReadyState already answers Open before OnOpen is raised.
  base::Pool::post([this, life = life_] {
    const std::lock_guard guard(life->lock);
    if (!life->isOver) raiseOpen();
  });
}

WebSocketPackageWrapperNoOp::~WebSocketPackageWrapperNoOp() {
  // Waits for an open event being raised on another thread; a task that starts later sees the flag
  // and leaves the object alone.
  const std::lock_guard guard(life_->lock);
  life_->isOver = true;
}

void WebSocketPackageWrapperNoOp::echo(const base::OptText& data, base::FrameKind kind) {
  if (!Preconditions::NotNull(data, "data")) return;
  logSend(*data, kind);
  // The whole text must match, in any case: "Error" fails, while "error 5" is echoed. Either way
  // the handlers run before Send returns.
  if (kind == base::FrameKind::Text && base::equalIgnoringCase(*data, "ERROR"))
    return raiseError("Test WebSocket Error");
  raiseMessage(base::toValidUtf8(*data), base::FrameKind::Text);
}

void WebSocketPackageWrapperNoOp::Close(uint16_t code, std::string reason) {
  SocketLog::Trace("Close {0}, {1}", code, reason);
  // Set before the event, so that a handler asking for the state sees Closed.
  state_ = sdk::ReadyState::Closed;
  raiseClose(1005, "", true);  // the code for closing without a reason
}

}  // namespace sdk
