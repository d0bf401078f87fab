// Chooses the address family for a connection.
#pragma once

#include <string>
#include <vector>

#include "base/io/host.h"

namespace sdk {

enum class AddressFamily : int32_t { InterNetwork = 2, InterNetworkV6 = 23 };

struct NetUtils {
  static constexpr std::string_view FullName = "Qorvane.Core.Net.NetUtils";
  using Interfaces = std::vector<base::NetworkInterface>;

  // True for IPv6, too.
  static bool IsIPv4Address(const std::string& text) { return base::parseAddress(text).has_value(); }
  static AddressFamily GetAddressFamilyFromHost(const std::string& host,
                                                const Interfaces& interfaces = base::networkInterfaces());
  // False if any interface has only IPv6; the second function ignores wireless ones there. If the list is empty, it
  // could not be read: the first then assumes IPv4.
  static bool IsIPv4AvailableForAndroid(const Interfaces& interfaces = base::networkInterfaces());
  static bool IsIPv4Available(const Interfaces& interfaces = base::networkInterfaces());
};

}  // namespace sdk
