#include "sdk/net/web_request.h"

#include "sdk/net/log_text.h"

#include "sdk/core/events_util.h"

namespace sdk {

std::string VerbOf(WebMethod method) { return base::upperInvariant(base::nameOf(method)); }

BasicWebResponse::BasicWebResponse(int32_t status, base::OptText text, std::optional<WebHeaders> headers)
    : Status(status), Text(std::move(text)), Headers(std::move(headers)) {
  if (!Headers) return;
  for (const auto& [name, value] : *Headers) byLowerName_.set(base::lowerInvariant(name), value);
}

base::OptText BasicWebResponse::GetHeader(std::string_view headerName) const {
  const std::string* value = byLowerName_.find(base::lowerInvariant(headerName));
  return value ? base::OptText(*value) : std::nullopt;
}

std::string BasicWebResponse::ToString() const {
  std::string text;
  if (Headers) {
    for (const auto& [name, value] : *Headers) text += "response.header: " + name + " = " + value + "\n";
  }
  constexpr size_t kMaxLoggedBytes = 2000;
  const std::string body = Text.value_or("");
  const std::string_view excerpt = base::shortened(body, kMaxLoggedBytes);
  text += "response.Status = " + std::to_string(Status) + "\nresponse.Text = ";
  text += excerpt;
  if (excerpt.size() < body.size()) text += "... (" + std::to_string(body.size()) + " bytes)";
  return text + "\n";
}

std::string WebErrorText(const std::string& type, const WebRequestPtr& request, const WebResponsePtr& response) {
  // This text is copied into other error messages, so secrets must be removed here.
  return WithoutWireSecrets("[WebErrorInfo: ErrorType=" + type + ", Request=" + (request ? request->ToString() : "") +
                            ", Response=" + (response ? response->ToString() : "") + "]");
}

WebResult::WebResult(WebRequestPtr request, WebResponsePtr response, bool isRetryable, WebError error,
                     base::OptText message, sdk::ErrorInfo<>::Inner innerError, std::exception_ptr exception)
    : Result(record({error, request, response}, std::move(message), std::move(innerError), std::move(exception))),
      Request(std::move(request)),
      Response(std::move(response)),
      IsRetryable(isRetryable) {}

std::string WebResult::ToString() const {
  const std::string request = Request ? Request->ToString() : "", response = Response ? Response->ToString() : "";
  if (PeekSuccessful()) return "Success - Request: " + request + "\nResponse: " + response;
  return "Error - Error Info: " + state_->error->ToString() + ", Retryable: " + (IsRetryable ? "True" : "False") +
         ", Request: " + request + "\nResponse: " + response;
}

void WebEvents::Raise(const WebRequestEventArgs& args) const {
  const auto& event = !args.Result ? OnRequestStarted : args.Result->PeekSuccessful() ? OnSuccess : OnError;
  if (Guarded) {
    EventsUtil::SafeInvoke(event, Log<WebEvents>::Instance(), args);
  } else {
    event.raise(args);
  }
}

void WebRequestBase::report(const WebResult* result) {
  const WebRequestEventArgs args{shared_from_this(), result};
  const WebRequestPtr wrapper = wrapper_;
  const int kind = !result ? 0 : result->PeekSuccessful() ? 1 : 2;
  if (const auto client = clientEvents_.lock(); client && !std::exchange(reported_[kind], true)) client->Raise(args);
  Events.Raise(args);
  if (wrapper) wrapper->reportFromWrapped(result);
}

}  // namespace sdk
