// Host names, addresses, and the device's own network interfaces.
#pragma once

#include <string>
#include <vector>

#include "base/tasks/task.h"

namespace base {

enum class AddressKind : uint8_t { V4, V6 };

struct Address {
  AddressKind kind = AddressKind::V4;
  std::string text;
  friend bool operator==(const Address&, const Address&) = default;
};

// Parses a numeric address; empty for names.
std::optional<Address> parseAddress(const std::string& text);
bool isLinkLocal(const Address& address);

// All addresses of a host, looked up on a worker thread; faults with an IoError for unknown names.
Task<std::vector<Address>> resolveHost(std::string host);

struct NetworkInterface {
  std::string name;
  bool up = false, loopback = false, tunnel = false, wireless = false;  // tunnel: point-to-point
  std::vector<Address> addresses;
};
std::vector<NetworkInterface> networkInterfaces();

}  // namespace base
