// The web request of every real call. Low-level failures are tried again at once, all within one time-out; the outcome
// arrives on the dispatcher's thread.
#pragma once

#include "sdk/net/net_settings.h"
#include "sdk/net/transfer.h"
#include "sdk/net/web_request.h"

namespace sdk {

struct InternalWebErrorEventArgs {
  WebRequestPtr Request;
  std::string Error;  // the text of the transport
  bool WillRetry;
};

class KilnWebRequest : public WebRequestBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Net.KilnWebRequestImplementation.KilnWebRequest";
  using RewriteHook = std::function<void(WebRequestBase&)>;

  KilnWebRequest(WebCall call, const NetSettings& settings, RewriteHook rewriteHook,
                 std::shared_ptr<ThreadDispatcherBase> threadDispatcher, std::weak_ptr<TransferPump> pump,
                 KilnWebRequestProxyFactory createProxy);

  base::Event<const InternalWebErrorEventArgs&> OnInternalWebError;  // before each retry is decided

  Task<WebResult> Send() override;
  bool HasSent() const override { return sent_ && !disposed_; }
  base::TimeSpan AgeTimeSpan() const override;
  float Progress() const override;
  float UploadProgress() const override;
  std::string ToString() const override;
  void Dispose() override;

  // The attempt under way; callers may put an outcome in place of the real one.
  struct Attempt {
    std::unique_ptr<IKilnWebRequestProxy> Proxy;
    int RetriesLeft = 0;
    base::TimeSpan LastProgressChangeTime;
    float LastProgress = 0;
    std::optional<float> FakeProgress;
    bool FakeTimeout = false;
    struct Response {
      std::string Error;
      base::HttpHeaders Headers;
      std::string Text;
    };
    std::optional<Response> FakeResponse;
  };
  Attempt* WrappedRequest() const { return attempt_.get(); }

 private:
  struct Trip;
  std::shared_ptr<Trip> depart();
  void attempt(int retriesLeft);
  bool step(Attempt& attempt);
  void process(Attempt& attempt, bool timedOut, bool finished);
  std::optional<WebResult> retried(const Attempt& attempt, const std::string& error);
  WebResult classified(const Attempt& attempt, const std::string& error);
  WebResult failed(WebError error, std::string message);
  void finish(const WebResult& result, bool quiet = false);
  void fault(std::exception_ptr error);

  const int maxRetries_;
  RewriteHook rewriteHook_;
  std::shared_ptr<ThreadDispatcherBase> threadDispatcher_;
  std::weak_ptr<TransferPump> pump_;
  KilnWebRequestProxyFactory createProxy_;
  std::optional<TaskSource<WebResult>> source_;  // until the end: its result leads back to this request
  std::shared_ptr<Attempt> attempt_;
  base::TimeSpan sentTime_;
  std::string address_;  // as it was when sent
  int trips_ = 0;
  bool sent_ = false, finished_ = false, disposed_ = false;
};

}  // namespace sdk
