#include "sdk/device/reachability.h"

#include <algorithm>

#include "base/io/host.h"

namespace sdk {

// Names of mobile data interfaces on phones; some look like tunnels.
static bool isMobileData(const std::string& name) {
  constexpr std::string_view kCarrierPrefixes[] = {"wwan", "rmnet", "ccmni", "pdp_ip", "ppp"};
  return std::ranges::any_of(kCarrierPrefixes, [&](std::string_view begin) { return name.starts_with(begin); });
}

ReachabilityKind ReachabilityOf(const std::vector<base::NetworkInterface>& interfaces) {
  if (interfaces.empty()) return ReachabilityKind::LocalArea;  // unknown: let the requests find out
  ReachabilityKind found = ReachabilityKind::NotReachable;
  for (const base::NetworkInterface& network : interfaces) {
    const bool leadsOut = network.up && !network.loopback &&
                          std::ranges::any_of(network.addresses,
                                              [](const base::Address& address) { return !base::isLinkLocal(address); });
    if (!leadsOut) continue;
    if (!isMobileData(network.name)) return ReachabilityKind::LocalArea;
    found = ReachabilityKind::CarrierData;
  }
  return found;
}

ReachabilityKind CurrentReachability() { return ReachabilityOf(base::networkInterfaces()); }

std::string CurrentConnectionName() {
  switch (CurrentReachability()) {
    case ReachabilityKind::CarrierData:
      return "Carrier";
    case ReachabilityKind::LocalArea:
      return "Local";
    default:
      return "None";
  }
}

}  // namespace sdk
