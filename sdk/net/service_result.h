// The outcome of one call to the publisher's services, before its response is parsed.
#pragma once

#include "sdk/net/web_request.h"

namespace sdk {

enum class TransportError : int32_t {
  None = 1,
  Unknown = -1,        // canceled, or not offered
  InternalError = -2,  // the web request failed; its error is the inner one
  CouldNotSerializeRequest = -3,
  CouldNotDeserializeResponse = -4,
  Timeout = -5,
  PreconditionFailed = -6
};

// T is std::string for the text of the response, or base::Value for its JSON object.
template <class T>
class ServiceClientResult : public Result<WebErrorInfo<TransportError>> {
 public:
  using Base = Result<WebErrorInfo<TransportError>>;
  ServiceClientResult(T responseValue, WebRequestPtr request, WebResponsePtr response)
      : ResponseValue(std::move(responseValue)), Request(std::move(request)), Response(std::move(response)) {}
  ServiceClientResult(TransportError error, WebRequestPtr request, WebResponsePtr response,
                      base::OptText errorMessage = {}, sdk::ErrorInfo<>::Inner innerError = nullptr,
                      bool isRetryable = false)
      : Base(Base::record({error, request, response}, std::move(errorMessage), std::move(innerError), nullptr)),
        Request(std::move(request)),
        Response(std::move(response)),
        IsRetryable(isRetryable) {}
  // Converts a failure with another type of content.
  template <class U>
  explicit ServiceClientResult(const ServiceClientResult<U>& failure)
      : Base(failure.ErrorInfo()),
        Request(failure.Request),
        Response(failure.Response),
        IsRetryable(failure.IsRetryable) {}

  const T ResponseValue{};        // the default value on failure
  const WebRequestPtr Request;    // null if the call failed before it
  const WebResponsePtr Response;  // null without a response
  const bool IsRetryable = false;

  std::string ToString() const {
    const std::string details = ", Request=" + (Request ? Request->ToString() : "") +
                                ", Response=" + (Response ? Response->ToString() : "") +
                                ", IsRetryable=" + (IsRetryable ? "True" : "False");
    return this->PeekSuccessful() ? "Success: ResponseValue=" + PrintUtil::ConvertToPlainString(ResponseValue) + details
                                  : "Error: Info=" + this->state_->error->ToString() + details;
  }
};
using StringResult = ServiceClientResult<base::OptText>;
using JsonResult = ServiceClientResult<base::Value>;

}  // namespace sdk
