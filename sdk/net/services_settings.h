#pragma once

#include <memory>
#include <optional>
#include <string>

#include "base/text/text.h"
#include "sdk/net/net_settings.h"
#include "sdk/tasks/thread_dispatcher.h"

namespace sdk {

// How the maker's services are reached. Derive a variant by copying: `auto other = *settings; other.Url = …;
// other.Build()`.
struct ServicesSettings {
  base::OptText QorvaneAppId;
  // Ends with "/": paths are appended as they are.
  std::string QorvaneServiceUrl = "http://" + std::string(kServicesHost) + ":" + std::to_string(kServicesPort) + "/";
  base::TimeSpan ServiceTimeoutTimeSpan = base::TimeSpan::exact(10);  // zero: none
  std::shared_ptr<ThreadDispatcherBase> ThreadDispatcher;             // on which time-outs end
  std::optional<uint32_t> MinimumCompressionLength = 512;             // bytes of a body; none: never packed

  float ServiceTimeout() const { return static_cast<float>(ServiceTimeoutTimeSpan.totalSeconds()); }
  // Invalid values are logged and used as they are.
  std::shared_ptr<const ServicesSettings> Build() const;
  friend bool operator==(const ServicesSettings&, const ServicesSettings&) = default;
};
using ServicesSettingsPtr = std::shared_ptr<const ServicesSettings>;

}  // namespace sdk
