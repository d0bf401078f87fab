#pragma once

#include <string>

#include "base/text/date.h"

namespace sdk {

// The default host of the publisher's services.
inline constexpr const char* kServicesHost = "127.0.0.1";
inline constexpr int32_t kServicesPort = 8080;

// Fill in an object and share it as `std::make_shared<const NetSettings>(mine)`; it never changes afterwards.
struct NetSettings {
  base::TimeSpan ActiveCheckTimeoutTimeSpan = base::TimeSpan::exactSeconds(10);  // for each step of the check
  base::TimeSpan PeriodicCheckDelayTimeSpan = base::TimeSpan::exactSeconds(10);  // between two checks
  std::string ActiveCheckUrl = kServicesHost;
  int32_t ActiveCheckPort = kServicesPort;
  float LagSignalThresholdFraction = 0.5f;  // of a request's time-out
  base::TimeSpan DefaultTimeoutTimeSpan = base::TimeSpan::exactSeconds(15);
  base::TimeSpan DefaultProgressTimeoutTimeSpan;  // zero: no timeout
  int32_t MaxInternalErrorRetries = 3;
  int32_t MaxConcurrentRequests = 10;  // of the queued client
  base::TimeSpan WebQueueWaitForInternetTimeoutTimeSpan = base::TimeSpan::exactSeconds(5);
  friend bool operator==(const NetSettings&, const NetSettings&) = default;
};

}  // namespace sdk
