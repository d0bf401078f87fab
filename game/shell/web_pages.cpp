#include "game/shell/web_pages.h"

#include "engine/device/browser.h"

namespace game {

static std::string& base() {
  static std::string url;
  return url;
}

void WebPages::StandAt(std::string services) { base() = std::move(services); }

std::string WebPages::Whole(const std::string& address) {
  const bool hasHost = address.empty() || address.find("://") != std::string::npos;
  return hasHost ? address : base() + address.substr(std::min(address.find_first_not_of('/'), address.size()));
}

void WebPages::Open(const std::string& address) {
  const std::string whole = Whole(address);
  if (!engine::openAddress(whole)) engine::addressFailed().raise(whole);
}

}  // namespace game
