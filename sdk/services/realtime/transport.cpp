/*
 * Keeps one connection at a time, over TCP or a web socket, and turns what happens on it into
 * ordered events. Connect creates a connection object, which reports back through onOpened,
 * onReceived and onEnded, from whatever thread it runs on. These change the state and fill a queue
 * under lock_, then ask the dispatcher to raise the queued events. Reports from a connection that
 * is no longer the current one are ignored. Transports must be held by a shared_ptr, because
 * connections and queued calls refer to them weakly.
 */
#include "sdk/services/realtime/transport.h"

#include "sdk/core/events_util.h"

namespace sdk::tessel {

TransportCommon::TransportCommon(std::shared_ptr<ThreadDispatcherBase> threadDispatcher, std::string name, Logger& log)
    : log_(log), dispatcher_(std::move(threadDispatcher)), name_(std::move(name)) {
  Preconditions::NotNull(dispatcher_, R"(Object:"{0}" in method:"{1}")", "threadDispatcher", name_);
}

// Closes the connection directly: disconnect() would need address(), whose implementation belongs
// to the derived class that is already destroyed here.
TransportCommon::~TransportCommon() {
  if (connection_) connection_->Close();
}

bool TransportCommon::usable(std::string_view kind, std::string_view operation) const {
  return Preconditions::False(isDisposed_.load(), name_ + R"( object is disposed. {0}:"{1}")", kind, operation);
}

State TransportCommon::State() const {
  if (!usable("Property", "State")) return State::Disconnected;
  const std::lock_guard guard(lock_);
  return state_;
}

// Needs lock_ to be held. It queues an event only if the state really changes; the caller must
// call raiseLater() after releasing the lock.
void TransportCommon::setState(tessel::State state) {
  if (std::exchange(state_, state) != state) events_.push_back({state, {}});
}

bool TransportCommon::Connect() {
  if (!usable("Method", "Connect")) return false;
  std::shared_ptr<Connection> connection;
  {
    const std::lock_guard guard(lock_);
    if (state_ != State::Disconnected) {
      log_.Error("Attempted to transition from {0} to {1} with invalid existing state of {2}", State::Disconnected,
                 State::Connecting, state_);
      return false;
    }
    // Stored before Open() is called, since a connection may report back before Open() returns,
    // and onOpened accepts only the current one.
    connection_ = connection = makeConnection();
    connectingSince_ = base::steadyNow();
    setState(State::Connecting);
  }
  raiseLater();
  try {
    // Runs without lock_, because the callbacks take it. True means only that the attempt has
    // started; its success or failure arrives as a state change.
    connection->Open();
    return true;
  } catch (...) {
    log_.Error(std::current_exception(), "Failed to connect");
    onEnded(*connection);
    return false;
  }
}

void TransportCommon::onOpened(const Connection& from) {
  {
    const std::lock_guard guard(lock_);
    // Disconnect may have come first, or a newer attempt may have replaced this connection.
    if (connection_.get() != &from || state_ != State::Connecting)
      return log_.Debug("Aborting connection due to invalid state transition");
    log_.Debug("Connected to {0} in {1}ms", address(), (base::steadyNow() - connectingSince_).totalMilliseconds());
    setState(State::Connected);
  }
  raiseLater();
}

void TransportCommon::onReceived(const Connection& from, std::string message) {
  {
    const std::lock_guard guard(lock_);
    if (connection_.get() != &from || state_ != State::Connected) return;
    events_.push_back({std::nullopt, std::move(message)});
  }
  raiseLater();
}

// The single way for a connection to end. The first call takes connection_ away, so further
// reports of the same end, such as a failed read after a failed write, return at the comparison.
void TransportCommon::onEnded(const Connection& from) {
  std::shared_ptr<Connection> last;
  {
    const std::lock_guard guard(lock_);
    if (connection_.get() != &from) return;
    // Disconnecting is queued only if the line is still open, that is, if this side ends it. Both
    // changes happen under one lock, so State() never returns Disconnecting; only handlers see it.
    if (state_ == State::Connected && from.IsOpen()) setState(State::Disconnecting);
    setState(State::Disconnected);
    last = std::move(connection_);
  }
  last->Close();
  dispatcher_->Invoke([last] {});  // released on the dispatcher: a connection must not be destroyed on its own thread
  raiseLater();
}

void TransportCommon::Disconnect() {
  if (!isDisposed_) disconnect(LogLevel::Warn);
}

void TransportCommon::disconnect(LogLevel levelIfForced) {
  std::shared_ptr<Connection> last;
  {
    const std::lock_guard guard(lock_);
    // Copied, not moved: onEnded compares with connection_ and would otherwise ignore the call. If
    // another thread ends the connection in between, onEnded simply does nothing.
    last = connection_;
    if (!last) return log_.Info("Attempted to disconnect while already disconnected");
    if (state_ == State::Connected && last->IsOpen())
      log_.Debug("Gracefully disconnecting from {0}", address());
    else
      log_.Log(levelIfForced, "Forcibly disconnecting from {0}", address());
  }
  onEnded(*last);
}

void TransportCommon::Send(const std::string& message) {
  if (!usable("Method", "Send")) return;
  std::shared_ptr<Connection> connection;
  {
    const std::lock_guard guard(lock_);
    // connection_ is set whenever the state is not Disconnected, so it needs no null check here.
    // Messages sent in other states are dropped, not kept for later.
    if (state_ == State::Connected && connection_->IsOpen()) connection = connection_;
  }
  if (!connection) return log_.Warn("Attempting to send a message while disconnected.");
  try {
    connection->Send(message);
  } catch (...) {
    log_.Error(std::current_exception(), "Failed to begin send");
    onEnded(*connection);
  }
}

void TransportCommon::Dispose() {
  if (isDisposed_) return;
  // Must come before isDisposed_ is set, because a disposed transport reports Disconnected and the
  // connection would stay open.
  if (State() != State::Disconnected) disconnect(LogLevel::Debug);  // a program may end while it still connects
  isDisposed_ = true;
}

void TransportCommon::raiseLater() {
  // The weak pointer keeps a waiting call from prolonging the transport's life. One call raises
  // everything queued so far, so later calls may find nothing to do.
  dispatcher_->Invoke([weak = weak_from_this()] {
    if (const auto self = weak.lock()) self->raiseAll();
  });
}

// Events that occur during a raise are queued, so that all handlers get them in the same order.
void TransportCommon::raiseAll() {
  std::unique_lock guard(lock_);
  // The lock is released while handlers run, so they may call Connect, Send or Disconnect. If this
  // leads back here, the inner call returns and the outer loop raises the new events after the
  // current one.
  if (isRaising_) return;
  isRaising_ = true;
  while (!events_.empty()) {
    const PendingEvent next = std::move(events_.front());
    events_.pop_front();
    guard.unlock();
    if (next.state)
      EventsUtil::SafeInvoke(StateChanged, log_, StateChangeEventArgs{*next.state});
    else
      EventsUtil::SafeInvoke(MessageReceived, log_, MessageEventArgs{next.message});
    guard.lock();
  }
  isRaising_ = false;
}

// ---- TCP ------------------------------------------------------------------------------------------------------------

struct TransportTcp::TcpConnection : Connection, std::enable_shared_from_this<TcpConnection> {
  TcpConnection(std::weak_ptr<TransportTcp> owner, std::shared_ptr<sdk::TransportBase> socket,
                TesselSettingsPtr settings)
      : owner(std::move(owner)), socket(std::move(socket)), settings(std::move(settings)) {}

