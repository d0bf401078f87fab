// Exceptions for callers that prefer them to results. The SDK itself never throws them.
#pragma once

#include "sdk/net/web_request.h"

namespace sdk {

class ServiceException : public base::Error {
 public:
  ServiceException(std::string category, std::string message, std::optional<WebHeaders> responseHeaders = std::nullopt)
      : Error("Service error: " + category + " - " + message),
        ServiceMessage(std::move(message)),
        ErrorCategory(std::move(category)),
        ResponseHeaders(std::move(responseHeaders)) {}
  std::string_view name() const noexcept override { return "ServiceException"; }

  const std::string ServiceMessage, ErrorCategory;
  const std::optional<WebHeaders> ResponseHeaders;
};

class ConnectException : public base::Error {
 public:
  ConnectException(WebError error, const std::string& message, int32_t errorCode)
      : Error("Failed to connect to server: " + base::nameOf(error) + ", error code: " + std::to_string(errorCode) +
              ", message: " + message) {}
  std::string_view name() const noexcept override { return "ConnectException"; }
};

}  // namespace sdk
