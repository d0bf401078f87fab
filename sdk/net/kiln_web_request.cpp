/*
 * Carries one web call from `Send` to its end and hands the caller a task for the result. `Send`
 * checks the call, fixes the address and starts an attempt; the pump then runs `checkProgress`
 * until that attempt times out, stalls or finishes. After a low-level network error the dispatcher
 * starts another attempt while retries are left. The other ends go through `finish` or `failWith`,
 * which both take the result source out of the request first, so the task is completed only once.
 * These steps share `attempt_`, `resultSource_` and the keep-alive number without a lock, so they
 * must not overlap.
 */
#include "sdk/net/kiln_web_request.h"

#include <cmath>

#include "base/data/hash.h"
#include "base/error/error_as.h"
#include "base/io/local_address.h"
#include "base/io/url.h"
#include "sdk/net/log_text.h"
#include "sdk/net/web_errors.h"

namespace sdk {
namespace {

using RequestLog = Log<KilnWebRequest>;
// Unpacked bytes; the largest response is a save with some megabytes. It is read on the main thread.
constexpr size_t kMaxResponseBytes = 8u << 20;

std::string secondsText(base::TimeSpan span) { return base::toText(span.totalSeconds()); }

// Trying again may help where the server was busy or the network failed.
bool isRetryable(int32_t status, WebError error) {
  // A 500 is not in this list, so it counts as final, while a 503 does not.
  return status == 502 || status == 503 || status == 504 || error == WebError::NoInternet || error == WebError::NoDns ||
         error == WebError::Timeout;
}

}  // namespace

bool KilnWebRequestWrapper::CheckStalled(base::TimeSpan limit) {
  // The proxy is read even if `FakeProgress` is set, so it must not be null here; `checkProgress`
  // tests for disposal first.
  const float progress = FakeProgress.value_or(Proxy->downloadProgress() + Proxy->uploadProgress());
  if (progress != lastProgress_) {
    lastProgress_ = progress;
    progressChangedAt_ = base::steadyNow();
  }
  // Any change of the sum restarts the clock. With a limit of 10 seconds, a transfer that stays at
  // 0.4 for longer than that has stalled; a limit of zero switches the check off.
  return limit.ticks != 0 && base::steadyNow() - progressChangedAt_ > limit;
}

// Keeps the request alive while it is running. If all its callbacks are dropped, as at the end of the game, this also
// drops the waiting code, which may in turn keep the request alive.
struct KilnWebRequest::KeepAlive {
  KeepAlive(std::shared_ptr<KilnWebRequest> request, int number) : request(std::move(request)), number(number) {}
  ~KeepAlive() {
    // On a retry, the callback with number 1 may be destroyed after number 2 was created. Without
    // this test it would drop the result source that the second attempt still needs.
    if (number != request->keepAliveNumber_) return;  // a newer one has started
    request->releaseWrapper();
    // The member is emptied before the source is destroyed at the end of this block, and `request`
    // still holds the object until then.
    const auto waiting = std::exchange(request->resultSource_, std::nullopt);
  }
  const std::shared_ptr<KilnWebRequest> request;
  const int number;
};

std::shared_ptr<KilnWebRequest::KeepAlive> KilnWebRequest::keepAlive() {
  return std::make_shared<KeepAlive>(std::static_pointer_cast<KilnWebRequest>(shared_from_this()), ++keepAliveNumber_);
}

KilnWebRequest::KilnWebRequest(WebCall call, const NetSettings& settings, RewriteHook rewriteHook,
                               std::shared_ptr<ThreadDispatcherBase> threadDispatcher, std::weak_ptr<TransferPump> pump,
                               KilnWebRequestProxyFactory createProxy)
    : WebRequestBase(std::make_shared<WebCall>(std::move(call))),
      maxRetries_(settings.MaxInternalErrorRetries),
      rewriteHook_(std::move(rewriteHook)),
      threadDispatcher_(std::move(threadDispatcher)),
      pump_(std::move(pump)),
      createProxy_(createProxy ? std::move(createProxy) : KilnWebRequestProxy::CreateProxy) {
  // These replace whatever limits the given call carried. Other limits must be set after
  // construction and before the first attempt, at the latest by the rewrite hook.
  Call.TimeoutTimeSpan = settings.DefaultTimeoutTimeSpan;
  Call.ProgressTimeoutTimeSpan = settings.DefaultProgressTimeoutTimeSpan;
}

base::TimeSpan KilnWebRequest::AgeTimeSpan() const { return base::steadyNow() - sentAt_; }

float KilnWebRequest::Progress() const {
  // Disposal is tested first because `Dispose` empties the proxy but leaves `attempt_` set. While
  // a retry is waiting there is no attempt, so the progress falls back to 0.
  return isDisposed_ ? 0 : attempt_ ? attempt_->Proxy->downloadProgress() : hasFinished_ ? 1 : 0;
}
float KilnWebRequest::UploadProgress() const {
  return isDisposed_ ? 0 : attempt_ ? attempt_->Proxy->uploadProgress() : hasFinished_ ? 1 : 0;
}

std::string KilnWebRequest::ToString() const {
  std::string text = base::nameOf(Call.Method) + " " + Call.Url;
  if (Call.Bytes) {
    // An encoded body may be binary, so it is shown as base64; the presence of the header decides,
    // not its value.
    text += Call.Headers.contains("Content-Encoding") ? "  Encoded Payload: " + base::base64(*Call.Bytes)
                                                      : "  Payload: " + *Call.Bytes;
  }
  text += "\n";
  for (const auto& [name, value] : Call.Headers) text += "request.header: " + name + " = " + value + "\n";
  return text;
}

Task<WebResult> KilnWebRequest::Send() {
  MultiPreconditions checks;
  checks.False(isDisposed_, "disposed");
  checks.False(wasSent_, "sent");
  checks.NotNullOrEmpty(Call.Url, "No URL specified for web request.");
  if (!checks.IsSuccessful()) return base::finished(failure(WebError::UnknownError, checks.ErrorMessage()));
  RequestLog::Trace("Sending HTTP request.");
  wasSent_ = true;
  // Runs before the URL, headers, body and limits are read, so its changes take effect, and before
  // the clock starts, so its own time does not count.
  if (rewriteHook_) rewriteHook_(*this);
  sentAt_ = base::steadyNow();
  try {
    // Resolved once for all attempts: changing `Call.Url` later affects the messages but not the
    // address that is called.
    address_ = base::absoluteUrl(Call.Url);
  } catch (const base::Error& error) {
    return base::finished(
        failure(WebError::UnknownError,
                "The URL given was not valid: " + base::withoutSecret(Call.Url) + ".  Exception: " + error.message()));
  }
  report(nullptr);
  resultSource_.emplace();
  // Must be fetched before the attempt starts, as `startAttempt` may already end the request and
  // reset the source.
  const Task<WebResult> task = resultSource_->task();
  startAttempt(maxRetries_);
  return task;
}

void KilnWebRequest::startAttempt(int retriesLeft) {
  // The request may have been disposed while a retry was waiting in the dispatcher.
  if (isDisposed_) return failWith(std::make_exception_ptr(base::BadOperation("The web request was disposed.")));
  base::HttpCall call;
  if (Call.TimeoutTimeSpan.ticks != 0) {
    // All attempts share one time budget, since `sentAt_` is set only in `Send`. With a limit of
    // 30 seconds and a retry after 12.5, 17.5 are left, which are rounded up to 18 below.
    const base::TimeSpan timeLeft = Call.TimeoutTimeSpan - AgeTimeSpan();
    if (timeLeft.ticks <= 0) {
      RequestLog::Info("Request timed out before it could be sent: {0}", ForLog(Call.Url));
      return finish(
          failure(WebError::Timeout, "Request timed out after " + secondsText(Call.TimeoutTimeSpan) + " seconds."),
          true);
    }
    // Rounding up keeps a rest of 0.2 seconds from becoming 0; the upper bound keeps the value
    // within the range of an int.
    call.timeoutSeconds = static_cast<int>(std::min(std::ceil(timeLeft.totalSeconds()), 1e9));
  }
  call.method = VerbOf(Call.Method);
  call.url = address_;
  for (const auto& header : Call.Headers) call.headers.emplace_back(header.first, header.second);
  call.body = Call.Bytes.value_or("");
  call.maxBytes = kMaxResponseBytes;
  try {
    const auto attempt = std::make_shared<KilnWebRequestWrapper>(createProxy_(std::move(call)), retriesLeft);
    attempt_ = attempt;
    attempt->Proxy->Send();
    const auto pump = pump_.lock();
    if (!pump) throw base::BadOperation("The web client has been destroyed.");
    // The callback holds the attempt too, so the reference given to `checkProgress` stays valid
    // when `finish` clears `attempt_`.
    pump->Run([running = keepAlive(), attempt] { return running->request->checkProgress(*attempt); });
  } catch (...) {
    failWith(std::current_exception());
  }
}

// Checks the transfer; true if the attempt is over.
bool KilnWebRequest::checkProgress(KilnWebRequestWrapper& attempt) {
  try {
    if (isDisposed_) {
      failWith(std::make_exception_ptr(base::BadOperation("The web request was disposed.")));
      return true;
    }
    const bool hasStalled = attempt.CheckStalled(Call.ProgressTimeoutTimeSpan);
    const bool hasTimedOut = attempt.IsWebRequestTimedOut(), hasFinished = attempt.IsDone(Call.HoldCompletion);
    if (!hasTimedOut && !hasFinished && !hasStalled) return false;
    // If several conditions hold at once, a timeout wins over completion, and completion wins over
    // a stall.
    handleEnd(attempt, hasTimedOut, hasFinished);
  } catch (...) {
    failWith(std::current_exception());
  }
  return true;
}

void KilnWebRequest::handleEnd(KilnWebRequestWrapper& attempt, bool hasTimedOut, bool hasFinished) {
  if (hasTimedOut) {
    RequestLog::Info("Request timed out: {0}", ForLog(Call.Url));
    return finish(
        failure(WebError::Timeout, "Request timed out after " + secondsText(Call.TimeoutTimeSpan) + " seconds."));
  }
  if (!hasFinished) {
    const std::string limit = secondsText(Call.ProgressTimeoutTimeSpan);
    RequestLog::Info("Request made no progress for {0} seconds and timed out: {1}", limit, ForLog(Call.Url));
    return finish(
        failure(WebError::ProgressTimeout, "Request made no progress for " + limit + " seconds and timed out."));
  }
  const std::string error = attempt.Error();
  if (IsLowLevelNetworkError(error)) {
    // Without a result a retry has been scheduled: the task stays open although this attempt is
    // over.
    if (const auto result = retryOrFail(attempt, error)) finish(*result);
    return;
  }
  const WebResult result = resultOf(attempt, error);
  RequestLog::Trace("Request to {0} finished, result: {1}", ForLog(Call.Url), ForLog(result));
  finish(result);
}

// Returns a result only if no retries are left.
std::optional<WebResult> KilnWebRequest::retryOrFail(const KilnWebRequestWrapper& attempt, const std::string& error) {
  const int retriesLeft = attempt.RetriesLeft;
  RequestLog::Info("Detected low-level network error, retries left: {0}", retriesLeft);
  // With two retries allowed there are at most three attempts, and listeners are told true, true
  // and then false.
  OnInternalWebError.raise({shared_from_this(), error, retriesLeft > 0});
  if (retriesLeft <= 0) {
    RequestLog::Warn("Not retrying after low-level network error.");
    return failure(WebErrorOf(error), "Gave up retrying after low-level network error: " + error);
  }
  attempt_ = nullptr;
  // The new keep-alive is created while the callback of the old attempt still exists, so the old
  // one finds a newer number and leaves the result source alone.
  threadDispatcher_->Invoke([running = keepAlive(), retriesLeft] { running->request->startAttempt(retriesLeft - 1); });
  return std::nullopt;
}

WebResult KilnWebRequest::resultOf(const KilnWebRequestWrapper& attempt, const std::string& error) {
  WebHeaders headers;
  for (const auto& [name, value] : attempt.ResponseHeaders()) headers.set(name, value);
  const int32_t status = StatusOf(attempt.Proxy->responseCode(), headers, error);
  base::OptText body;
  if (error.empty() || status >= 400) body = attempt.DownloadedText();
  const auto response = std::make_shared<const BasicWebResponse>(status, std::move(body), std::move(headers));
  const WebError mapped = WebErrorOf(error);
  // A 204 whose error maps to `None` succeeds, and a 302 with `UnknownError` becomes `Status`.
  // From 400 on the code is `Status` whatever the mapping, so a 404 is final and a 503 may be
  // tried again.
  const bool usesMappedError = status == 0 || status == 200 || (status < 400 && mapped != WebError::UnknownError);
  const WebError code = usesMappedError ? mapped : WebError::Status;
  if (code == WebError::None) return WebResult(shared_from_this(), response);
  return WebResult(shared_from_this(), response, isRetryable(status, code), code, error);
}

WebResult KilnWebRequest::failure(WebError error, std::string message) {
  return WebResult(shared_from_this(), nullptr, true, error, std::move(message));
}

// Code that waits for the result may dispose the request: it still reports its end.
void KilnWebRequest::finish(const WebResult& result, bool isQuiet) {
  // Completing the task may release the last outside reference, and members are still used
  // afterwards.
  const auto self = shared_from_this();
  attempt_ = nullptr;
  hasFinished_ = true;
  if (!resultSource_) return;
  // Taken out before the waiting code runs, so a further `finish` from there returns early. If a
  // listener throws in `report`, `failWith` finds no source and only logs the error.
  const TaskSource<WebResult> source = std::move(*resultSource_);
  resultSource_.reset();
  source.tryDone(result);
  if (!isQuiet) report(&result);
  releaseWrapper();
}

void KilnWebRequest::failWith(std::exception_ptr error) {
  const auto self = shared_from_this();
  attempt_ = nullptr;
  // A cancellation is an ordinary result for the waiting code; other errors reach it as a fault of
  // the task.
  if (resultSource_ && base::errorAs<base::Cancelled>(error)) {
    RequestLog::Info("Request canceled for: {0}", ForLog(Call.Url));
    try {
      return finish(failure(WebError::Canceled, "Request canceled."));
    } catch (...) {  // thrown by a listener
      // This cannot recurse again: `finish` has already emptied `resultSource_` when a listener
      // throws, so the nested call skips this branch.
      return failWith(std::current_exception());
    }
  }
  releaseWrapper();
  if (!resultSource_)
    return RequestLog::Error(error, "Encountered exception in event handler: {0}.", base::nameOf(error));
  const TaskSource<WebResult> source = std::move(*resultSource_);
  resultSource_.reset();
  source.tryFault(std::move(error));
}

void KilnWebRequest::Dispose() {
  isDisposed_ = true;
  // The wrapper is shared with the pump's callback and stays; only the transfer is let go. If a
  // retry is waiting instead, `startAttempt` ends the task.
  if (attempt_) attempt_->Proxy = nullptr;  // the next `checkProgress` ends the task
}

}  // namespace sdk
