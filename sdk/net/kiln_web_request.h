// The web request of every real call. Low-level failures are tried again at once, all within one time-out; the outcome
// arrives on the dispatcher's thread. A response of more than 8 MiB fails.
#pragma once

#include "base/tasks/clock.h"
#include "sdk/net/net_settings.h"
#include "sdk/net/transfer.h"
#include "sdk/net/web_request.h"

namespace sdk {

struct InternalWebErrorEventArgs {
  WebRequestPtr Request;
  std::string Error;  // the error text of the transport
  bool WillRetry;
};

// One attempt. Callers may fake its outcome; the request takes it in the next frame.
class KilnWebRequestWrapper {
 public:
  KilnWebRequestWrapper(std::unique_ptr<IKilnWebRequestProxy> proxy, int retriesLeft)
      : Proxy(std::move(proxy)), RetriesLeft(retriesLeft) {}

  std::unique_ptr<IKilnWebRequestProxy> Proxy;  // null once the request is disposed
  const int RetriesLeft;

  void FakeResponse(std::string error, base::HttpHeaders headers, std::string text) {
    fakeResponse_ = Response{std::move(error), std::move(headers), std::move(text)};
  }
  void FakeTimeout() { fakesTimeout_ = true; }
  std::optional<float> FakeProgress;

  bool IsWebRequestTimedOut() const { return fakesTimeout_ || Proxy->IsTimedOut(); }
  bool IsDone(bool holdCompletion) const { return fakeResponse_ || (Proxy->isDone() && !holdCompletion); }
  bool CheckStalled(base::TimeSpan limit);  // call it every frame; a limit of zero means never
  std::string Error() const { return fakeResponse_ ? fakeResponse_->error : Proxy->error(); }
  base::HttpHeaders ResponseHeaders() const {
    return fakeResponse_ ? fakeResponse_->headers : Proxy->GetResponseHeaders();
  }
  std::string DownloadedText() const { return fakeResponse_ ? fakeResponse_->text : Proxy->bytes(); }

 private:
  struct Response {
    std::string error;
    base::HttpHeaders headers;
    std::string text;
  };
  std::optional<Response> fakeResponse_;
  bool fakesTimeout_ = false;
  float lastProgress_ = 0;
  base::TimeSpan progressChangedAt_ = base::steadyNow();
};

class KilnWebRequest : public WebRequestBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Net.KilnWebRequestImplementation.KilnWebRequest";
  using RewriteHook = std::function<void(WebRequestBase&)>;

  KilnWebRequest(WebCall call, const NetSettings& settings, RewriteHook rewriteHook,
                 std::shared_ptr<ThreadDispatcherBase> threadDispatcher, std::weak_ptr<TransferPump> pump,
                 KilnWebRequestProxyFactory createProxy);

  base::Event<const InternalWebErrorEventArgs&> OnInternalWebError;  // raised before each retry

  Task<WebResult> Send() override;
  bool HasSent() const override { return wasSent_ && !isDisposed_; }
  base::TimeSpan AgeTimeSpan() const override;
  float Progress() const override;
  float UploadProgress() const override;
  std::string ToString() const override;
  void Dispose() override;

  // The current attempt, or null.
  KilnWebRequestWrapper* WrappedRequest() const { return isDisposed_ ? nullptr : attempt_.get(); }

 private:
  struct KeepAlive;
  std::shared_ptr<KeepAlive> keepAlive();
  void startAttempt(int retriesLeft);
  bool checkProgress(KilnWebRequestWrapper& attempt);
  void handleEnd(KilnWebRequestWrapper& attempt, bool hasTimedOut, bool hasFinished);
  std::optional<WebResult> retryOrFail(const KilnWebRequestWrapper& attempt, const std::string& error);
  WebResult resultOf(const KilnWebRequestWrapper& attempt, const std::string& error);
  WebResult failure(WebError error, std::string message);
  void finish(const WebResult& result, bool isQuiet = false);
  void failWith(std::exception_ptr error);

  const int maxRetries_;
  RewriteHook rewriteHook_;
  std::shared_ptr<ThreadDispatcherBase> threadDispatcher_;
  std::weak_ptr<TransferPump> pump_;
  KilnWebRequestProxyFactory createProxy_;
  std::optional<TaskSource<WebResult>> resultSource_;  // reset at the end, as its result refers to this request
  std::shared_ptr<KilnWebRequestWrapper> attempt_;
  base::TimeSpan sentAt_;
  std::string address_;  // the address at the time of sending
  int keepAliveNumber_ = 0;
  bool wasSent_ = false, hasFinished_ = false, isDisposed_ = false;
};

}  // namespace sdk
