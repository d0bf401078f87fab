/*
 * Completes page addresses with one stored root, opens them in the browser, and raises an event
 * with the full address if that fails.
 */
#include "game/shell/web_pages.h"

#include "engine/device/browser.h"

namespace game {

static std::string& servicesUrl() {
  static std::string url;
  return url;
}

void WebPages::UseServices(std::string services) { servicesUrl() = std::move(services); }

std::string WebPages::FullAddress(const std::string& address) {
  const bool hasHost = address.empty() || address.find("://") != std::string::npos;
  // All leading slashes are dropped: "/a" becomes the root followed by "a". An address of slashes
  // alone finds no other character, and `min` then keeps `substr` within range, which leaves just
  // the root.
  return hasHost ? address : servicesUrl() + address.substr(std::min(address.find_first_not_of('/'), address.size()));
}

void WebPages::Open(const std::string& address) {
  const std::string fullAddress = FullAddress(address);
  if (!engine::openAddress(fullAddress)) engine::addressFailed().raise(fullAddress);
}

}  // namespace game