  // The callback holds the connection strongly, so it survives until the socket answers, but
  // reaches the transport only if that still exists.
  void Open() override {
    const Task<Result<>> connectTask = socket->Connect(settings->Host, settings->Port);
    connectTask.onEnd([self = shared_from_this(), connectTask] {
      const auto transport = self->owner.lock();
      if (!transport) return;
      if (connectTask.succeeded() && connectTask.value().IsSuccessful() && self->IsOpen()) {
        // Must precede read(): onReceived drops whatever arrives before the state is Connected.
        transport->onOpened(*self);
        self->read();
      } else {
        transport->log_.Warn("Connection to {0} failed", transport->address());
        transport->onEnded(*self);
      }
    });
  }

  // A message handler or another thread may close the connection: then there is no socket to ask.
  template <class F>
  auto ask(F question) const -> std::optional<decltype(question(std::declval<sdk::TransportBase&>()))> {
    // Close() takes the same mutex, so the socket cannot be disposed between the check and the
    // question.
    const std::lock_guard guard(closing);
    if (socket->IsDisposed()) return std::nullopt;
    return question(*socket);
  }

  void read() {
    const auto asked = ask([&](auto& from) { return from.Read(static_cast<size_t>(settings->TransportBufferSize)); });
    if (!asked) return;
    // The callback is attached only after ask() has released the mutex. It may run at once and
    // reach Close() or IsOpen(), which lock the same mutex.
    const Task<TransportReadResult> reading = *asked;
    reading.onEnd([self = shared_from_this(), reading] {
      const auto transport = self->owner.lock();
      if (!transport) return;
      // A read without bytes counts as the end of the connection.
      if (!reading.succeeded() || !reading.value().IsSuccessful() || reading.value().Bytes.empty()) {
        if (reading.outcome() == base::Outcome::Faulted)
          transport->log_.Error(reading.errors().front(), "Failed to receive data");
        else
          transport->log_.Debug("client disconnected while reading data");
        return transport->onEnded(*self);
      }
      if (!self->splitLines(*transport, reading.value().Bytes)) {
        transport->log_.Error("The server sent a line without end.");
        return transport->onEnded(*self);
      }
      // The next read starts only when this one is processed, so incompleteLine is never used by
      // two reads at once.
      self->read();
    });
  }

