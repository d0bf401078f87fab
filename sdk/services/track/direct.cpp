#include "sdk/services/track/direct.h"

#include "sdk/net/service_utils.h"
#include "sdk/services/track/call_words.h"
#include "sdk/tasks/task.h"

namespace sdk::track {
namespace {

constexpr const char *kTrackPath = "/track/", *kNoPlayer = "serviceClient.Session.Qid cannot be parsed";

// The value for "qid": the player id or, without one, the account id.
base::OptText senderIdOf(const ServiceSession& session) {
  return session.HasPlayerId() ? session.PlayerId().ToString() : session.Qid().ToString();
}

// Accepts "true" and "false", ignoring case; empty for anything else.
std::optional<bool> yesOrNo(const base::Value& response) {
  return CollectionsUtil::ConvertValue<bool>(CollectionsUtil::ConvertValue<std::string>(response).value_or(""));
}

// Reads a successful response; a failure becomes an error that says whether to retry.
template <class Response, class Content, class Read>
Task<Result<Response, SendError>> readResponse(Task<ServiceClientResult<Content>> call, Read read) {
  using R = Result<Response, SendError>;
  const ServiceClientResult<Content> result = co_await call.inlined();
  co_return ServiceUtils::ExtractResponse(
      result, [&](const Content& response) { return R::Success(read(response)); },
      [](ErrorInfo<>::Inner error, bool isRetryable) {
        return R::Error({isRetryable}, error ? error->Message : base::OptText(), error);
      });
}

template <class Response>
Task<Result<Response, SendError>> refusedSend(const char* message) {
  return base::finished(Result<Response, SendError>::Error({}, message));
}

}  // namespace

void SendKeyOrder::Write(Data& data) const {
  data.Put("channel", Channel)
      .PutLevels(Levels)
      .IfSet("externalSendId", ExternalSendId)
      .IfSet("fromClientId", FromClientId)
      .IfSet("toClientId", ToClientId)
      .IfSet("toGameId", ToGameId)
      .IfSet("toSnid", ToSnid)
      .IfSet("toQid", ToQid)
      .IfSet("fromPlayerId", FromPlayerId)
      .IfSet("targetPlayerId", TargetPlayerId)
      .IfSet("sendPlayerId", SendPlayerId);
}

void SendKeyChange::Write(Data& data) const {
  data.Needs(!SendKeyOld.empty(), "!string.IsNullOrEmpty(sendKeyOld)")
      .Put("sendKeyOld", SendKeyOld)
      .PutOverrides(Overrides)
      .IfSet("overrideChannel", OverrideChannel)
      .IfSet("overrideExternalSendId", OverrideExternalSendId)
      .IfSet("setNewSendTime", SetNewSendTime);
  for (size_t i = 0; i < OverrideKeys.size(); ++i) data.IfSet("overrideKey" + std::to_string(i + 1), OverrideKeys[i]);
  data.IfSet("overrideFromClientId", OverrideFromClientId)
      .IfSet("overrideToClientId", OverrideToClientId)
      .IfSet("overrideToGameId", OverrideToGameId)
      .IfSet("overrideToSnid", OverrideToSnid)
      .IfSet("overrideToQid", OverrideToQid)
      .IfSet("overrideFromPlayerId", OverrideFromPlayerId)
      .IfSet("overrideTargetPlayerId", OverrideTargetPlayerId)
      .IfSet("overrideSendPlayerId", OverrideSendPlayerId);
}

DirectCalls::DirectCalls(ServiceClientPtr client, AppLoadIds& ids, Hooks& hooks, StandardProps writeStandardProps)
    : client_(std::move(client)), ids_(ids), hooks_(hooks), writeStandardProps_(writeStandardProps) {
  sdk::Log<Sender>::Trace("Constructing TrackServiceJson with {0}", client_->Settings()->QorvaneServiceUrl);
}

bool DirectCalls::checkSender(SenderIds sender, const SenderOptions& options) const {
  switch (sender) {
    case SenderIds::Message:
    case SenderIds::MessageSendKey:
    case SenderIds::Click:
    case SenderIds::ClickSendKey:
      return static_cast<bool>(Preconditions::True(client_->HasUserAuth(), "serviceClient.HasUserAuth"));
    case SenderIds::Auth:
    case SenderIds::Transition:
      return Preconditions::NotNull(client_->Session(), "serviceClient.Session") &&
             Preconditions::True(options.isComplete, "authFlow, sessionId");
    default:
      return true;  // a missing session is only detected later, so that the call still counts
  }
}

void DirectCalls::writeIds(Data& data) const {
  data.Put("qid", senderIdOf(*client_->Session()))
      .Put("clientId", std::to_string(static_cast<int64_t>(DeviceInfo::ClientId())));
}

void DirectCalls::writeAppLoadId(Data& data) const {
  if (const auto id = ids_.Current()) data.Put("appLoadId", std::to_string(*id));
}

// Writes the sender; each kind of call has its own members for it.
bool DirectCalls::writeSender(Data& data, SenderIds sender, const SenderOptions& options) const {
  const ServiceSessionPtr session = client_->Session();
  if (!session) return false;
  const auto putPlayer = [&] { WritePlayer(data, *client_); };
  const auto putAccount = [&](const char* network, const char* qid) {
    data.Put(network, session->Snid()).Put(qid, session->Qid());
  };
  const auto putPublisher = [&] {
    data.Put("overrideSnid", std::to_string(static_cast<int32_t>(Snid::QorvaneNetwork)));
  };
  switch (sender) {
    case SenderIds::Standard:
    case SenderIds::OwnIds:
      if (!writeStandardProps_(data, *client_, options.writesSnid, options.writesQid)) return false;
      putPlayer();
      break;
    case SenderIds::WithoutPlayerId:
      if (!writeStandardProps_(data, *client_, kWithSnid, kWithQid)) return false;
      break;
    case SenderIds::Auth:
      writeIds(data);
      putPlayer();
      break;
    case SenderIds::Transition:
      putPlayer();
      writeAppLoadId(data);
      writeIds(data);
      putAccount("primarySn", "primaryQid");
      return true;
    case SenderIds::MessageSendKey:
      data.Put("clientId", std::to_string(static_cast<int64_t>(DeviceInfo::ClientId())));
      putAccount("fromPrimarySn", "fromPrimaryQid");
      putPublisher();
      break;
    case SenderIds::Message:
      writeIds(data);
      putPublisher();
      putAccount("fromPrimarySn", "fromPrimaryQid");
      break;
    case SenderIds::ClickSendKey:
      if (!writeStandardProps_(data, *client_, kWithSnid, kWithQid)) return false;
      putAccount("targetPrimarySn", "targetPrimaryQid");
      break;
    case SenderIds::Click:
      putPublisher();
      writeIds(data);
      putAccount("targetPrimarySn", "targetPrimaryQid");
      break;
  }
  writeAppLoadId(data);
  return true;
}

Task<Result<>> DirectCalls::send(const EventPtr& call, SenderIds sender, const SenderOptions& options) {
  if (!call) co_return refusal();
  Trace(*call);
  Data further;
  if (!writeSender(further, sender, options)) co_return Result<>::Error({}, kNoPlayer);
  std::string operation = call->Name;
  operation.front() = static_cast<char>(std::toupper(static_cast<unsigned char>(operation.front())));
  const auto sendTask = client_->RequestString(kTrackPath + ("log" + operation), WebMethod::Post,
                                               "{" + call->Data + "," + further.Text() + "}");
  const StringResult result = co_await sendTask.inlined();
  if (!result.IsSuccessful()) co_return Result<>::Error(ErrorInfo<>::Inner(result.ErrorInfo()));
  if (result.ResponseValue == "true") co_return Result<>::Success();
  co_return Result<>::Error(result.ResponseValue.value_or(""), "Server returned unrecognized data for track call.");
}

// Incomplete events are null, and then none of the batch may be sent.
static bool areComplete(const std::vector<EventPtr>& events) {
  return std::all_of(events.begin(), events.end(), [](const EventPtr& event) {
    return static_cast<bool>(Preconditions::NotNull(event, "tEvent is TrackEvent"));
  });
}

bool DirectCalls::countIfComplete(const std::vector<EventPtr>& events) const {
  if (!areComplete(events)) return false;
  for (const EventPtr& event : events) {
    if (event->IsCall()) hooks_.CallsGenerated.raise(event->Name, 1);
  }
  return true;
}

Task<SendResult> DirectCalls::LogBatch(std::vector<EventPtr> calls) {
  if (!countIfComplete(calls)) return refusedSend<std::vector<EventVerdict>>("Precondition failed");
  return Sender(client_, ids_, writeStandardProps_).SendCalls(std::move(calls));
}

Task<SendResult> DirectCalls::LogEvents(std::vector<EventPtr> events) {
  if (!countIfComplete(events)) return refusedSend<std::vector<EventVerdict>>("Precondition failed");
  return Sender(client_, ids_, writeStandardProps_).Send(std::move(events));
}

Task<DirectCalls::Accepted> DirectCalls::LogMulti(const std::vector<EventPtr>& calls) {
  if (!countIfComplete(calls)) return refusedSend<std::vector<bool>>("Precondition failed");
  return sendAll("logMulti", "data", calls, CallNames::Written);
}

Task<DirectCalls::Accepted> DirectCalls::LogMultiCount(const std::vector<EventPtr>& counts) {
  if (!areComplete(counts)) return refusedSend<std::vector<bool>>("Precondition failed");
  hooks_.CallsGenerated.raise(Count::kind.Name, static_cast<int32_t>(counts.size()));
  return sendAll("logMultiCount", "logs", counts, CallNames::LeftOut);
}

Task<DirectCalls::Accepted> DirectCalls::sendAll(const std::string& path, const char* list,
                                                 const std::vector<EventPtr>& calls, CallNames names) {
  TraceOperation(path, calls.size());
  std::string body = std::string("{\"") + list + "\":[";
  for (const EventPtr& call : calls) {
    if (names == CallNames::Written) {
      WriteRecord(body, *call, RecordIndex::LeftOut);
    } else {
      ((body += body.back() == '[' ? "{" : ",{") += call->Data) += '}';
    }
  }
  Data further;
  if (!writeStandardProps_(further, *client_, kWithSnid, kWithQid)) return refusedSend<std::vector<bool>>(kNoPlayer);
  WritePlayer(further, *client_);
  writeAppLoadId(further);
  return readResponse<std::vector<bool>>(
      client_->RequestString(kTrackPath + path, WebMethod::Post, body + "]," + further.Text() + "}"),
      [](const base::OptText& response) {
        std::vector<bool> accepted;
        const base::Value list = Json::Deserialize(response.value_or(""));
        for (const base::Value& entry : list.asList()) accepted.push_back(yesOrNo(entry).value_or(false));
        return accepted;
      });
}

Task<DirectCalls::SendKey> DirectCalls::requestKey(const std::string& operation, Data data) {
  if (!Preconditions::NotNull(client_->Session(), "serviceClient.Session"))
    return refusedSend<OptText>("Precondition failed");
  TraceOperation(operation);
  if (!data.IsComplete()) {
    const char* message = operation == "buildSendKey" ? "Precondition failed when creating BuildSendKey"
                                                      : "Precondition failed when creating RebuildSendKey";
    return refusedSend<OptText>(message);
  }
  writeIds(data);
  writeAppLoadId(data);
  return readResponse<OptText>(client_->RequestString(kTrackPath + operation, WebMethod::Post, "{" + data.Text() + "}"),
                               [](const base::OptText& response) { return yesOrNo(response) ? OptText() : response; });
}

Task<Result<AnalyticsFlow, SendError>> DirectCalls::requestFlow(const std::string& operation,
                                                                const std::string& appId) {
  TraceOperation(operation);
  if (!Preconditions::NotNull(client_->Session(), "serviceClient.Session"))
    return refusedSend<AnalyticsFlow>("Precondition failed");
  Data data;
  data.Put("appId", appId);
  return readResponse<AnalyticsFlow>(
      client_->RequestJson(kTrackPath + operation, WebMethod::Post, "{" + data.Text() + "}"),
      [](const base::Value& response) {
        const base::Value* found = response.find<base::Kind::Map>("data");
        if (!found) return AnalyticsFlow();
        const std::string flow = CollectionsUtil::GetString(*found, "analyticsFlow");
        return AnalyticsFlow{flow.empty() ? OptText() : OptText(flow), CollectionsUtil::GetBool(*found, "isSandbox")};
      });
}

}  // namespace sdk::track
