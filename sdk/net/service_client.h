// The one way to call the publisher's services: JSON over HTTP, for the player who is logged in.
//
//   client->RequestJson("/track/events", WebMethod::Post, body)
//   client->RequestString(uri, WebMethod::Get, {}, {.Settings = elsewhere})
//
// Calls are never retried here: the result says whether a retry may help.
//
// Only the thread that created the client may call it, as a rule the main thread; calls from others are refused.
#pragma once

#include <thread>
#include <variant>

#include "base/data/value.h"
#include "base/tasks/life.h"
#include "sdk/net/service_result.h"
#include "sdk/net/service_session.h"
#include "sdk/net/services_settings.h"
#include "sdk/net/web_client.h"

namespace sdk {

// The request body: nothing, a text as it is, or a plain value written as JSON.
class ServiceBody {
 public:
  ServiceBody() = default;
  ServiceBody(std::string text) : content_(std::move(text)) {}
  ServiceBody(const char* text) : content_(std::string(text)) {}
  ServiceBody(base::OptText text) {
    if (text) content_ = std::move(*text);
  }
  ServiceBody(base::Value params) {
    if (!params.isNull()) content_ = std::move(params);
  }
  bool IsParams() const { return content_.index() == 2; }
  bool IsText() const { return content_.index() == 1; }
  base::OptText Text() const;  // throws when the values cannot be written

 private:
  std::variant<std::monostate, std::string, base::Value> content_;
};

struct ServiceOptions {
  ServiceSessionPtr Session;     // null: the client's own
  ServicesSettingsPtr Settings;  // null: the client's own
};

struct ServiceCall {
  base::OptText Uri;
  WebMethod Method;
  ServiceBody Body;
  ServiceOptions Options;
  std::optional<WebHeaders> Headers;  // added to the client's own
  bool Simple = false;                // only these headers, and no session
  bool AsJson = false;                // the caller wants the response parsed
};

class ServiceClientBase : public IServiceAuth {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Common.ServiceClientBase";
  using Uri = base::OptText;
  ServiceClientBase(const ServiceClientBase&) = delete;
  ~ServiceClientBase() override = default;

  Task<StringResult> RequestString(Uri uri, WebMethod method, ServiceBody body = {}, ServiceOptions options = {}) {
    return Send({std::move(uri), method, std::move(body), std::move(options)});
  }
  Task<JsonResult> RequestJson(Uri uri, WebMethod method, ServiceBody body = {}, ServiceOptions options = {}) {
    return SendForJson({std::move(uri), method, std::move(body), std::move(options)});
  }
  // Simple calls send only the given headers and never end a session.
  Task<StringResult> SimpleRequestString(Uri uri, WebMethod method, ServiceBody body = {},
                                         std::optional<WebHeaders> headers = {}, ServicesSettingsPtr settings = {}) {
    return Send({std::move(uri), method, std::move(body), {nullptr, std::move(settings)}, std::move(headers), true});
  }
  Task<JsonResult> SimpleRequestJson(Uri uri, WebMethod method, ServiceBody body = {},
                                     std::optional<WebHeaders> headers = {}, ServicesSettingsPtr settings = {}) {
    return SendForJson(
        {std::move(uri), method, std::move(body), {nullptr, std::move(settings)}, std::move(headers), true});
  }
  virtual Task<StringResult> Send(ServiceCall call) = 0;
  Task<JsonResult> SendForJson(ServiceCall call);

  virtual Task<bool> WaitForReady() = 0;  // until a player has a token; no task after disposal
  virtual void SetAdditionnalHeaders(std::optional<WebHeaders> headers) = 0;  // for the next call with a session only
  virtual void SetInternalAuth() = 0;                                         // it acts for the app, not for a player
  virtual void SetSession(ServiceSessionPtr session) = 0;
  virtual void SetQvAppLoadId(std::optional<int64_t> id) = 0;
  virtual ServiceSessionPtr Session() const = 0;
  virtual ServicesSettingsPtr Settings() const = 0;
  virtual bool IsDisposed() const = 0;
  virtual void Dispose() = 0;