  // Passes on each complete line and keeps the rest for the next read. If "x" is left over and
  // "ab\ncd" arrives, "xab" is passed on and "cd" is kept. A '\r' before the '\n' stays in the
  // message.
  bool splitLines(TransportTcp& transport, std::string_view bytes) {
    for (size_t end; (end = bytes.find('\n')) != std::string_view::npos; bytes.remove_prefix(end + 1)) {
      incompleteLine.append(bytes.substr(0, end));
      transport.onReceived(*this, std::exchange(incompleteLine, {}));
    }
    incompleteLine.append(bytes);
    // Measures only the unfinished rest, which would otherwise grow without limit if no line end
    // came.
    return incompleteLine.size() <= kMaxLineBytes;
  }

  void Send(const std::string& message) override {
    const auto asked = ask([&](auto& to) { return to.Write(base::toValidUtf8(message) + "\r\n"); });
    if (!asked) return;
    const Task<Result<>> writing = *asked;
    writing.onEnd([self = shared_from_this(), writing] {
      const auto transport = self->owner.lock();
      if (!transport || (writing.succeeded() && writing.value().IsSuccessful())) return;
      // A cancelled write leaves the connection as it is; a failed one ends it.
      if (writing.outcome() == base::Outcome::Cancelled) return transport->log_.Info("Write canceled.");
      if (writing.succeeded())
        transport->log_.Error("Write failed : {0}", writing.value().ToString());
      else
        transport->log_.Error(writing.errors().front(), "Write Failed due to exception. Disconnecting.");
      transport->onEnded(*self);
    });
  }
  bool IsOpen() const override {
    return ask([](const auto& line) { return line.Connected(); }).value_or(false);
  }
  void Close() override {
    const std::lock_guard guard(closing);
    socket->Dispose();
  }

  // Weak, because the transport owns the connection; a strong pointer would keep both alive
  // forever.
  const std::weak_ptr<TransportTcp> owner;
  const std::shared_ptr<sdk::TransportBase> socket;
  const TesselSettingsPtr settings;
  std::string incompleteLine;
  // onEnded calls IsOpen() while it holds lock_, so the order is lock_ first, then this mutex.
  // Code that holds this one must not call into the transport.
  mutable std::mutex closing;
};

TransportTcp::TransportTcp(std::shared_ptr<TransportFactoryBase> transportFactory,
                           std::shared_ptr<ThreadDispatcherBase> dispatcher, TesselSettingsPtr settings)
    : TransportCommon(std::move(dispatcher), "TransportTcp", Log<TransportTcp>::Instance()),
      factory_(std::move(transportFactory)),
      settings_(std::move(settings)) {}

std::shared_ptr<TransportCommon::Connection> TransportTcp::makeConnection() {
  return std::make_shared<TcpConnection>(std::static_pointer_cast<TransportTcp>(shared_from_this()),
                                         factory_->CreateTransport(), settings_);
}
std::string TransportTcp::address() const { return settings_->Host + ":" + std::to_string(settings_->Port); }

// ---- web socket -----------------------------------------------------------------------------------------------------

struct TransportWebSocket::Socket : Connection, std::enable_shared_from_this<Socket> {
  Socket(std::weak_ptr<TransportWebSocket> owner, std::shared_ptr<WebSocketBase> socket, base::OptText uri)
      : owner(std::move(owner)), socket(std::move(socket)), uri(std::move(uri)) {}

