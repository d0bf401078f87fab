// The realtime channel: a permanent connection to the publisher's services, which push events such as chat messages and
// changes of the team. It opens a session for the player, keeps the connection alive, detects when it is dead, and
// reconnects with growing delays.
//
//   client->SetHandler("conversation", [](const std::string& json) { … });
//   client->EstablishSession(token, snid, appId);
//
// Main thread only.
#pragma once

#include <map>
#include <set>

#include "sdk/services/realtime/transport.h"

namespace sdk {

namespace tessel {

enum class ErrorCode : int32_t {
  ClientDisposed = -1000,
  TransportStateIncorrect = -1001,
  CreateSessionMaxAttempsReached = -1002,
  BadRequest = 400,
  Unauthorized = 401,
  NotFound = 404,
  ServerError = 500,
  SessionBadRequestMissingAccessToken = 1001,
  SessionBadRequestMissingClientId = 1002,
  SessionUnauhtorizedInvalidAuthenticationToken = 1100,
  SessionBadRequestInvalidClientId = 1103,
  SessionConflictAuthenticationInProgress = 1201,
  SessionConflictAlreadyEstablished = 1202
};

}  // namespace tessel

// An error of the client or the server. Servers may send other codes; they are kept as numbers.
struct TesselError {
  tessel::ErrorCode Code;
  base::OptText Message;
  base::OptText CommandName, Payload;  // from the server
  std::string ToString() const;
};

struct SessionEstablishedEventArgs {
  int64_t AppId = 0;
  Pid PlayerId;
};

class TesselClientBase {
 public:
  using Handler = std::function<void(const std::string& payload)>;
  virtual ~TesselClientBase() = default;

  base::Event<> ConnectionPermanentlyFailed, PongReceived;
  base::Event<const SessionEstablishedEventArgs&> SessionEstablished;
  base::Event<const TesselError&> EstablishingSessionFailed, ErrorReceived;
  base::Event<const tessel::StateChangeEventArgs&> StateChanged;

  virtual bool Connect() = 0;
  virtual bool Reconnect() = 0;
  virtual void ForceReconnect() = 0;  // at the next frame
  virtual void Disconnect() = 0;      // without reconnecting
  virtual void OnApplicationPause(bool pause) = 0;
  virtual void SetHandler(const std::string& messageType, Handler handler) = 0;  // only one per type
  virtual void RemoveHandler(const std::string& messageType) = 0;
  virtual bool IsConnected() const = 0;
  virtual bool IsDisconnected() const = 0;   // not even trying to connect
  virtual bool IsAuthenticated() const = 0;  // whether the server has accepted the last session request
  virtual Task<bool> WaitForSessionEstablished() = 0;
  virtual bool EstablishSession(const base::OptText& accessToken, Snid snid, const base::OptText& appId) = 0;
  virtual bool EstablishSession(std::string accessToken) = 0;
  virtual void ForgetToken() = 0;  // for an expired token: reconnects without a session until there is a new one
  virtual void Dispose() = 0;
};

class TesselClient final : public TesselClientBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Tessel.TesselClient";
  TesselClient(std::shared_ptr<tessel::TransportBase> transport, std::shared_ptr<ThreadDispatcherBase> threadDispatcher,
               TesselSettingsPtr settings);
  ~TesselClient() override { Dispose(); }

  bool Connect() override { return begin("Connect", &tessel::TransportBase::Connect); }
  bool Reconnect() override { return begin("Reconnect", &tessel::TransportBase::Reconnect); }
  void ForceReconnect() override;
  void Disconnect() override;
  void OnApplicationPause(bool pause) override;
  void SetHandler(const std::string& messageType, Handler handler) override;
  void RemoveHandler(const std::string& messageType) override;
  bool IsConnected() const override;
  bool IsDisconnected() const override;
  bool IsAuthenticated() const override { return usable("IsAuthenticated") && isAuthenticated_; }
  Task<bool> WaitForSessionEstablished() override;
  bool EstablishSession(const base::OptText& accessToken, Snid snid, const base::OptText& appId) override;
  bool EstablishSession(std::string accessToken) override;
  void ForgetToken() override { accessToken_.reset(); }
  void Dispose() override;

  void MonitorNetworkStatus();  // called once per frame
  base::TimeSpan NextDelay();   // before the next reconnect

 private:
  bool usable(std::string_view operation) const;
  bool begin(std::string_view operation, bool (tessel::TransportBase::*connect)());
  std::optional<TesselError> send(const std::string& line);
  void ping();
  void createSession();
  void reestablishSession();
  void onStateChange(const tessel::StateChangeEventArgs& change);
  void onConnectionLost();
  void onLine(const std::string& line);
  void callHandler(const std::string& type, const std::string& payload);
  void onSessionEstablished(int64_t appId, Pid player);
  void onError(bool isClosing, const TesselError& error);
  int64_t randomBetween(int64_t min, int64_t max) const;

  const std::shared_ptr<tessel::TransportBase> transport_;
  const TesselSettingsPtr settings_;
  std::shared_ptr<IHeartBeat> heartBeat_;
  base::Subscriptions subscriptions_;
  base::OptText accessToken_;
  std::map<std::string, Handler> handlers_;
  std::set<std::string> missingHandlers_;  // already logged

  // Whether the connection is monitored, and whether it must reconnect. If both are false, it is stopped.
  bool isMonitoring_ = false, mustReconnect_ = false;
  bool isDisconnectionWanted_ = false, mustDropConnection_ = false;
  bool isAuthenticated_ = false, isReestablishing_ = false, isDisposed_ = false;
  int32_t reestablishments_ = 0, reconnections_ = 0, refusals_ = 0, pendingSessions_ = 0;
  base::TimeSpan lastReceivedAt_, lastPingAt_, reconnectsAt_, previousDelay_;
  TaskSource<bool> sessionSource_;
};

}  // namespace sdk

template <>
struct base::Names<sdk::tessel::ErrorCode> {
  using enum sdk::tessel::ErrorCode;
  static constexpr EnumName list[] = {
      {"ClientDisposed", ClientDisposed},
      {"TransportStateIncorrect", TransportStateIncorrect},
      {"CreateSessionMaxAttempsReached", CreateSessionMaxAttempsReached},
      {"BadRequest", BadRequest},
      {"Unauthorized", Unauthorized},
      {"NotFound", NotFound},
      {"ServerError", ServerError},
      {"SessionBadRequestMissingAccessToken", SessionBadRequestMissingAccessToken},
      {"SessionBadRequestMissingClientId", SessionBadRequestMissingClientId},
      {"SessionUnauhtorizedInvalidAuthenticationToken", SessionUnauhtorizedInvalidAuthenticationToken},
      {"SessionBadRequestInvalidClientId", SessionBadRequestInvalidClientId},
      {"SessionConflictAuthenticationInProgress", SessionConflictAuthenticationInProgress},
      {"SessionConflictAlreadyEstablished", SessionConflictAlreadyEstablished}};
};