  static constexpr const char* OtherThread = "Only the thread that started the SDK may call its services.";
  bool IsOnItsThread() const { return std::this_thread::get_id() == thread_; }

  // Raised on the server's word, before the caller gets the response; exceptions of handlers are logged.
  base::Event<> SessionExpired, AccountDeleted;
  struct States {
    base::Event<> SessionIsSet, Ready;
  };
  virtual States& Events() = 0;

 protected:
  ServiceClientBase() = default;

 private:
  const std::thread::id thread_ = std::this_thread::get_id();
};
using ServiceClientPtr = std::shared_ptr<ServiceClientBase>;

class ServiceClient : public ServiceClientBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Qdk.Services.Common.ServiceClient";
  ServiceClient(std::shared_ptr<WebClientBase> webClient, ServicesSettingsPtr settings);

  bool HasUserAuth() const override;
  bool HasInternalAuth() const override {
    return Preconditions::False(isDisposed_, "disposed") && isUsable() && hasInternalAuth_;
  }
  Task<bool> WaitForReady() override;
  void SetAdditionnalHeaders(std::optional<WebHeaders> headers) override;
  void SetInternalAuth() override;
  void SetSession(ServiceSessionPtr session) override;
  void SetQvAppLoadId(std::optional<int64_t> id) override;
  ServiceSessionPtr Session() const override { return isUsable() ? session_ : nullptr; }
  ServicesSettingsPtr Settings() const override;
  States& Events() override { return events_; }
  bool IsDisposed() const override { return isDisposed_; }
  void Dispose() override { isDisposed_ = true; }

 private:
  Task<StringResult> Send(ServiceCall call) override;
  bool isUsable() const { return IsOnItsThread() && !isDisposed_; }  // no other thread may read the session
  Task<StringResult> transmit(ServiceCall call, base::OptText body);
  WebHeaders ownHeaders(const ServiceCall& call);
  void reportLostSession(const StringResult& result);
  void broadcastIfReady();
  std::string token() const { return session_ && session_->HasToken() ? session_->Token() : std::string(); }

  std::shared_ptr<WebClientBase> webClient_;
  ServicesSettingsPtr settings_;
  States events_;
  ServiceSessionPtr session_;
  std::optional<WebHeaders> additionalHeaders_;
  std::optional<int64_t> appLoadId_;
  TaskSource<bool> readySource_;
  base::Subscriptions tokenSubscriptions_;  // one for each `SetSession`
  int32_t nextRequestNumber_ = 0;
  bool hasInternalAuth_ = false, isDisposed_ = false;
  base::Life life_;
};

// Uses another client's session and connection with its own settings, to reach a second address for the same player.
class ServiceClientDecorator : public ServiceClientBase {
 public:
  ServiceClientDecorator(ServiceClientPtr decoratedInstance, ServicesSettingsPtr settings);

  bool HasUserAuth() const override { return inner_->HasUserAuth(); }
  bool HasInternalAuth() const override { return inner_->HasInternalAuth(); }
  Task<bool> WaitForReady() override { return inner_->WaitForReady(); }
  void SetAdditionnalHeaders(std::optional<WebHeaders> headers) override {
    inner_->SetAdditionnalHeaders(std::move(headers));
  }
  void SetInternalAuth() override { inner_->SetInternalAuth(); }
  void SetSession(ServiceSessionPtr session) override { inner_->SetSession(std::move(session)); }
  void SetQvAppLoadId(std::optional<int64_t> id) override { inner_->SetQvAppLoadId(id); }
  ServiceSessionPtr Session() const override { return inner_->Session(); }
  ServicesSettingsPtr Settings() const override { return settings_ ? settings_ : inner_->Settings(); }
  States& Events() override { return inner_->Events(); }
  bool IsDisposed() const override { return inner_->IsDisposed(); }
  void Dispose() override { inner_->Dispose(); }

 private:
  Task<StringResult> Send(ServiceCall call) override;
  ServiceClientPtr inner_;
  ServicesSettingsPtr settings_;
};

}  // namespace sdk
