#pragma once

#include <memory>
#include <optional>
#include <string>

#include "base/text/text.h"
#include "sdk/net/net_settings.h"
#include "sdk/tasks/thread_dispatcher.h"

namespace sdk {

// How to reach the publisher's services. To change some settings, copy them: `auto other = *settings; other.Url = …;
// other.Build()`.
struct ServicesSettings {
  base::OptText QorvaneAppId;
  // Must end with "/", as paths are simply appended.
  std::string QorvaneServiceUrl = "http://" + std::string(kServicesHost) + ":" + std::to_string(kServicesPort) + "/";
  base::TimeSpan ServiceTimeoutTimeSpan = base::TimeSpan::exactSeconds(10);  // zero: no timeout
  std::shared_ptr<ThreadDispatcherBase> ThreadDispatcher;                    // where timeouts are reported
  std::optional<uint32_t> MinimumCompressionLength = 512;                    // in bytes; empty: never compressed

  float ServiceTimeout() const { return static_cast<float>(ServiceTimeoutTimeSpan.totalSeconds()); }
  // Invalid values are only logged.
  std::shared_ptr<const ServicesSettings> Build() const;
  friend bool operator==(const ServicesSettings&, const ServicesSettings&) = default;
};
using ServicesSettingsPtr = std::shared_ptr<const ServicesSettings>;

}  // namespace sdk
