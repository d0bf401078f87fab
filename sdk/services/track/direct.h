// Sends calls immediately, one by one or many together, and returns the server's answers. Uses the server's older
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
  Text Channel = {};
  Taxonomy Levels = {};
  Whole ExternalSendId = {};
  std::optional<ClientId> FromClientId = {}, ToClientId = {};
  Whole ToGameId = {};
  std::optional<Snid> ToSnid = {};
  std::optional<Qid> ToQid = {};
  std::optional<Pid> FromPlayerId = {}, TargetPlayerId = {}, SendPlayerId = {};
  void Write(Data& data) const;
};
struct SendKeyChange {
  std::string SendKeyOld;
  Text OverrideChannel = {};
  Taxonomy Overrides = {};
  Whole OverrideExternalSendId = {};
  std::array<Text, 5> OverrideKeys = {};
  Yes SetNewSendTime = {};
  std::optional<ClientId> OverrideFromClientId = {}, OverrideToClientId = {};
  Whole OverrideToGameId = {};
  std::optional<Snid> OverrideToSnid = {};
  std::optional<Qid> OverrideToQid = {};
  std::optional<Pid> OverrideFromPlayerId = {}, OverrideTargetPlayerId = {}, OverrideSendPlayerId = {};
  void Write(Data& data) const;
};
struct AnalyticsFlow {
  Text Flow;
  bool IsSandbox = false;
};

class DirectCalls {
 public:
  DirectCalls(ServiceClientPtr client, AppLoadIds& ids, Hooks& hooks, StandardProps writeStandardProps = writeFolio);

  template <Trackable T>
  Task<Result<>> Log(T what, std::optional<base::Date> at = {}) {
    static_assert(T::kind.Version.empty(), "events with a version go through the queue");
    Own own;
    if constexpr (requires { what.OverrideSnid, what.Qid; }) own = {!what.OverrideSnid, !what.Qid};
    if constexpr (std::is_same_v<T, Auth>) own.complete = what.AuthFlow && what.SessionId;
    if (!maySpeak(T::kind.Speaker, own)) return base::finished(refusal());
    if constexpr (requires { what.Own(); }) {
      if (!what.Own() && client_->Session()->HasPlayerId()) what.Own() = client_->Session()->PlayerId();
    }
    hooks_.CallsGenerated.raise(T::kind.Name, 1);  // counts incomplete calls, too
    return send(makeEvent(what, at), T::kind.Speaker, own);
  }

  AppLoadIds& LoadIds() const { return ids_; }

  // Sends all calls together, or none if one is incomplete.
  using Accepted = Result<std::vector<bool>, SendError>;  // in the order of the calls
  Task<Accepted> LogMulti(const std::vector<EventPtr>& calls);
  Task<Accepted> LogMultiCount(const std::vector<EventPtr>& counts);
  Task<SendResult> LogBatch(std::vector<EventPtr> calls);
  Task<SendResult> LogEvents(std::vector<EventPtr> events);  // may include calls

  using SendKey = Result<Text, SendError>;  // may be empty
  Task<SendKey> BuildSendKey(const SendKeyOrder& order) { return askForKey("buildSendKey", order); }
  Task<SendKey> RebuildSendKey(const SendKeyChange& change) { return askForKey("rebuildSendKey", change); }

  Task<Result<AnalyticsFlow, SendError>> GetAnalyticsFlow(const std::string& appId) {
    return flow("getAnalyticsFlow", appId);
  }
  Task<Result<AnalyticsFlow, SendError>> GetSandboxAndAnalyticsFlow(const std::string& appId) {
    return flow("getSandboxAndAnalyticsFlow", appId);
  }

 private:
  struct Own {  // which values the call sets itself
    bool writeSnid = true, writeQid = true, complete = true;
  };
  static Result<> refusal() { return Result<>::Error({}, "Precondition failed"); }
  bool maySpeak(Speaker speaker, const Own& own) const;
  Task<Result<>> send(const EventPtr& call, Speaker speaker, const Own& own);
  bool writeSpeaker(Data& data, Speaker speaker, const Own& own) const;
  void writeIds(Data& data) const;
  void writeAppLoadId(Data& data) const;
  bool counted(const std::vector<EventPtr>& events) const;  // false if one is incomplete
  Task<Accepted> sendAll(const std::string& path, const char* list, const std::vector<EventPtr>& calls, bool named);
  template <class Order>
  Task<SendKey> askForKey(const char* what, const Order& order) {
    Data data;
    order.Write(data);
    return requestKey(what, std::move(data));
  }
  Task<SendKey> requestKey(const std::string& what, Data data);
  Task<Result<AnalyticsFlow, SendError>> flow(const std::string& which, const std::string& appId);

  const ServiceClientPtr client_;
  AppLoadIds& ids_;
  Hooks& hooks_;
  const StandardProps writeStandardProps_;
};

}  // namespace sdk::track
