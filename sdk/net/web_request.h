// One HTTP exchange: a request is sent once and ends with a WebResult. Network failures and error responses are
// results, never exceptions.
//
//   const auto request = client->CreateRequest(WebMethod::Post, url, body);
//   request->Call.Headers.set("Content-Type", "application/json");
//   const auto sending = request->Send();
//   const WebResult result = co_await sending;
#pragma once

#include <memory>
#include <string>

#include "base/data/ordered.h"
#include "base/text/date.h"
#include "sdk/core/result.h"
#include "sdk/tasks/task.h"

namespace sdk {

class WebRequestBase;
class WebResult;
using WebRequestPtr = std::shared_ptr<WebRequestBase>;
using WebHeaders = base::OrderedMap<std::string, std::string>;

enum class WebMethod : int32_t { Get, Post, Put, Delete, Patch };
std::string VerbOf(WebMethod method);  // "POST"

enum class WebError : int32_t {
  None = 1,
  UnknownError = -1,
  NoInternet = -2,
  NoDns = -3,
  Timeout = -4,
  ConnectionLost = -5,
  Status = -6,  // the server answered, with a failure
  ProgressTimeout = -7,
  BadRequest = -8,  // invalid address
  SslError = -9,
  NetworkingError = -10,  // connection lost during a transfer
  Canceled = -11
};

class BasicWebResponse {
 public:
  BasicWebResponse(int32_t status, base::OptText text, std::optional<WebHeaders> headers);

  const int32_t Status;                                        // 0 when the response had no usable one
  const base::OptText Text;                                    // the body, byte for byte
  const std::optional<WebHeaders> Headers;                     // named as received
  base::OptText GetHeader(std::string_view headerName) const;  // ignores the case of the name
  std::string ToString() const;

 private:
  WebHeaders byLowerName_;
};
using WebResponsePtr = std::shared_ptr<const BasicWebResponse>;

// An error code, and the exchange in which it occurred.
template <class T>
struct WebErrorInfo {
  T ErrorType{};
  WebRequestPtr Request;
  WebResponsePtr Response;
  std::string ToString() const;
  friend bool operator==(const WebErrorInfo&, const WebErrorInfo&) = default;
};
std::string WebErrorText(const std::string& type, const WebRequestPtr& request, const WebResponsePtr& response);
template <class T>
std::string WebErrorInfo<T>::ToString() const {
  return WebErrorText(base::nameOf(ErrorType), Request, Response);
}
template <class T>
std::string toText(const WebErrorInfo<T>& info) {
  return info.ToString();
}

class WebResult : public Result<WebErrorInfo<WebError>> {
 public:
  WebResult(WebRequestPtr request, WebResponsePtr response)
      : Request(std::move(request)), Response(std::move(response)) {}
  WebResult(WebRequestPtr request, WebResponsePtr response, bool isRetryable, WebError error,
            base::OptText message = {}, sdk::ErrorInfo<>::Inner innerError = nullptr,
            std::exception_ptr exception = nullptr);

  const WebRequestPtr Request;
  const WebResponsePtr Response;   // null if it failed before a transfer finished
  const bool IsRetryable = false;  // the same request may succeed later
  std::string ToString() const;
};

struct WebRequestEventArgs {
  WebRequestPtr Request;
  const WebResult* Result = nullptr;  // null at the start
};

// The events of a request, or of all requests of a client.
struct WebEvents {
  static constexpr std::string_view FullName = "Qorvane.Core.Net.WebEvents";
  base::Event<const WebRequestEventArgs&> OnRequestStarted, OnError, OnSuccess;
  bool Guarded = false;  // exceptions of handlers are logged, and the next one is called

  void Raise(const WebRequestEventArgs& args) const;
};

// The data of the request. May be changed until it is sent, `HoldCompletion` also later.
struct WebCall {
  std::string Url;
  WebMethod Method = WebMethod::Get;
  WebHeaders Headers;
  base::OptText Bytes;                     // the body
  base::TimeSpan TimeoutTimeSpan;          // from sending to the end; zero: no limit
  base::TimeSpan ProgressTimeoutTimeSpan;  // without any byte moving; zero: no limit
  bool HoldCompletion = false;             // while set, a finished transfer is not reported
};

// Held by std::shared_ptr. A request that is being sent keeps itself alive until it has reported how it ended.
class WebRequestBase : public std::enable_shared_from_this<WebRequestBase> {
 public:
  virtual ~WebRequestBase() = default;
  WebRequestBase(const WebRequestBase&) = delete;

  WebCall& Call;
  WebEvents Events;

  virtual Task<WebResult> Send() = 0;
  virtual bool HasSent() const = 0;
  virtual base::TimeSpan AgeTimeSpan() const = 0;  // since it was sent
  virtual float Progress() const = 0;              // of the response, 0 to 1
  virtual float UploadProgress() const = 0;
  virtual std::string ToString() const = 0;
  virtual void Dispose() = 0;  // aborts a running transfer

  // The client gets each kind of event once.
  void ReportTo(std::weak_ptr<const WebEvents> client) { clientEvents_ = std::move(client); }
  // Until its end, the request also reports to `wrapper`, the request that wraps it, and keeps that alive.
  void SetWrapper(WebRequestPtr wrapper) { wrapper_ = std::move(wrapper); }

 protected:
  explicit WebRequestBase(std::shared_ptr<WebCall> call) : Call(*call), call_(std::move(call)) {}
  static const std::shared_ptr<WebCall>& callOf(const WebRequestBase& request) { return request.call_; }
  void report(const WebResult* result);  // null: the start
  virtual void reportFromWrapped(const WebResult* result) { report(result); }
  WebRequestPtr releaseWrapper() { return std::exchange(wrapper_, nullptr); }

 private:
  const std::shared_ptr<WebCall> call_;
  std::weak_ptr<const WebEvents> clientEvents_;
  WebRequestPtr wrapper_;
  bool reported_[3] = {};
};

}  // namespace sdk

template <>
struct base::Names<sdk::WebMethod> {
  using enum sdk::WebMethod;
  static constexpr EnumName list[] = {{"Get", Get}, {"Post", Post}, {"Put", Put}, {"Delete", Delete}, {"Patch", Patch}};
};
