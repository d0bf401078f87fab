#include "sdk/net/web_client.h"

#include "base/io/url.h"
#include "base/tasks/clock.h"
#include "sdk/net/log_text.h"

namespace sdk {

bool WebClientBase::checkUrl(const base::OptText& url) const {
  MultiPreconditions checks;
  checks.False(isDisposed_, "disposed");
  checks.NotNull(url, "url");
  return checks.IsSuccessful();
}

WebRequestPtr WebClientBase::withClientEvents(WebRequestPtr request) const {
  request->ReportTo(events_);
  return request;
}

WebRequestPtr WebClientBase::CreateRequest(const base::OptText& url, const WebHeaders* parameters) {
  if (!checkUrl(url)) return nullptr;
  auto request = CreateRequest(WebMethod::Post, url, std::nullopt);
  if (!request || !parameters) return request;
  std::vector<std::pair<std::string, std::string>> fields;
  for (const auto& [name, value] : *parameters) fields.emplace_back(name, value);
  request->Call.Bytes = base::encodeForm(fields);
  request->Call.Headers.set("Content-Type", "application/x-www-form-urlencoded");
  return request;
}

void WebClientBase::Dispose() {
  if (std::exchange(isDisposed_, true)) return;
  events_ = std::make_shared<WebEvents>();  // running requests no longer raise events
}

KilnWebClient::KilnWebClient(std::shared_ptr<const NetSettings> settings,
                             std::shared_ptr<ThreadDispatcherBase> threadDispatcher)
    : settings_(std::move(settings)),
      threadDispatcher_(std::move(threadDispatcher)),
      pump_(std::make_shared<TransferPump>(threadDispatcher_)) {}

WebRequestPtr KilnWebClient::CreateRequest(WebMethod method, const base::OptText& url, base::OptText payload) {
  Log<KilnWebClient>::Trace("Creating request for url: {0}, method: {1}, payload size: {2}", ForLog(url), method,
                            payload ? payload->size() : 0);
  if (!checkUrl(url)) return nullptr;
  WebCall call;
  call.Method = method;
  call.Url = *url;
  call.Bytes = std::move(payload);
  call.HoldCompletion = HoldCompletion;
  return withClientEvents(std::make_shared<KilnWebRequest>(std::move(call), *settings_, RewriteHook(),
                                                           threadDispatcher_, pump_, CreateKilnWebRequestProxy));
}

void WebRequestManual::setOutcome(Outcome outcome) {
  outcome_ = std::move(outcome);
  if (!resultSource_) return;
  const auto self = shared_from_this();
  const TaskSource<WebResult> source = std::move(*resultSource_);
  resultSource_.reset();
  const Outcome& now = *outcome_;
  const WebResult result = now.error == WebError::None
                               ? WebResult(self, now.response)
                               : WebResult(self, nullptr, now.isRetryable, now.error, now.message);
  source.tryDone(result);
  report(&result);
  releaseWrapper();
}

void WebRequestManual::SetSuccess(WebResponsePtr response) { setOutcome({std::move(response)}); }
void WebRequestManual::SetError(bool isRetryable, WebError error, std::string message) {
  setOutcome({nullptr, isRetryable, error, std::move(message)});
}

Task<WebResult> WebRequestManual::Send() {
  resultSource_.emplace();
  const Task<WebResult> task = resultSource_->task();
  report(nullptr);
  sentAt_ = base::steadyNow();
  if (outcome_) setOutcome(*outcome_);
  return task;
}

base::TimeSpan WebRequestManual::AgeTimeSpan() const { return base::steadyNow() - sentAt_.value_or(base::TimeSpan()); }

void WebRequestManual::Dispose() {
  if (!std::exchange(isDisposed_, true)) SetError(false, WebError::Canceled, "disposing");
}

WebRequestPtr WebClientNoOp::CreateRequest(WebMethod method, const base::OptText& url, base::OptText payload) {
  WebCall call;
  call.Method = method;
  call.Url = url.value_or("");
  call.Bytes = std::move(payload);
  const auto request = std::make_shared<WebRequestManual>(std::move(call));
  withClientEvents(request);
  request->SetError(false, WebError::NoInternet, "WebClientNoOp always returning WebError.NoInternet");
  return request;
}

WebRequestPtr WebClientNoOp::CreateRequest(const base::OptText& url, const WebHeaders* parameters) {
  auto request = CreateRequest(WebMethod::Post, url, std::nullopt);
  if (!parameters) return request;
  std::string body;
  for (const auto& [name, value] : *parameters) body += (body.empty() ? "" : "&") + name + "=" + value;
  request->Call.Bytes = std::move(body);
  request->Call.Headers.set("Content-Type", "application/x-www-form-urlencoded");
  return request;
}

std::shared_ptr<WebClientBase> MakeWebClient(std::string_view name, std::shared_ptr<const NetSettings> settings,
                                             std::shared_ptr<ThreadDispatcherBase> threadDispatcher) {
  if (name == KilnWebClient::FullName) {
    return std::make_shared<KilnWebClient>(std::move(settings), std::move(threadDispatcher));
  }
  return std::make_shared<WebClientNoOp>();
}

}  // namespace sdk
