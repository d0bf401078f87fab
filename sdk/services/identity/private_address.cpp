#include "sdk/services/identity/private_address.h"

namespace sdk {

bool IsEncryptedOrLocal(std::string_view url) {
  constexpr std::string_view kHttpsPrefix = "https://";
  if (url.starts_with(kHttpsPrefix)) return url.size() > kHttpsPrefix.size();
  for (const std::string_view prefix : {"http://127.0.0.1", "http://localhost", "http://[::1]"}) {
    if (url.starts_with(prefix) &&
        (url.size() == prefix.size() || url[prefix.size()] == ':' || url[prefix.size()] == '/'))
      return true;
  }
  return false;
}

}  // namespace sdk