  // The socket raises its events on its own threads, even after the transport is gone.
  template <class F>
  auto ifAlive(F action) {
    // The handlers are kept in the socket's own subscriptions, so a strong pointer would make it
    // keep itself alive. Both objects are locked for the length of the action.
    return [weak = weak_from_this(), action](const auto&... args) {
      const auto self = weak.lock();
      const auto transport = self ? self->owner.lock() : nullptr;
      if (transport) action(*transport, *self, args...);
    };
  }

  void Open() override {
    // All handlers are attached before Connect, so that no early event is missed.
    subscriptions += socket->OnOpen.on(ifAlive([](TransportWebSocket& transport, Socket& self) {
      transport.log_.Info("OnOpenHandler");
      if (self.IsOpen()) return transport.onOpened(self);
      transport.log_.Info("Connection to {0} failed, current state: {1}", transport.address(), self.state());
      transport.onEnded(self);
    }));
    subscriptions += socket->OnMessage.on(
        ifAlive([](TransportWebSocket& transport, Socket& self, const WebSocketMessageEvent& message) {
          transport.log_.Trace("OnMessageHandler");
          if (message.IsBinary) return transport.log_.Warn("null message data");
          // Only logged: the transport's own state decides whether the message still counts, so a
          // last message can arrive although the socket is already closing.
          if (!self.IsOpen())
            transport.log_.Debug("client disconnected while reading data, current state: {0}", self.state());
          transport.onReceived(self, message.Data);
        }));
    // Close and error end the connection alike. If both come for one failure, the second has no
    // effect.
    const auto endHandler = [this](const char* event) {
      return ifAlive([event](TransportWebSocket& transport, Socket& self, const auto&...) {
        transport.log_.Info("{0}, transition state: {1}, socket state: {2} ", event, transport.State(), self.state());
        transport.onEnded(self);
      });
    };
    subscriptions += socket->OnClose.on(endHandler("OnCloseHandler"));
    subscriptions += socket->OnError.on(endHandler("OnErrorHandler"));
    socket->Connect(uri, {});
  }
  const char* state() const {
    static constexpr const char* names[] = {"Connecting", "Open", "Closing", "Closed"};
    // The names must keep the order of the ReadyState values, which serve as the index.
    return names[static_cast<size_t>(socket->ReadyState())];
  }
  bool IsOpen() const override { return socket->ReadyState() == ReadyState::Open; }
  void Send(const std::string& message) override { socket->Send(message); }
  void Close() override {
    // Ended first, so that closing the socket does not report back to the transport.
    subscriptions.end();
    if (IsOpen()) socket->Close(1000, "");
  }

  const std::weak_ptr<TransportWebSocket> owner;
  const std::shared_ptr<WebSocketBase> socket;
  const base::OptText uri;
  base::Subscriptions subscriptions;
};

TransportWebSocket::TransportWebSocket(std::shared_ptr<ThreadDispatcherBase> dispatcher, TesselSettingsPtr settings,
                                       std::shared_ptr<WebSocketFactoryBase> webSocketFactory)
    : TransportCommon(std::move(dispatcher), "TransportWebSocket", Log<TransportWebSocket>::Instance()),
      factory_(std::move(webSocketFactory)),
      settings_(std::move(settings)) {}

// Each attempt gets a new socket, so events of an earlier one cannot be mistaken for those of the
// current one.
std::shared_ptr<TransportCommon::Connection> TransportWebSocket::makeConnection() {
  return std::make_shared<Socket>(std::static_pointer_cast<TransportWebSocket>(shared_from_this()), factory_->New(),
                                  settings_->WebSocketUri);
}

}  // namespace sdk::tessel
