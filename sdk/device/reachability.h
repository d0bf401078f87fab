#pragma once

#include "sdk/net/net_status.h"

namespace sdk {

// What the device says of its network: whether it is in one at all, not whether anybody answers there.
ReachabilityKind deviceReachability();

}  // namespace sdk
