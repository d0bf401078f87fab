/*
 * Holds requests in a first-in, first-out queue and passes them to a wrapped client's requests
 * when a slot and the network are available. Send() on a queued request returns the task of its
 * own source; pump() later calls ActuallySend(), and Forward() copies the wrapped outcome to that
 * task. completed() then frees the slot and pumps again. Offline, waitForNetwork() leads either to
 * another pump or to a purge. Callbacks can re-enter these steps, so pumping_, purging_ and
 * waitingForInternet_ stop each from starting again inside itself.
 */
#include "sdk/forms/queued_web_client.h"

#include "base/error/demangled.h"
#include "sdk/net/log_text.h"
#include "sdk/tasks/task_util.h"

namespace sdk {

using QueueLog = Log<QueuedWebClient>;

static constexpr const char* kDisposing = "The QueuedWebClient is being disposed.";
static std::string purged(const std::string& reason) { return "Purging all web requests: " + reason; }

// Wraps the real request and shares its call data.
class QueuedWebClient::QueuedRequest : public WebRequestBase {
 public:
  QueuedRequest(std::weak_ptr<QueuedWebClient> client, WebRequestPtr wrapped)
      : WebRequestBase(callOf(*wrapped)), client_(std::move(client)), wrapped_(std::move(wrapped)) {}

  Task<WebResult> Send() override {
    if (!Preconditions::False(disposed_, "disposed")) return base::finished(failure("QueuedRequest is disposed"));
    // Taken before schedule(), which may send and finish the request at once: end() swaps source_
    // for a new one, so a task read afterwards would belong to another source.
    const Task<WebResult> task = source_.task();
    if (ended_) return task;
    const auto client = client_.lock();
    if (!client || client->isDisposed_) return base::finished(failure(purged(kDisposing)));  // it would never be sent
    QueueLog::Info("Scheduling request to: {0} with {1} items in the queue.", ForLog(Call.Url), client->queue_.size());
    const auto self = std::static_pointer_cast<QueuedRequest>(shared_from_this());
    return client->schedule({self, nullptr}) ? task : base::finished(failure("QueuedRequest is overflown"));
  }
  bool HasSent() const override { return wrapped_->HasSent(); }
  base::TimeSpan AgeTimeSpan() const override { return wrapped_->AgeTimeSpan(); }
  float Progress() const override { return wrapped_->Progress(); }
  float UploadProgress() const override { return wrapped_->UploadProgress(); }
  std::string ToString() const override { return wrapped_->ToString(); }

  // A request that never went out ends as Canceled and not retryable. One already sent gets its
  // outcome through Forward() instead.
  void Dispose() override {
    if (std::exchange(disposed_, true)) return;
    wrapped_->Dispose();
    if (!wrapped_->HasSent())
      end(WebResult(shared_from_this(), nullptr, false, WebError::Canceled, "Request canceled."));
  }

  void Fail(const std::string& message) {
    if (disposed_) return;
    QueueLog::Info("Marking request to {0} with a failure for reason: {1}", ForLog(Call.Url), message);
    if (!wrapped_->HasSent()) end(failure(message));
  }

  // Called when it is next in the queue. Returns the task to wait for, or none if there is nothing left to send.
  Task<WebResult> ActuallySend() {
    if (disposed_) return {};
    if (ended_) {
      QueueLog::Info(
          "Attempting to actually send a queued request after it was already marked as failed.  Completing and "
          "continuing.");
      return {};
    }
    wrapped_->SetWrapper(shared_from_this());
    return wrapped_->Send();
  }
  // A task that succeeded may still carry a result describing an error, which mine() preserves.
  // Only a cancelled or faulted task goes further, and then just its first error is passed on.
  void Forward(const Task<WebResult>& sent) {
    if (sent.succeeded()) return end(mine(sent.value()));
    if (std::exchange(ended_, true)) return;
    const TaskSource<WebResult> source = std::exchange(source_, {});
    if (sent.outcome() == base::Outcome::Cancelled)
      source.tryCancel();
    else
      source.tryFault(sent.errors().front());
  }
  void Break(const std::exception_ptr& error) {  // sending failed immediately
    wrapped_->SetWrapper(nullptr);
    if (std::exchange(ended_, true)) return;
    const TaskSource<WebResult> source = std::exchange(source_, {});
    source.tryFault(error);
  }

