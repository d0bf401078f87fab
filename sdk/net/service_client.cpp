/*
 * Sends calls to the services and turns their endings into results. Send checks a call, writes its
 * body as text and adds the player's headers; transmit compresses the body, creates the request
 * and waits for it up to the service timeout; resultOf logs and converts the outcome. Back in
 * Send, a 403 may be reported as a lost session. SetSession and the token event of the session
 * drive the ready state that others wait for. The client may be destroyed during a wait, so code
 * after one uses locals or tests its life first.
 */
#include "sdk/net/service_client.h"

#include "base/data/compress.h"
#include "base/tasks/pool.h"
#include "sdk/core/device_info.h"
#include "sdk/core/events_util.h"
#include "sdk/core/json.h"
#include "sdk/net/log_text.h"
#include "sdk/tasks/task_util.h"

namespace sdk {
namespace {

using ClientLog = Log<ServiceClient>;

// Shows the call as a curl command for the log, with safe quoting.
struct CurlCall {
  // Both members are references, so the object must not outlive the request and the body.
  const WebRequestBase& request;
  const base::OptText& body;  // never compressed, unlike the request's

  // A quote inside the text closes the quoting, is added escaped, and opens it again: it's becomes
  // 'it'\''s'.
  static std::string quoted(std::string_view text) { return "'" + base::replaceAll(text, "'", "'\\''") + "'"; }
  std::string ToString() const {
    std::string line = "curl -i -X " + VerbOf(request.Call.Method);
    // The body is shown uncompressed, so this header would make the command wrong.
    for (const auto& [name, value] : request.Call.Headers)
      if (name != "Content-Encoding") line += " -H " + quoted(name + ":" + value);
    if (body) line += " -d " + quoted(*body);
    return line + " " + quoted(request.Call.Url);
  }
};

bool headerEquals(const base::OptText& header, std::string_view text) {
  return header && base::equalIgnoringCase(*header, text);
}

// Compressing more than this takes too long for a frame, so it happens on another thread.
constexpr size_t kLargeBodyBytes = 64 * 1024;

struct Packed {
  std::string bytes;
  bool isCompressed = false;
};
// Short texts can grow, as gzip adds at least 18 bytes of header and trailer. In that case the
// original bytes are kept and isCompressed is false, so no gzip header is set for them.
Packed pack(std::string bytes) {
  std::string packed = base::pack(bytes, base::Packing::Gzip, 1);
  const bool isCompressed = packed.size() < bytes.size();
  return {isCompressed ? std::move(packed) : std::move(bytes), isCompressed};
}

// For calls that end before anything is sent: the result has neither request nor response.
StringResult refused(TransportError error, base::OptText message = {}) {
  return {error, nullptr, nullptr, std::move(message)};
}

}  // namespace

base::OptText ServiceBody::Text() const {
  if (IsText()) return std::get<std::string>(content_);
  if (IsParams()) return Json::Serialize(std::get<base::Value>(content_));
  return std::nullopt;
}

Task<JsonResult> ServiceClientBase::SendForJson(ServiceCall call) {
  // Calls with a plain value or no body, unless simple, skip this test and go on to Send.
  if ((call.Simple || call.Body.IsText()) && !Preconditions::False(IsDisposed(), "disposed")) {
    co_return JsonResult(refused(TransportError::PreconditionFailed, "Service Client is disposed"));
  }
  call.AsJson = true;
  const auto sendTask = Send(std::move(call));
  const StringResult result = co_await sendTask.inlined();
  if (!result.IsSuccessful()) co_return JsonResult(result);
  base::Value parsed = Json::TryDeserialize(result.ResponseValue);
  // Only a JSON object counts as a response: [1, 2] or 5 is valid JSON but ends in the error
  // below, with the response attached.
  if (parsed.isMap()) co_return JsonResult(std::move(parsed), result.Request, result.Response);
  co_return JsonResult(TransportError::CouldNotDeserializeResponse, result.Request, result.Response);
}

ServiceClient::ServiceClient(std::shared_ptr<WebClientBase> webClient, ServicesSettingsPtr settings) {
  const bool hasClient = Preconditions::NotNull(webClient), hasSettings = Preconditions::NotNull(settings);
  // A client without a web client or settings is disposed from the start, so it refuses calls and
  // never uses the null pointers.
  isDisposed_ = !hasClient || !hasSettings;
  webClient_ = std::move(webClient);
  settings_ = std::move(settings);
}

ServicesSettingsPtr ServiceClient::Settings() const {
  return Preconditions::False(isDisposed_, "disposed") ? settings_ : nullptr;
}

bool ServiceClient::HasUserAuth() const {
  return Preconditions::False(isDisposed_, "disposed") && isUsable() && session_ && session_->HasToken() &&
         !hasInternalAuth_;
}

Task<bool> ServiceClient::WaitForReady() { return isDisposed_ ? Task<bool>() : readySource_.task(); }

void ServiceClient::SetAdditionnalHeaders(std::optional<WebHeaders> headers) {
  if (Preconditions::False(isDisposed_, "disposed")) additionalHeaders_ = std::move(headers);
}
void ServiceClient::SetInternalAuth() {
  if (Preconditions::False(isDisposed_, "disposed")) hasInternalAuth_ = true;
}
void ServiceClient::SetQvAppLoadId(std::optional<int64_t> id) {
  if (Preconditions::False(isDisposed_, "disposed")) appLoadId_ = id;
}

void ServiceClient::SetSession(ServiceSessionPtr session) {
  if (!Preconditions::False(isDisposed_, "disposed")) return;
  session_ = session;
  if (!session) return;
  events_.SessionIsSet.raise();
  // If the session already has a token, waiting tasks complete before Ready is raised; when the
  // token comes later, broadcastIfReady completes them after the event.
  if (HasUserAuth()) readySource_.tryDone(true);
  broadcastIfReady();
  // The handler looks at the current session_, whichever session raised the event, so an older
  // session cannot make the client ready by itself.
  tokenSubscriptions_ += session->TokenSet.on([this] {
    if (!isDisposed_) broadcastIfReady();
  });
}

void ServiceClient::broadcastIfReady() {
  if (HasUserAuth()) events_.Ready.raise();
  const bool isReady = HasUserAuth();  // a listener may have logged out
  // An open wait ends once there is a token and otherwise stays open. A finished one is replaced
  // only when the player is gone, and kept while the player is still logged in.
  if (!readySource_.task().ended()) {
    if (isReady) readySource_.tryDone(true);
  } else if (!isReady) {
    readySource_ = {};  // the next wait is for the next player
  }
}

// Later entries replace earlier ones of the same name: first the client's basics, then the
// additional headers, then those of the call. The session's token and network come last, so no
// caller can replace them while a session is in use.
WebHeaders ServiceClient::ownHeaders(const ServiceCall& call) {
  WebHeaders headers;
  const auto& settings = call.Options.Settings ? call.Options.Settings : settings_;
  headers.set("app-id", settings->QorvaneAppId.value_or(""));
  headers.set("client-id", std::to_string(static_cast<int32_t>(DeviceInfo::ClientId())));
  if (hasInternalAuth_) headers.set("auth-type", "app");
  if (appLoadId_) headers.set("Qv-App-Load-Id", std::to_string(*appLoadId_));
  // Taken out and emptied in one step, so these headers go with one call only.
  if (const auto additional = std::exchange(additionalHeaders_, std::nullopt)) {
    for (const auto& [name, value] : *additional) headers.set(name, value);
  }
  if (call.Headers) {
    for (const auto& [name, value] : *call.Headers) headers.set(name, value);
  }
  // A session given with the call wins over the client's own, but internal auth leaves out both.
  const auto& session = call.Options.Session ? call.Options.Session : session_;
  if (session && session->HasToken() && !hasInternalAuth_) {
    headers.set("Authorization", "token " + session->Token());
    headers.set("network-id", std::to_string(static_cast<int32_t>(session->Snid())));
  }
  return headers;
}

Task<StringResult> ServiceClient::Send(ServiceCall call) {
  // Comes before the first look at a member that the client's own thread may be changing.
  if (!Preconditions::True(IsOnItsThread(), OtherThread))
    co_return refused(TransportError::PreconditionFailed, OtherThread);
  MultiPreconditions checks;
  checks.False(isDisposed_, "disposed");
  checks.NotNull(call.Uri, "uri");
  if (!checks.IsSuccessful()) {
    co_return refused(TransportError::PreconditionFailed, "Service Client is disposed or uri is null");
  }
  base::OptText body;
  try {
    body = call.Body.Text();
  } catch (const base::Error&) {
    // The additional headers were meant for this call; left in place, they would go out with the
    // next one.
    if (!call.Simple) additionalHeaders_.reset();
    co_return refused(TransportError::CouldNotSerializeRequest);
  }
  const bool isInPlayersName = !call.Simple;
  if (isInPlayersName) call.Headers = ownHeaders(call);
  const auto alive = life_.ref();
  // Remembered to notice a logout or a new login during the call. A 403 for the old token must not
  // end the new session.
  const std::string tokenBefore = token();
  const auto sendTask = transmit(std::move(call), std::move(body));
  const StringResult result = co_await sendTask.inlined();
  // The order matters: token() reads members, so alive has to be tested before it.
  if (isInPlayersName && alive && tokenBefore == token()) reportLostSession(result);
  co_return result;
}

// Reports an expired session or a deleted account to all listeners; only called if the session has not changed since
// the request.
void ServiceClient::reportLostSession(const StringResult& result) {
  // Other statuses say nothing about the session, even if they carry the same headers.
  if (!result.Response || result.Response->Status != 403) return;
  const base::OptText category = result.Response->GetHeader("ERROR-CATEGORY");
  Logger& log = Log<ServiceClientBase>::Instance();
  if (headerEquals(category, "pbr.auth.Expired") || headerEquals(category, "pbr.auth.NetworkTokenInvalid")) {
    log.Warn("The session has ended. Log in again.");
    EventsUtil::SafeInvoke(SessionExpired, log);
  } else if (headerEquals(category, "pbr.auth.Exception") &&
             headerEquals(result.Response->GetHeader("ERROR-MESSAGE"), "qis.account.accountNotFound")) {
    EventsUtil::SafeInvoke(AccountDeleted, log);
  }
}

// Logs how the request has ended, and throws if it has failed with an exception.
static StringResult resultOf(const Task<WebResult>& sendTask, const WebRequestPtr& request, const std::string& uri,
                             int32_t number) {
  // A cancelled task has no value to read, so it is turned into a result before value() is
  // reached.
  if (sendTask.outcome() == base::Outcome::Cancelled) {
    ClientLog::Info("Response #{1} - Service Call to {0} was canceled.", ForLog(uri), number);
    return StringResult(TransportError::Unknown, request, nullptr, "Web request canceled.");
  }
  if (sendTask.outcome() == base::Outcome::Faulted) {
    ClientLog::Info(sendTask.errors().front(), "Response #{1} - Service Call to {0} resulted in an exception.",
                    ForLog(uri), number);
  }
  // For a faulted task this is where the exception is thrown, after it has been logged above.
  const WebResult& result = sendTask.value();
  ClientLog::Info("Response #{2} - Service Call to {0} completed: {1}", ForLog(uri), ForLog(result.Response), number);
  ClientLog::Trace(result.IsSuccessful() ? "Response succeeded!" : "Response failed!");
  if (!result.Response)
    ClientLog::Warn("No response from {0}: {1}", ForLog(request->Call.Url), result.ErrorInfo()->Message);
  else if (result.Response->Status == 404 && result.Response->Text.value_or("").empty())
    ClientLog::Warn("No service answers at {0}. Check the address of the services, and the secret in it.",
                    ForLog(request->Call.Url));
  if (result.IsSuccessful()) return StringResult(result.Response->Text, request, result.Response);
  // The response goes along with the error, since Send still needs its status and headers to
  // recognise a lost session.
  return StringResult(TransportError::InternalError, request, result.Response, "Web request error.", result.ErrorInfo(),
                      result.IsRetryable);
}

Task<StringResult> ServiceClient::transmit(ServiceCall call, base::OptText body) {
  // The local pointer keeps the settings alive through the waits, even if the client goes away.
  const auto settings = call.Options.Settings ? call.Options.Settings : settings_;
  Packed packed;
  if (body) packed.bytes = base::toValidUtf8(*body);
  // Without a minimum length nothing is compressed. With 1024, a body of 1024 bytes is tried and
  // one of 1023 is sent as it is.
  if (body && settings->MinimumCompressionLength && packed.bytes.size() >= *settings->MinimumCompressionLength) {
    if (packed.bytes.size() < kLargeBodyBytes) {
      packed = pack(std::move(packed.bytes));
    } else {
      const auto alive = life_.ref();
      const auto packing =
          base::Pool::run([bytes = std::move(packed.bytes)]() mutable { return pack(std::move(bytes)); });
      packed = co_await packing;
      // The web client and the request counter below are members, so the call cannot go on without
      // the client. The exception passes through Send to the caller.
      if (!alive) throw base::Cancelled("The services client has ended.");
    }
  }

  // "/track/events" and "track/events" give the same address, as one leading slash is dropped.
  const std::string uri = call.Uri->substr(call.Uri->starts_with('/') ? 1 : 0);
  const WebRequestPtr request = webClient_->CreateRequest(call.Method, settings->QorvaneServiceUrl + uri,
                                                          body ? base::OptText(std::move(packed.bytes)) : std::nullopt);
  if (!request) co_return refused(TransportError::PreconditionFailed, "The web client is disposed");
  WebHeaders& headers = request->Call.Headers;
  if (body) headers.set("Content-Type", "application/json");
  // Set after Content-Type, so a call can replace that with its own.
  if (call.Headers) {
    for (const auto& [name, value] : *call.Headers) headers.set(name, value);
  }
  // Set after the headers of the call, as it must match the bytes that are really sent.
  if (packed.isCompressed) {
    if (headers.contains("Content-Encoding"))
      ClientLog::Warn("Overwriting the provided Content-Encoding headers with gzip.");
    headers.set("Content-Encoding", "gzip");
  }
  // Copied to a local, because the log lines after the wait need it when the client may be gone.
  const int32_t number = nextRequestNumber_++;
  ClientLog::Info("Request #{2} - Service Call to {0}: {1}", ForLog(uri), ForLog(*request), number);
  const CurlCall curlCall{*request, body};
  ClientLog::Trace("{0}", ForLog(curlCall));

  // After this the client may be destroyed.
  const Task<WebResult> sendTask = request->Send();
  const Task<bool> waiting = EndsWithin(sendTask, settings->ServiceTimeoutTimeSpan, settings->ThreadDispatcher);
  const bool isInTime = co_await waiting.inlined();
  if (!isInTime) {
    // The result is marked as retryable. A response that arrives later is not looked at.
    ClientLog::Warn("Response #{1} - Service Call to {0} timed out.", ForLog(uri), number);
    co_return StringResult(TransportError::Timeout, request, nullptr, "The call timed out", nullptr, true);
  }
  co_return resultOf(sendTask, request, uri, number);
}

ServiceClientDecorator::ServiceClientDecorator(ServiceClientPtr decoratedInstance, ServicesSettingsPtr settings) {
  const bool isGiven = Preconditions::NotNull(decoratedInstance, "decoratedInstance");
  // Without another client, it refuses every call.
  inner_ = isGiven ? std::move(decoratedInstance) : std::make_shared<ServiceClient>(nullptr, nullptr);
  // Without a client settings_ stays null, and Settings() asks the inner client, which is disposed
  // and returns null.
  if (isGiven) settings_ = std::move(settings);
}

// Simple text calls keep the inner client's settings, unless their body is a plain value; existing callers rely on it.
Task<StringResult> ServiceClientDecorator::Send(ServiceCall call) {
  // A simple text call with a text body or none goes on without settings, so the inner client uses
  // its own. The same call made for JSON gets the settings of this decorator. Settings given with
  // the call win in both cases.
  const bool usesInnerSettings = call.Simple && !call.AsJson && !call.Body.IsParams();
  if (!call.Options.Settings && !usesInnerSettings) call.Options.Settings = Settings();
  return inner_->Send(std::move(call));
}

}  // namespace sdk
