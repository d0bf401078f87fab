#pragma once

#include <string>
#include <vector>

#include "sdk/net/net_status.h"

namespace base {
struct NetworkInterface;
}

namespace sdk {

// What the device says of its network: whether it is in one at all, not whether anybody answers there. Asked anew each
// time.
ReachabilityKind deviceReachability();
std::string deviceConnection();  // the same for reports: "None", "Carrier", "Local"

ReachabilityKind reachabilityBy(const std::vector<base::NetworkInterface>& interfaces);

}  // namespace sdk
