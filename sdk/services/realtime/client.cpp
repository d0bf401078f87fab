#include "sdk/services/realtime/client.h"

#include <cmath>

#include "base/data/random.h"
#include "base/text/format.h"
#include "sdk/core/device_info.h"
#include "sdk/core/events_util.h"
#include "sdk/core/json.h"

namespace sdk {

using base::TimeSpan;
using tessel::ErrorCode;
using tessel::State;

namespace {

using ClientLog = Log<TesselClient>;
constexpr const char* kWrongState = R"(Transport's state was "{0}" but expected "{1}")";

// Extracts the value after " key:", up to the next space or the end of the line.
class LineReader {
 public:
  LineReader(std::string_view line, size_t from) : line_(line), at_(from) {}
  std::string upToBlank(std::string_view key) {
    return take(key, [this](size_t begin) { return std::min(line_.find(' ', begin), line_.size()); });
  }
  std::string restOfLine(std::string_view key) {
    return take(key, [this](size_t) { return line_.size(); });
  }

 private:
  template <class F>
  std::string take(std::string_view key, F end) {
    const size_t found = line_.find(key, at_);
    if (found == std::string_view::npos) return {};
    const size_t begin = found + key.size();
    at_ = end(begin);
    return std::string(line_.substr(begin, at_ - begin));
  }
  std::string_view line_;
  size_t at_;
};

int64_t asNumber(const std::string& text) {
  int64_t number = 0;
  if (base::parse(text, number) != base::Parse::Ok) throw base::BadFormat("\"" + text + "\" is not a number.");
  return number;
}

// The token gives access to the player's account, so it must not be logged.
std::string withoutToken(const std::string& line) {
  static constexpr std::string_view key = "access_token:";
  const size_t found = line.find(key);
  if (found == std::string::npos) return line;
  const size_t begin = found + key.size();
  return line.substr(0, begin) + "***" + line.substr(std::min(line.find(" cid:", begin), line.size()));
}

}  // namespace

std::string TesselError::ToString() const {
  std::string text = "code=" + base::nameOf(Code);
  text += " message=\"" + Message.value_or("") + "\"";
  const bool isFromServer = static_cast<int32_t>(Code) >= 0 || CommandName || Payload;
  if (isFromServer) text += " payload=\"" + Payload.value_or("") + "\"";
  return text;
}

TesselClient::TesselClient(std::shared_ptr<tessel::TransportBase> transport,
                           std::shared_ptr<ThreadDispatcherBase> threadDispatcher, TesselSettingsPtr settings)
    : transport_(std::move(transport)), settings_(std::move(settings)) {
  const auto isGiven = [](const auto& object, const char* name) {
    return Preconditions::NotNull(object, R"(Object:"{0}" in method:"{1}")", name, "TesselClient");
  };
  if (!isGiven(transport_, "transport") || !isGiven(threadDispatcher, "threadDispatcher") ||
      !isGiven(settings_, "settings")) {
    isDisposed_ = true;
    return;
  }
  subscriptions_ += transport_->StateChanged.on([this](const auto& change) { onStateChange(change); });
  subscriptions_ += transport_->MessageReceived.on([this](const auto& message) { onLine(message.Message); });
  heartBeat_ = threadDispatcher->GenerateHeartBeat();
  subscriptions_ += heartBeat_->HeartBeat.on([this] { MonitorNetworkStatus(); });
}

bool TesselClient::usable(std::string_view operation) const {
  return Preconditions::False(isDisposed_, R"(TesselClient object is disposed. {0}:"{1}")", "Method", operation);
}

void TesselClient::Dispose() {
  if (std::exchange(isDisposed_, true)) return;
  handlers_.clear();
  subscriptions_.end();
  heartBeat_.reset();
  isMonitoring_ = false;
  transport_->Dispose();
}

// ---- calls from the game --------------------------------------------------------------------------------------------

bool TesselClient::EstablishSession(const base::OptText& accessToken, Snid snid, const base::OptText& appId) {
  if (!usable("EstablishSession")) return false;
  if (!Preconditions::NotNullStruct(accessToken, "accessToken") || !Preconditions::NotNullStruct(appId, "appId"))
    return false;
  return EstablishSession(base::format("nat|{0}|{1}|{2}", static_cast<int32_t>(snid), *appId, *accessToken));
}

bool TesselClient::EstablishSession(std::string accessToken) {
  if (!usable("EstablishSession")) return false;
  accessToken_ = std::move(accessToken);
  refusals_ = 0;
  switch (transport_->State()) {
    case State::Connecting:  // the session is requested once connected
      break;
    case State::Connected:
      createSession();
      break;
    default:
      Connect();
  }
  return true;
}

bool TesselClient::begin(std::string_view operation, bool (tessel::TransportBase::*connect)()) {
  if (!usable(operation)) return false;
  const State state = transport_->State();
  if (!Preconditions::True(state == State::Disconnected, kWrongState, state, State::Disconnected)) return false;
  mustReconnect_ = isDisconnectionWanted_ = mustDropConnection_ = false;
  isMonitoring_ = true;
  lastReceivedAt_ = base::steadyNow();
  return ((*transport_).*connect)();
}

void TesselClient::ForceReconnect() {
  if (usable("ForceReconnect")) mustDropConnection_ = true;
}

void TesselClient::Disconnect() {
  if (!usable("Disconnect")) return;
  isDisconnectionWanted_ = true;
  mustReconnect_ = false;
  const State state = transport_->State();
  if (state == State::Connecting || state == State::Connected) transport_->Disconnect();
  isMonitoring_ = false;
}

void TesselClient::OnApplicationPause(bool pause) {
  if (!usable("OnApplicationPause")) return;
  ClientLog::Info("App {0}.", pause ? "paused" : "resumed");
  if (pause || transport_->State() != State::Connected) return;
  ClientLog::Debug("Sending ping");
  ping();
}

void TesselClient::SetHandler(const std::string& messageType, Handler handler) {
  if (!usable("AddHandler")) return;
  if (isMonitoring_) {
    ClientLog::Warn(
        "Registering handler for messageType={0} after message processing started. Messages of this may have already "
        "been dropped.",
        messageType);
  }
  if (!handlers_.emplace(messageType, std::move(handler)).second)
    ClientLog::Error("Handler for messageType={0} already exists. New handler not registered", messageType);
}

void TesselClient::RemoveHandler(const std::string& messageType) {
  if (usable("RemoveHandler") && handlers_.erase(messageType) == 0)
    ClientLog::Warn("No handler to remove from messageType={0}", messageType);
}

bool TesselClient::IsConnected() const { return usable("IsConnected") && transport_->State() == State::Connected; }

bool TesselClient::IsDisconnected() const {
  return usable("IsDisconnected") && transport_->State() == State::Disconnected;
}

Task<bool> TesselClient::WaitForSessionEstablished() {
  return usable("WaitForSessionEstablished") ? sessionSource_.task() : Task<bool>();
}

// ---- connection -----------------------------------------------------------------------------------------------------

std::optional<TesselError> TesselClient::send(const std::string& line) {
  ClientLog::Trace("Sending command via {0}: {1}", "transport", withoutToken(line));
  if (isDisposed_) return TesselError{ErrorCode::ClientDisposed, "Tessel client has been disposed"};
  const State state = transport_->State();
  if (!Preconditions::True(state == State::Connected, kWrongState, state, State::Connected))
    return TesselError{ErrorCode::TransportStateIncorrect, "Invalid transport state"};
  transport_->Send(line);
  return std::nullopt;
}

void TesselClient::ping() {
  lastPingAt_ = base::steadyNow();
  if (transport_->State() == State::Connected) send("5 ping");
}

void TesselClient::createSession() {
  isAuthenticated_ = false;
  if (transport_->State() != State::Connected) return;  // disconnected again: the next connection does this itself
  const auto client = std::to_string(static_cast<int32_t>(DeviceInfo::ClientId()));
  ++pendingSessions_;
  if (!send("5 session access_token:" + *accessToken_ + " cid:" + client)) return;
  ClientLog::Warn("Failed to establish a new session.");
  reestablishSession();
}

void TesselClient::reestablishSession() {
  if (isReestablishing_) return;
  if (reestablishments_ < settings_->MaxReestablishSessionAttempts) {
    isReestablishing_ = true;
    isAuthenticated_ = false;
    ++reestablishments_;
    ForceReconnect();
  } else {
    EstablishingSessionFailed.raise(
        TesselError{ErrorCode::CreateSessionMaxAttempsReached, "Reached max number of attempts to create a session"});
  }
}

void TesselClient::onStateChange(const tessel::StateChangeEventArgs& change) {
  ClientLog::Trace("Handle state change - {0}", change.State);
  if (change.State == State::Connected) {
    lastPingAt_ = base::steadyNow();
    reconnections_ = pendingSessions_ = 0;
    if (accessToken_) createSession();
  } else if (change.State == State::Disconnected && !isDisconnectionWanted_ &&
             transport_->State() == State::Disconnected) {  // unless it has reconnected in the meantime
    onConnectionLost();
  }
  StateChanged.raise(change);
}

void TesselClient::onConnectionLost() {
  if (settings_->MaxReconnectionAttempts != TesselSettings::UnlimitedRetryAttempts &&
      reconnections_ >= settings_->MaxReconnectionAttempts) {
    ClientLog::Info("Cannot establish connection with server in {0} attempts.", reconnections_);
    isMonitoring_ = false;
    return ConnectionPermanentlyFailed.raise();
  }
  mustReconnect_ = true;
  reconnectsAt_ = base::steadyNow();
  if (reconnections_ > 0) reconnectsAt_ = reconnectsAt_ + (previousDelay_ = NextDelay());
}

TimeSpan TesselClient::NextDelay() {
  // Clamps every result between 0 and the limit, even from the game's own function.
  const int64_t limit = settings_->ReconnectionIntervalMax.value_or(TesselSettings::Seconds(86400)).ticks;
  const auto limited = [limit](double ticks) {
    return std::isnan(ticks) || ticks <= 0 ? 0 : static_cast<int64_t>(std::min(ticks, static_cast<double>(limit)));
  };
  const auto interval = static_cast<double>(settings_->ReconnectionInterval.ticks);
  int64_t delay = 0;
  switch (settings_->ReconnectionStrategy) {
    case ReconnectionStrategy::Arithmetic:
      delay = limited(interval * reconnections_);
      break;
    case ReconnectionStrategy::Exponential:
      delay = limited(interval * std::pow(2.0, reconnections_ - 1));
      break;
    case ReconnectionStrategy::CustomFunction:
      delay = limited(static_cast<double>(settings_->ReconnectionDelayFunction(*settings_, reconnections_).ticks));
      break;
    default:
      ClientLog::Error("Unexpected ReconnectionStrategy {0}, defaulting to ReconnectionStrategy.Constant",
                       static_cast<int32_t>(settings_->ReconnectionStrategy));
      [[fallthrough]];
    case ReconnectionStrategy::Constant:
      delay = limited(interval);
  }
  if (!settings_->JitterStrategy) return {delay};
  switch (*settings_->JitterStrategy) {
    case JitterStrategy::Equal:
      return {delay / 2 + randomBetween(0, delay / 2)};
    case JitterStrategy::Decorrelated:
      return {
          limited(static_cast<double>(randomBetween(settings_->ReconnectionInterval.ticks, 3 * previousDelay_.ticks)))};
    default:
      ClientLog::Error("Unexpected JitterStrategy {0}, defaulting to JitterStrategy.Full",
                       static_cast<int32_t>(*settings_->JitterStrategy));
      [[fallthrough]];
    case JitterStrategy::Full:
      return {randomBetween(0, delay)};
  }
}

int64_t TesselClient::randomBetween(int64_t min, int64_t max) const {
  return base::uniformInt(min, max, settings_->JitterRandom ? settings_->JitterRandom : base::randomBytes);
}

void TesselClient::MonitorNetworkStatus() {
  const TimeSpan now = base::steadyNow();
  if (mustReconnect_) {
    if (now < reconnectsAt_) return;
    mustReconnect_ = false;
    ++reconnections_;
    Reconnect();
    return;
  }
  if (!isMonitoring_) return;
  const State state = transport_->State();
  const TimeSpan silence = now - lastReceivedAt_;
  if (state == State::Connected && silence >= settings_->PingTimeout && now - lastPingAt_ >= settings_->PingInterval)
    ping();
  if (silence >= settings_->ServiceTimeout) mustDropConnection_ = true;
  if (mustReconnect_ || !std::exchange(mustDropConnection_, false)) return;
  if (state != State::Connecting && state != State::Connected) return;
  isMonitoring_ = false;  // until the next attempt, which `Disconnect` triggers
  transport_->Disconnect();
}

// ---- messages from the server ---------------------------------------------------------------------------------------

void TesselClient::onLine(const std::string& line) {
  lastReceivedAt_ = base::steadyNow();
  ClientLog::Trace("Received message: {0}", line);
  try {
    if (line == "pong") {
      PongReceived.raise();
    } else if (line.starts_with("ipub ")) {
      LineReader fields(line, 4);
      const std::string type = fields.upToBlank(" type:");
      callHandler(type, fields.restOfLine(" msg:"));
    } else if (line.starts_with("session ")) {
      LineReader fields(line, 7);
      const int64_t app = asNumber(fields.upToBlank(" gid:"));
      onSessionEstablished(app, Pid(fields.upToBlank(" uid:")));
    } else if (line.starts_with("isys ")) {
      LineReader fields(line, 0);
      const bool isClosing = fields.upToBlank(" close:") == "1";
      const base::Value error = Json::Deserialize(fields.restOfLine(" error:"));
      if (!error.isMap()) throw base::BadFormat("The server's error cannot be read.");
      const auto text = [&](const char* key) {
        return error[key].isText() ? base::OptText(std::string(error[key].asText())) : std::nullopt;
      };
      const auto code = static_cast<int32_t>(error["errorCode"].isNull() ? 0 : error["errorCode"].asInt());
      onError(isClosing, {static_cast<ErrorCode>(code), text("errorMessage"), text("cmd"), text("payload")});
    } else {
      ClientLog::Error("Unhandled tessel message received. msg={0}", line.substr(0, 50));
    }
  } catch (...) {
    ClientLog::Error(std::current_exception(), "Unexpected exception in Tessel::ProcessMessage msg={0}", line);
  }
}

void TesselClient::callHandler(const std::string& type, const std::string& payload) {
  const auto found = handlers_.find(type);
  if (found == handlers_.end()) {
    if (missingHandlers_.insert(type).second) ClientLog::Warn("Missing handler for type={0}", type);
    return;
  }
  try {
    const Handler handler = found->second;  // a copy, as it may remove itself
    handler(payload);
  } catch (...) {
    ClientLog::Error(std::current_exception(), "HandleSorrelResponse error for messageType={0} message={1}", type,
                     payload);
  }
}

void TesselClient::onSessionEstablished(int64_t appId, Pid player) {
  ClientLog::Trace("New Tessel session established successfully.");
  isAuthenticated_ = true;
  isReestablishing_ = false;
  reestablishments_ = refusals_ = 0;
  pendingSessions_ = std::max(pendingSessions_ - 1, 0);
  sessionSource_.tryDone(true);
  SessionEstablished.raise({appId, player});
}

void TesselClient::onError(bool isClosing, const TesselError& error) {
  if (isClosing) Disconnect();
  if (error.CommandName == "session") {
    isReestablishing_ = false;
    pendingSessions_ = std::max(pendingSessions_ - 1, 0);  // the server may also end a session unasked
    if (pendingSessions_ > 0 && !isClosing) return;        // of an earlier token: the present one has no answer yet
  }
  const auto manual = [&](const char* message) {
    ClientLog::Error(std::string(message) + ", manual retry necessary. errorMsg={0}", error.Message.value_or(""));
    EstablishingSessionFailed.raise(error);
  };
  switch (error.Code) {
    case ErrorCode::Unauthorized:
      ClientLog::Debug("Tessel session has become inactive on the server side, attempting to reconnect...");
      if (isClosing) break;
      // Limits the retries, so that a rejected token is not sent for ever.
      if (refusals_++ < settings_->MaxReestablishSessionAttempts && accessToken_) return createSession();
      EstablishingSessionFailed.raise(error);
      break;
    case ErrorCode::SessionBadRequestMissingAccessToken:
      manual("Access token is missing");
      break;
    case ErrorCode::SessionBadRequestMissingClientId:
      manual("Missing client ID");
      break;
    case ErrorCode::SessionUnauhtorizedInvalidAuthenticationToken:
      manual("Invalid auth credentials");
      break;
    case ErrorCode::SessionBadRequestInvalidClientId:
      manual("Invalid client ID");
      break;
    case ErrorCode::SessionConflictAuthenticationInProgress:
      ClientLog::Warn("Tessel authentication is already in progress");
      break;
    case ErrorCode::SessionConflictAlreadyEstablished:
      ClientLog::Warn("Tessel session has already been established");
      break;
    default:
      ClientLog::Warn("Received unhandled error. errorCode={0} errorMsg={1}", static_cast<int32_t>(error.Code),
                      error.Message.value_or(""));
      ErrorReceived.raise(error);
  }
}

}  // namespace sdk
