/*
 * Reads and writes overrides as small files, one for each key, in the folder "shared" of the
 * player's folder, and splits server addresses into their parts. A file's existence makes its
 * override active, and its trimmed content is the value. Reading a value doesn't look at
 * `allowed_`, so `IsOverrideActive` is to be asked first. For the server, the debug members take
 * precedence over the file.
 */
#include "game/shell/wardling.h"

#include "base/io/files.h"
#include "base/text/text.h"
#include "game/shell/build_info.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using Log = sdk::Log<WardlingOverrideHelper>;

namespace {

// An address may carry a name and a password; neither belongs into a log.
std::string withoutUser(const std::string& address) {
  const size_t host = address.find("://");
  if (host == std::string::npos) return address;
  const size_t path = address.find('/', host + 3), at = address.substr(0, path).rfind('@');
  return at == std::string::npos ? address : address.substr(0, host + 3) + address.substr(at + 1);
}

}  // namespace

bool WardlingKeyChainHelper::Wardling_GetOverrideStatus(const std::string& key) const {
  return base::fileExists(base::joinPath(folder_, key));
}

std::string WardlingKeyChainHelper::Wardling_GetOverrideValue(const std::string& key) const {
  return std::string(base::trim(base::readText(base::joinPath(folder_, key))));  // editors end files with a line
}

void WardlingKeyChainHelper::Wardling_SetOverride(bool active, const std::string& value, const std::string& key) const {
  const std::string path = base::joinPath(folder_, key);
  // Removing the file is what switches the override off, as the status depends on nothing but its
  // existence.
  if (!active) return void(base::removeFile(path));
  base::makeFolder(folder_);
  base::replaceFile(path, value);
}

// Without build information, no file override is active, just as in a build that isn't for
// development.
WardlingOverrideHelper::WardlingOverrideHelper(const std::string& playerFolder, const BuildInfo* build)
    : shared_(base::joinPath(playerFolder, "shared")), allowed_(build && build->IsDevelopment()) {}

bool WardlingOverrideHelper::IsOverrideActive(const std::string& key) const {
  const bool active = allowed_ && shared_.Wardling_GetOverrideStatus(key);
  Log::Info("Wardling - Override {0} Active = {1}", key, active ? "True" : "False");
  return active;
}

std::string WardlingOverrideHelper::GetOverrideValue(const std::string& key) const {
  const std::string value = shared_.Wardling_GetOverrideValue(key);
  Log::Info("Wardling - Override {0} Value = {1}", key, withoutUser(value));
  return value;
}

bool WardlingOverrideHelper::IsServerOverrideActive() const {
  return DebugIsWardlingServerActive || IsOverrideActive(WardlingConstants::ServerOverrideKey);
}

std::string WardlingOverrideHelper::GetServerOverrideValue() const {
  return DebugIsWardlingServerActive ? DebugWardlingTestServerTarget
                                     : GetOverrideValue(WardlingConstants::ServerOverrideKey);
}

std::optional<ServerOverride> ServerOverride::Parse(const std::string& address) {
  const size_t scheme = address.find("://");
  if (scheme == std::string::npos || scheme == 0) return std::nullopt;
  const size_t path = address.find('/', scheme + 3);
  if (path == scheme + 3) return std::nullopt;
  ServerOverride found{address.substr(0, path) + "/", ""};
  if (path != std::string::npos) found.EndpointBase = address.substr(address.rfind('/') + 1);
  return found;
}

}  // namespace game
