/*
 * Turns host names, socket addresses and the system's interface records into `Address` values. A
 * numeric host is answered at once by `parseAddress`; a name goes through `lookUp` on a thread of
 * its own, and the outcome reaches the caller through the task. The look-up and the interface list
 * both pass their records through `toAddress`, which drops whatever is neither IPv4 nor IPv6.
 */
#include "base/io/host.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <net/if.h>
#include <netdb.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include <algorithm>
#include <thread>

#include "base/io/files.h"
#include "base/tasks/task.h"

namespace base {
namespace {

std::optional<Address> toAddress(const sockaddr* from) {
  char text[INET6_ADDRSTRLEN];
  if (from && from->sa_family == AF_INET) {
    inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in*>(from)->sin_addr, text, sizeof text);
    return Address{AddressKind::V4, text};
  }
  if (from && from->sa_family == AF_INET6) {
    inet_ntop(AF_INET6, &reinterpret_cast<const sockaddr_in6*>(from)->sin6_addr, text, sizeof text);
    return Address{AddressKind::V6, text};
  }
  return std::nullopt;
}

std::vector<Address> lookUp(const std::string& host) {
  addrinfo hints{};
  // Without a socket type, getaddrinfo may list the same address once for each type.
  hints.ai_socktype = SOCK_STREAM;
  addrinfo* list = nullptr;
  const int code = ::getaddrinfo(host.c_str(), nullptr, &hints, &list);
  if (code != 0) throw IoError(IoKind::NotFound, "Cannot find the host " + host + ": " + gai_strerror(code));
  std::vector<Address> found;
  for (const addrinfo* record = list; record; record = record->ai_next) {
    // Skips addresses already found; the linear search keeps the resolver's order.
    if (auto address = toAddress(record->ai_addr);
        address && std::find(found.begin(), found.end(), *address) == found.end()) {
      found.push_back(std::move(*address));
    }
  }
  ::freeaddrinfo(list);
  return found;
}

}  // namespace

std::optional<Address> parseAddress(const std::string& text) {
  unsigned char bytes[sizeof(in6_addr)];
  if (inet_pton(AF_INET, text.c_str(), bytes) == 1) return Address{AddressKind::V4, text};
  if (inet_pton(AF_INET6, text.c_str(), bytes) == 1) return Address{AddressKind::V6, text};
  return std::nullopt;
}

bool isLinkLocal(const Address& address) {
  if (address.kind == AddressKind::V4) return address.text.starts_with("169.254.");
  in6_addr bytes;
  // IPv6 is compared by bits, not by text: the range is fe80::/10, so "febf::1" counts and
  // "fec0::1" does not.
  return inet_pton(AF_INET6, address.text.c_str(), &bytes) == 1 && IN6_IS_ADDR_LINKLOCAL(&bytes);
}

Task<std::vector<Address>> resolveHost(std::string host) {
  if (auto address = parseAddress(host)) return finished(std::vector{std::move(*address)});
  // On its own thread: a slow DNS look-up would block the pool, and with it the timers that are to give the look-up up.
  TaskSource<std::vector<Address>> source;
  // The thread owns its copies, because this function returns while the look-up may still be
  // running.
  std::thread([source, host = std::move(host)] { source.complete([&] { return lookUp(host); }); }).detach();
  return source.task();
}

std::vector<NetworkInterface> networkInterfaces() {
  std::vector<NetworkInterface> found;
  ifaddrs* list = nullptr;
  if (::getifaddrs(&list) != 0) return found;
  // getifaddrs gives a record per address, so an interface with an IPv4 and an IPv6 address comes
  // up more than once. Records are merged by name, with the flags of the first.
  for (const ifaddrs* record = list; record; record = record->ifa_next) {
    auto entry = std::find_if(found.begin(), found.end(),
                              [&](const auto& interface) { return interface.name == record->ifa_name; });
    if (entry == found.end()) {
      NetworkInterface interface;
      interface.name = record->ifa_name;
      // An interface stays up when its cable is pulled.
      interface.up = record->ifa_flags & IFF_UP && record->ifa_flags & IFF_RUNNING;
      interface.loopback = record->ifa_flags & IFF_LOOPBACK;
      interface.tunnel = record->ifa_flags & IFF_POINTOPOINT;
      interface.wireless = folderExists("/sys/class/net/" + interface.name + "/wireless");
      entry = found.insert(found.end(), std::move(interface));
    }
    // A record may carry no address, or one of another family; the interface is listed all the
    // same.
    if (auto address = toAddress(record->ifa_addr)) entry->addresses.push_back(std::move(*address));
  }
  ::freeifaddrs(list);
  return found;
}

}  // namespace base