 private:
  void reportFromWrapped(const WebResult* result) override {
    if (!result) return report(nullptr);
    const WebResult own = mine(*result);
    own.PreventUncheckedError();
    report(&own);
  }
  WebResult failure(std::string message) {
    return {shared_from_this(), nullptr, true, WebError::UnknownError, std::move(message)};
  }
  // Rebuilds a result so that it refers to this request and not to the wrapped one, keeping the
  // response, retry flag and error details.
  WebResult mine(const WebResult& result) {
    const auto self = shared_from_this();
    if (result.PeekSuccessful()) return WebResult(self, result.Response);
    const auto info = result.ErrorInfo();
    return WebResult(self, result.Response, result.IsRetryable, info->Error.ErrorType, info->Message, info->InnerError,
                     info->Exception);
  }
  // The result refers to this request: keeping the source here would be a reference cycle.
  void end(const WebResult& result) {
    // The first outcome wins: purge() calls Fail() and then Dispose(), and the Canceled result of
    // the second is dropped here.
    if (std::exchange(ended_, true)) return;
    const TaskSource<WebResult> source = std::exchange(source_, {});
    source.tryDone(result);
  }

  std::weak_ptr<QueuedWebClient> client_;
  WebRequestPtr wrapped_;
  TaskSource<WebResult> source_;
  bool ended_ = false, disposed_ = false;
};

QueuedWebClient::QueuedWebClient(std::shared_ptr<WebClientBase> wrappedClient, std::shared_ptr<NetStatusBase> netStatus,
                                 std::shared_ptr<const NetSettings> settings,
                                 std::shared_ptr<ThreadDispatcherBase> threadDispatcher) {
  MultiPreconditions checks;
  checks.NotNull(netStatus, "netStatus");
  checks.NotNull(settings, "settings");
  checks.NotNull(wrappedClient, "wrappedClient");
  // A failed check leaves the members null and the client disposed from the start, so methods that
  // use them must test isDisposed_ first.
  isDisposed_ = !checks.IsSuccessful();
  if (isDisposed_) return;
  if (std::dynamic_pointer_cast<NetStatus>(netStatus)) {
    QueueLog::Info(
        "QueuedWebClient configured with the default NetStatus.  Requests will only be sent if some other process sets "
        "NetStatus.IsOnline.");
  }
  wrapped_ = std::move(wrappedClient);
  netStatus_ = std::move(netStatus);
  settings_ = std::move(settings);
  threadDispatcher_ = std::move(threadDispatcher);
}

bool QueuedWebClient::IsClearAndOnline() const {
  // isDisposed_ is tested first because settings_ and netStatus_ may be null then. With
  // MaxConcurrentRequests at 4, three active requests leave room and four do not.
  return !isDisposed_ && activeRequests_ < settings_->MaxConcurrentRequests && netStatus_->IsOnline();
}

WebRequestPtr QueuedWebClient::CreateRequest(WebMethod method, const base::OptText& url, base::OptText payload) {
  if (!Preconditions::False(isDisposed_, "disposed")) return nullptr;
  return queued(wrapped_->CreateRequest(method, url, std::move(payload)));
}
WebRequestPtr QueuedWebClient::CreateRequest(const base::OptText& url, const WebHeaders* parameters) {
  if (!Preconditions::False(isDisposed_, "disposed")) return nullptr;
  return queued(wrapped_->CreateRequest(url, parameters));
}

WebRequestPtr QueuedWebClient::queued(WebRequestPtr request) {
  if (!request) return nullptr;
  request->Call.HoldCompletion = HoldCompletion;
  return withClientEvents(std::make_shared<QueuedRequest>(weak_from_this(), std::move(request)));
}

void QueuedWebClient::QueueDelayedRequest(DelayedWebRequest requestFunc) {
  MultiPreconditions checks;
  checks.False(isDisposed_, "disposed");
  checks.NotNull(requestFunc, "requestFunc");
  if (!checks.IsSuccessful()) return;
  QueueLog::Info("Scheduling delayed request: {0} with {1} in the queue",
                 base::demangled(requestFunc.target_type().name()), queue_.size());
  schedule({nullptr, std::move(requestFunc)});
}

// At a size of 255 the item is accepted as the 256th; the next is refused. The pump runs either
// way, so a full queue still gets a chance to drain.
bool QueuedWebClient::schedule(Item item) {
  const bool room = queue_.size() < MaxRequestQueueSize;
  if (room) queue_.push_back(std::move(item));
  pump();
  return room;
}

// Callbacks and completed() can call this again from inside the loop. pumping_ turns such calls
// away, and the running loop picks up whatever they queued or freed.
void QueuedWebClient::pump() {
  if (pumping_ || isDisposed_) return;
  const auto self = shared_from_this();
  QueueLog::Trace("Pumping queued web requests.");
  if (!netStatus_->IsOnline()) return waitForNetwork();
  pumping_ = true;
  const base::Hold ended([self] { self->pumping_ = false; });
  while (IsClearAndOnline() && !queue_.empty()) {
    // Taken out of the queue before it runs, since its callback may add items or purge the queue.
    const Item item = std::move(queue_.front());
    queue_.pop_front();
    if (item.function) {
      item.function(false);
      continue;
    }
    // Counted before sending, because completed() takes one off both when nothing was sent and
    // when the task ends.
    ++activeRequests_;
    Task<WebResult> sent;
    try {
      sent = item.request->ActuallySend();
    } catch (...) {
      item.request->Break(std::current_exception());
    }
    if (!sent) {
      completed(item.request);
      continue;
    }
    // Forward() must come before completed(), which disposes the request and could otherwise end
    // it as Canceled. The callback holds the request until the task ends, but not the client.
    sent.onEnd([weak = weak_from_this(), request = item.request, sent] {
      request->Forward(sent);
      if (const auto client = weak.lock()) client->completed(request);
    });
  }
}

void QueuedWebClient::completed(const std::shared_ptr<QueuedRequest>& request) {
  QueueLog::Trace("Request completed, {0} still queued.", queue_.size());
  --activeRequests_;
  request->Dispose();
  pump();
}

// With a timeout of zero everything queued fails at once. Otherwise one wait serves all: requests
// queued meanwhile find waitingForInternet_ set and stay in the queue.
void QueuedWebClient::waitForNetwork() {
  const base::TimeSpan wait = settings_->WebQueueWaitForInternetTimeoutTimeSpan;
  if (wait.ticks == 0) {
    if (queue_.empty()) return;
    QueueLog::Warn("No Internet connection.  Purging all pending requests.");
    return purge("No Internet connection, failing immediately.");
  }
  if (std::exchange(waitingForInternet_, true)) return;
  CallbackWithTimeout(
      netStatus_->WaitUntilOnline(),
      [weak = weak_from_this(), wait](const Task<bool>&, bool) {
        const auto self = weak.lock();
        if (!self) return;
        // Cleared before pump(), so that a network lost again can start a new wait.
        self->waitingForInternet_ = false;
        if (self->isDisposed_) return;
        if (self->netStatus_->IsOnline()) return self->pump();
        QueueLog::Warn("No Internet connection available after {0} seconds.  Purging all pending requests.",
                       wait.totalSeconds());
        self->purge("No Internet connection after " + wait.text());
      },
      wait, threadDispatcher_);
}

// The queue is swapped for an empty one before the loop, so items added by callbacks do not
// disturb the iteration. They wait for the delayed pump at the end.
void QueuedWebClient::purge(const std::string& reason) {
  if (std::exchange(purging_, true)) return;
  const auto self = shared_from_this();
  const base::Hold ended([self] { self->purging_ = false; });
  QueueLog::Info("Purging all request for reason: {0}", reason);
  // Repeats only when disposed, as pump() does nothing then. If a callback disposes the client
  // during a purge, the nested purge returns at once and this loop clears the rest.
  do {
    for (const Item& item : std::exchange(queue_, {})) {
      if (item.function) {
        item.function(true);
      } else {
        // Fail() comes first so that callers get a retryable error with the reason instead of
        // Canceled.
        item.request->Fail(purged(reason));
        item.request->Dispose();
      }
    }
  } while (isDisposed_ && !queue_.empty());
  if (queue_.empty()) return;
  // Callers may retry immediately and for ever: the delay lets them try without taking up all the time.
  TaskUtil::Delay(base::TimeSpan::exactSeconds(0.1), {}, threadDispatcher_).onEnd([weak = weak_from_this()] {
    if (const auto client = weak.lock()) client->pump();
  });
}

void QueuedWebClient::Dispose() {
  if (isDisposed_) return;
  WebClientBase::Dispose();
  purge(kDisposing);
}

}  // namespace sdk
