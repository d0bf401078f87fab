// Creates web requests and reports how they end.
#pragma once

#include "sdk/net/kiln_web_request.h"

namespace sdk {

class WebClientBase {
 public:
  virtual ~WebClientBase() = default;
  WebClientBase(const WebClientBase&) = delete;

  // For all requests created here; silent after `Dispose`.
  WebEvents& Events() const { return *events_; }
  bool HoldCompletion = false;                                                 // given to each new request
  virtual KilnWebRequest::RewriteHook& RewriteHook() { return rewriteHook_; }  // called before each request is sent

  // Null without an address, and after `Dispose`.
  virtual WebRequestPtr CreateRequest(WebMethod method, const base::OptText& url, base::OptText payload) = 0;
  // Posts a form.
  virtual WebRequestPtr CreateRequest(const base::OptText& url, const WebHeaders* parameters);
  virtual void Dispose();

 protected:
  WebClientBase() = default;
  bool checkUrl(const base::OptText& url) const;
  WebRequestPtr withClientEvents(WebRequestPtr request) const;

  bool isDisposed_ = false;

 private:
  std::shared_ptr<WebEvents> events_ = std::make_shared<WebEvents>();
  KilnWebRequest::RewriteHook rewriteHook_;
};

// Uses the real network. The start of the SDK finds it by name, so that a build may leave it out.
class KilnWebClient : public WebClientBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Net.KilnWebClient";
  KilnWebClient(std::shared_ptr<const NetSettings> settings, std::shared_ptr<ThreadDispatcherBase> threadDispatcher);
  using WebClientBase::CreateRequest;
  WebRequestPtr CreateRequest(WebMethod method, const base::OptText& url, base::OptText payload) override;

  KilnWebRequestProxyFactory CreateKilnWebRequestProxy;  // if empty, the real network

 private:
  std::shared_ptr<const NetSettings> settings_;
  std::shared_ptr<ThreadDispatcherBase> threadDispatcher_;
  std::shared_ptr<TransferPump> pump_;
};

// A request whose outcome is set by its owner, before or after it is sent.
class WebRequestManual : public WebRequestBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Net.WebRequestManual";
  explicit WebRequestManual(WebCall call) : WebRequestBase(std::make_shared<WebCall>(std::move(call))) {}
  void SetSuccess(WebResponsePtr response);
  void SetError(bool isRetryable, WebError error, std::string message);

  Task<WebResult> Send() override;  // may be called again
  bool HasSent() const override { return sentAt_.has_value(); }
  base::TimeSpan AgeTimeSpan() const override;
  float Progress() const override { return sentAt_ && !resultSource_ ? 1 : 0; }
  float UploadProgress() const override { return sentAt_ ? 1 : 0; }
  std::string ToString() const override { return std::string(FullName); }
  void Dispose() override;

 private:
  struct Outcome {
    WebResponsePtr response;  // for a success
    bool isRetryable = false;
    WebError error = WebError::None;
    std::string message;
  };
  void setOutcome(Outcome outcome);
  std::optional<Outcome> outcome_;
  std::optional<TaskSource<WebResult>> resultSource_;
  std::optional<base::TimeSpan> sentAt_;
  bool isDisposed_ = false;
};

// Used if there is no real client: every request fails immediately with a network error.
class WebClientNoOp : public WebClientBase {
 public:
  WebClientNoOp() { Events().Guarded = true; }
  WebRequestPtr CreateRequest(WebMethod method, const base::OptText& url, base::OptText payload) override;
  WebRequestPtr CreateRequest(const base::OptText& url, const WebHeaders* parameters) override;
  void Dispose() override {}
};

// The real client, or WebClientNoOp if this build has none.
std::shared_ptr<WebClientBase> MakeWebClient(std::string_view name, std::shared_ptr<const NetSettings> settings,
                                             std::shared_ptr<ThreadDispatcherBase> threadDispatcher);

}  // namespace sdk
