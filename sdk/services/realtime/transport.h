// Carries the lines of the realtime channel: texts in both directions, complete and in order. Events are raised on the
// main thread, in the order in which they occurred.
#pragma once

#include <deque>
#include <memory>
#include <mutex>

#include "sdk/net/transport.h"
#include "sdk/net/web_socket.h"
#include "sdk/services/realtime/settings.h"

namespace sdk::tessel {

enum class State : int32_t { Disconnected, Disconnecting, Connecting, Connected };

struct StateChangeEventArgs {
  tessel::State State;
};
struct MessageEventArgs {
  std::string Message;  // without its end of line
};

class TransportBase {
 public:
  virtual ~TransportBase() = default;
  base::Event<const StateChangeEventArgs&> StateChanged;
  base::Event<const MessageEventArgs&> MessageReceived;

  virtual tessel::State State() const = 0;
  virtual bool Connect() = 0;  // false if it did not even start
  virtual bool Reconnect() { return Connect(); }
  virtual void Disconnect() = 0;
  virtual void Send(const std::string& message) = 0;
  virtual void Dispose() = 0;
};

// The state and the queue of events. Each connection is a separate object, so that late events of an old one can be
// ignored.
class TransportCommon : public TransportBase, public std::enable_shared_from_this<TransportCommon> {
 public:
  tessel::State State() const override;
  bool Connect() override;
  void Disconnect() override;
  void Send(const std::string& message) override;
  void Dispose() override;

 protected:
  static constexpr size_t kMaxLineBytes = 1u << 20;

  struct Connection {
    virtual ~Connection() = default;
    virtual void Open() = 0;
    virtual bool IsOpen() const = 0;
    virtual void Send(const std::string& message) = 0;
    virtual void Close() = 0;
  };
  TransportCommon(std::shared_ptr<ThreadDispatcherBase> threadDispatcher, std::string name, Logger& log);
  ~TransportCommon() override;
  virtual std::shared_ptr<Connection> makeConnection() = 0;
  virtual std::string address() const = 0;

  // Callable on any thread. Calls from an old connection are ignored.
  void onOpened(const Connection& from);
  void onReceived(const Connection& from, std::string message);
  void onEnded(const Connection& from);
  Logger& log_;

 private:
  struct PendingEvent {
    std::optional<tessel::State> state;
    std::string message;
  };
  bool usable(std::string_view kind, std::string_view operation) const;
  void disconnect(LogLevel levelIfForced);
  void setState(tessel::State state);  // call it under the lock
  void raiseLater();
  void raiseAll();

  const std::shared_ptr<ThreadDispatcherBase> dispatcher_;
  const std::string name_;
  mutable std::mutex lock_;
  tessel::State state_ = tessel::State::Disconnected;
  std::shared_ptr<Connection> connection_;
  base::TimeSpan connectingSince_;
  std::deque<PendingEvent> events_;  // not raised yet
  bool isRaising_ = false;
  std::atomic<bool> isDisposed_{false};
};

// Lines over TCP: the client ends them with CR LF, the server with LF.
class TransportTcp : public TransportCommon {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Tessel.TransportTcp";
  TransportTcp(std::shared_ptr<TransportFactoryBase> transportFactory, std::shared_ptr<ThreadDispatcherBase> dispatcher,
               TesselSettingsPtr settings);

 private:
  struct TcpConnection;
  std::shared_ptr<Connection> makeConnection() override;
  std::string address() const override;
  const std::shared_ptr<TransportFactoryBase> factory_;
  const TesselSettingsPtr settings_;
};

// Each line is one text message.
class TransportWebSocket : public TransportCommon {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Tessel.TransportWebSocket";
  TransportWebSocket(std::shared_ptr<ThreadDispatcherBase> dispatcher, TesselSettingsPtr settings,
                     std::shared_ptr<WebSocketFactoryBase> webSocketFactory);

 private:
  struct Socket;
  std::shared_ptr<Connection> makeConnection() override;
  std::string address() const override { return settings_->WebSocketUri.value_or(""); }
  const std::shared_ptr<WebSocketFactoryBase> factory_;
  const TesselSettingsPtr settings_;
};

}  // namespace sdk::tessel

template <>
struct base::Names<sdk::tessel::State> {
  using enum sdk::tessel::State;
  static constexpr EnumName list[] = {{"Disconnected", Disconnected},
                                      {"Disconnecting", Disconnecting},
                                      {"Connecting", Connecting},
                                      {"Connected", Connected}};
};
