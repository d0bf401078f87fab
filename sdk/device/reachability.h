#pragma once

#include <string>
#include <vector>

#include "sdk/net/net_status.h"

namespace base {
struct NetworkInterface;
}

namespace sdk {

// What the device says about its network: whether it is connected at all, not whether any server answers. Asked each
// time.
ReachabilityKind CurrentReachability();
std::string CurrentConnectionName();  // the same for reports: "None", "Carrier", "Local"

ReachabilityKind ReachabilityOf(const std::vector<base::NetworkInterface>& interfaces);

}  // namespace sdk
