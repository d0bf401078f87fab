#include "sdk/forms/net_utils.h"

#include <algorithm>

#include "sdk/tasks/logging/log.h"

namespace sdk {
namespace {

bool has(const base::NetworkInterface& one, base::AddressKind kind, bool linkLocal) {
  return std::any_of(one.addresses.begin(), one.addresses.end(), [&](const base::Address& address) {
    return address.kind == kind && (linkLocal || !base::isLinkLocal(address));
  });
}

bool decide(const NetUtils::Interfaces& interfaces, bool android) {
  bool v4 = false, onlyV6 = false;
  for (const base::NetworkInterface& one : interfaces) {
    if (!one.up || one.loopback || one.tunnel || one.name.find("utun") != std::string::npos) continue;
    const bool own = has(one, base::AddressKind::V4, !android);
    v4 |= own;
    onlyV6 |= !own && (android || !one.wireless) && has(one, base::AddressKind::V6, false);
  }
  return v4 && !onlyV6;
}

}  // namespace

AddressFamily NetUtils::GetAddressFamilyFromHost(const std::string& host, const Interfaces& interfaces) {
  return IsIPv4Address(host) || IsIPv4AvailableForAndroid(interfaces) ? AddressFamily::InterNetwork
                                                                      : AddressFamily::InterNetworkV6;
}

bool NetUtils::IsIPv4AvailableForAndroid(const Interfaces& interfaces) {
  if (!interfaces.empty()) return decide(interfaces, true);
  Log<NetUtils>::Error("Error detecting IPV4.");
  return true;
}
bool NetUtils::IsIPv4Available(const Interfaces& interfaces) { return decide(interfaces, false); }

}  // namespace sdk
