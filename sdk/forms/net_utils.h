// Which family of addresses a connection should use.
#pragma once

#include <string>
#include <vector>

#include "base/io/host.h"

namespace sdk {

enum class AddressFamily : int32_t { InterNetwork = 2, InterNetworkV6 = 23 };

struct NetUtils {
  static constexpr std::string_view FullName = "Qorvane.Core.Net.NetUtils";
  using Interfaces = std::vector<base::NetworkInterface>;

  static bool IsIPv4Address(const std::string& text) {
    return base::parseAddress(text).has_value();
  }  // of either family
  static AddressFamily GetAddressFamilyFromHost(const std::string& host,
                                                const Interfaces& interfaces = base::networkInterfaces());
  // An interface with nothing but IPv6 outweighs one with IPv4; for the second question, only if it has a wire. Without
  // any, not even the device's own, they could not be read: the first answer then counts on IPv4.
  static bool IsIPv4AvailableForAndroid(const Interfaces& interfaces = base::networkInterfaces());
  static bool IsIPv4Available(const Interfaces& interfaces = base::networkInterfaces());
};

}  // namespace sdk
