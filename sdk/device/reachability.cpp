#include "sdk/device/reachability.h"

#include <ifaddrs.h>
#include <net/if.h>

namespace sdk {

ReachabilityKind deviceReachability() {
  ifaddrs* all = nullptr;
  if (::getifaddrs(&all) != 0) return ReachabilityKind::LocalArea;  // it does not tell; requests will
  bool found = false;
  for (const ifaddrs* one = all; one; one = one->ifa_next) {
    const bool speaks = one->ifa_addr && (one->ifa_addr->sa_family == AF_INET || one->ifa_addr->sa_family == AF_INET6);
    found |= speaks && (one->ifa_flags & IFF_RUNNING) && !(one->ifa_flags & IFF_LOOPBACK);
  }
  ::freeifaddrs(all);
  return found ? ReachabilityKind::LocalArea : ReachabilityKind::NotReachable;
}

}  // namespace sdk
