// Sends calls immediately, one by one or many together, and returns the server's responses. Uses the server's older
// interface, including its queries about calls.
//
//   package.Direct().Log(Level{.Reached = 4});        the same calls as for the queue
//
// The game itself uses the queue in service.h, which keeps events until the server has them. Here nothing is stored or
// retried.
#pragma once

#include "sdk/services/track/calls.h"
#include "sdk/services/track/sender.h"

namespace sdk::track {

// The data behind a send key. The server creates the key, and later calls send it instead of this data.
struct SendKeyOrder {
  OptText Channel = {};
  Taxonomy Levels = {};
  OptInt ExternalSendId = {};
  std::optional<ClientId> FromClientId = {}, ToClientId = {};
  OptInt ToGameId = {};
  std::optional<Snid> ToSnid = {};
  std::optional<Qid> ToQid = {};
  std::optional<Pid> FromPlayerId = {}, TargetPlayerId = {}, SendPlayerId = {};
  void Write(Data& data) const;
};
struct SendKeyChange {
  std::string SendKeyOld;
  OptText OverrideChannel = {};
  Taxonomy Overrides = {};
  OptInt OverrideExternalSendId = {};
  std::array<OptText, 5> OverrideKeys = {};
  OptBool SetNewSendTime = {};
  std::optional<ClientId> OverrideFromClientId = {}, OverrideToClientId = {};
  OptInt OverrideToGameId = {};
  std::optional<Snid> OverrideToSnid = {};
  std::optional<Qid> OverrideToQid = {};
  std::optional<Pid> OverrideFromPlayerId = {}, OverrideTargetPlayerId = {}, OverrideSendPlayerId = {};
  void Write(Data& data) const;
};
struct AnalyticsFlow {
  OptText Flow;
  bool IsSandbox = false;
};

class DirectCalls {
 public:
  DirectCalls(ServiceClientPtr client, AppLoadIds& ids, Hooks& hooks, StandardProps writeStandardProps = WriteFolio);

  template <Trackable T>
  Task<Result<>> Log(T what, std::optional<base::Date> at = {}) {
    static_assert(T::kind.Version.empty(), "events with a version go through the queue");
    SenderOptions options;
    if constexpr (requires { what.OverrideSnid, what.Qid; }) options = {!what.OverrideSnid, !what.Qid};
    if constexpr (std::is_same_v<T, Auth>) options.isComplete = what.AuthFlow && what.SessionId;
    if (!checkSender(T::kind.SenderIds, options)) return base::finished(refusal());
    if constexpr (requires { what.OwnPlayerId(); }) {
      if (!what.OwnPlayerId() && client_->Session()->HasPlayerId()) what.OwnPlayerId() = client_->Session()->PlayerId();
    }
    hooks_.CallsGenerated.raise(T::kind.Name, 1);  // counts incomplete calls, too
    return send(MakeEvent(what, at), T::kind.SenderIds, options);
  }

  AppLoadIds& LoadIds() const { return ids_; }

  // Sends all calls together, or none if one is incomplete.
  using Accepted = Result<std::vector<bool>, SendError>;  // in the order of the calls
  Task<Accepted> LogMulti(const std::vector<EventPtr>& calls);
  Task<Accepted> LogMultiCount(const std::vector<EventPtr>& counts);
  Task<SendResult> LogBatch(std::vector<EventPtr> calls);
  Task<SendResult> LogEvents(std::vector<EventPtr> events);  // may include calls

  using SendKey = Result<OptText, SendError>;  // may be empty
  Task<SendKey> BuildSendKey(const SendKeyOrder& order) { return askForKey("buildSendKey", order); }
  Task<SendKey> RebuildSendKey(const SendKeyChange& change) { return askForKey("rebuildSendKey", change); }

  Task<Result<AnalyticsFlow, SendError>> GetAnalyticsFlow(const std::string& appId) {
    return requestFlow("getAnalyticsFlow", appId);
  }
  Task<Result<AnalyticsFlow, SendError>> GetSandboxAndAnalyticsFlow(const std::string& appId) {
    return requestFlow("getSandboxAndAnalyticsFlow", appId);
  }

 private:
  struct SenderOptions {
    bool writesSnid = true, writesQid = true;  // false: the call sets the value itself
    bool isComplete = true;                    // false: a value is missing that this kind of call needs
  };
  static Result<> refusal() { return Result<>::Error({}, "Precondition failed"); }
  bool checkSender(SenderIds sender, const SenderOptions& options) const;
  Task<Result<>> send(const EventPtr& call, SenderIds sender, const SenderOptions& options);
  bool writeSender(Data& data, SenderIds sender, const SenderOptions& options) const;
  void writeIds(Data& data) const;
  void writeAppLoadId(Data& data) const;
  bool countIfComplete(const std::vector<EventPtr>& events) const;  // false if one is incomplete
  enum class CallNames : uint8_t { Written, LeftOut };
  Task<Accepted> sendAll(const std::string& path, const char* list, const std::vector<EventPtr>& calls,
                         CallNames names);
  template <class Order>
  Task<SendKey> askForKey(const char* operation, const Order& order) {
    Data data;
    order.Write(data);
    return requestKey(operation, std::move(data));
  }
  Task<SendKey> requestKey(const std::string& operation, Data data);
  Task<Result<AnalyticsFlow, SendError>> requestFlow(const std::string& operation, const std::string& appId);

  const ServiceClientPtr client_;
  AppLoadIds& ids_;
  Hooks& hooks_;
  const StandardProps writeStandardProps_;
};

}  // namespace sdk::track
