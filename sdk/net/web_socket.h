// A web socket with typed events, independent of the implementation. Events are raised on the implementation's threads.
#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "base/data/event.h"
#include "base/io/web_socket.h"
#include "sdk/core/plugin_callbacks.h"

namespace sdk {

using ReadyState = base::SocketState;  // Connecting, Open, Closing, Closed

struct WebSocketMessageEvent {
  // Text, or raw bytes if `IsBinary` is set; bytes may include zeros, so take the length from
  // size().
  std::string Data;
  bool IsBinary;
};
struct WebSocketCloseEvent {
  uint16_t Code;
  std::string Reason;
  bool WasClean;
};

class WebSocketBase {
 public:
  virtual ~WebSocketBase() = default;
  base::Event<> OnOpen, OnError;  // errors are described in the log
  base::Event<const WebSocketMessageEvent&> OnMessage;
  base::Event<const WebSocketCloseEvent&> OnClose;

  // Returns nothing to tell success: the opening is reported by OnOpen, so subscribe first. In the
  // implementations below a missing url ends the call early, without an event.
  virtual void Connect(const base::OptText& url, std::vector<std::string> protocols) = 0;
  virtual void Send(const base::OptText& text) = 0;
  virtual void SendBytes(const base::OptText& bytes) = 0;
  virtual void Close(uint16_t code, std::string reason) = 0;
  virtual sdk::ReadyState ReadyState() const = 0;
  virtual void Dispose() {}
};

// Uses the network.
class WebSocketPackageWrapper : public WebSocketBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Net.WebSocketPackageWrapper";
  // The socket goes first, while the base class's events, which its handlers raise, still exist.
  ~WebSocketPackageWrapper() override { socket_.reset(); }
  void Connect(const base::OptText& url, std::vector<std::string> protocols) override;
  void Send(const base::OptText& text) override { sendFrame(text, base::FrameKind::Text); }
  void SendBytes(const base::OptText& bytes) override { sendFrame(bytes, base::FrameKind::Binary); }
  void Close(uint16_t code, std::string reason) override;
  sdk::ReadyState ReadyState() const override;
  void Dispose() override;

 protected:
  // These are protected rather than private because the test class below calls them directly,
  // without a socket, and so logs and raises events in the same way.
  bool checkUrl(const base::OptText& url) const;
  void raiseOpen();
  void raiseMessage(std::string data, base::FrameKind kind);
  void raiseClose(uint16_t code, std::string reason, bool isClean);
  void raiseError(const std::string& message);
  static void logSend(const std::string& data, base::FrameKind kind);

 private:
  void sendFrame(const base::OptText& data, base::FrameKind kind);
  // Null before the first Connect with a url and again after Dispose. Sending, closing and reading
  // the state test for that; a new Connect after Dispose is possible.
  std::unique_ptr<base::WebSocket> socket_;
};

// For tests: sends back what it gets; the text "error" fails.
class WebSocketPackageWrapperNoOp : public WebSocketPackageWrapper {
 public:
  ~WebSocketPackageWrapperNoOp() override;
  void Connect(const base::OptText& url, std::vector<std::string> protocols) override;
  void Send(const base::OptText& text) override { echo(text, base::FrameKind::Text); }
  void SendBytes(const base::OptText& bytes) override { echo(bytes, base::FrameKind::Binary); }
  void Close(uint16_t code, std::string reason) override;
  sdk::ReadyState ReadyState() const override { return state_; }

 private:
  void echo(const base::OptText& data, base::FrameKind kind);
  // Changed by Connect and Close only; the pool task that raises OnOpen does not touch it.
  sdk::ReadyState state_ = sdk::ReadyState::Closed;
  // Kept in an allocation of its own, shared by the socket and its pool tasks. If a handler of
  // OnOpen destroys the socket, the task still has a living mutex to unlock afterwards.
  struct Life {
    std::recursive_mutex lock;  // held while `OnOpen` is raised, as a handler may destroy the socket
    // Read and written only while `lock` is held; once true it stays so.
    bool isOver = false;
  };
  const std::shared_ptr<Life> life_ = std::make_shared<Life>();
};

// In a web page the browser owns the socket and answers through the plugin callbacks. Elsewhere its functions only log
// that they need a browser.
class WebSocketBrowser : public WebSocketBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Net.WebSocketBrowser";
  // Only a reference is kept, so `callbacks` must outlive this object, whose destructor may still
  // use it.
  explicit WebSocketBrowser(PluginCallbacks& callbacks) : callbacks_(callbacks) {}
  ~WebSocketBrowser() override {
    // The registered callback holds a bare `this`, so it must be withdrawn before the object goes.
    if (!reference_.empty()) callbacks_.UnregisterCallback(reference_);
  }
  void Connect(const base::OptText& url, std::vector<std::string> protocols) override;
  void Send(const base::OptText& text) override;
  void SendBytes(const base::OptText& bytes) override;
  void Close(uint16_t code, std::string reason) override;
  sdk::ReadyState ReadyState() const override;
  void Dispose() override;

 private:
  void onPluginResult(const PluginCallbackResult& result);
  PluginCallbacks& callbacks_;
  // Names the callback registered by the latest Connect. Empty means that nothing is registered,
  // which is what the destructor and Connect test.
  std::string reference_;
};

class WebSocketFactoryBase {
 public:
  virtual ~WebSocketFactoryBase() = default;
  // Makes a new, unconnected socket at each call. Code that takes this factory instead of a
  // concrete class can be run with the echoing sockets of WebSocketTestFactory.
  virtual std::shared_ptr<WebSocketBase> New() = 0;
};
class WebSocketFactory : public WebSocketFactoryBase {
 public:
  std::shared_ptr<WebSocketBase> New() override { return std::make_shared<WebSocketPackageWrapper>(); }
};
class WebSocketTestFactory : public WebSocketFactoryBase {
 public:
  std::shared_ptr<WebSocketBase> New() override { return std::make_shared<WebSocketPackageWrapperNoOp>(); }
};

}  // namespace sdk
