/*
 * Keeps override values under text keys and lets development builds act on them, for example to
 * choose another server. The existence of a key's entry switches its override on, and the content
 * is the value. The key chain class turns each request into a named call to a native plugin, and
 * its constructor registers a folder of files in the plugin's place where there is none. The
 * override helper adds the build check and the logging. The functions at the end take server
 * addresses apart.
 */
#include "game/entry/wardling.h"

#include "base/io/files.h"
#include "base/text/text.h"
#include "engine/device/native_bridge.h"
#include "game/shell/build_info.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using WardlingLog = sdk::Log<WardlingOverrideHelper>;

namespace {

// Answers the plugin's calls: (context, key[, value]).
class SharedFolder final : public engine::NativeTarget {
 public:
  explicit SharedFolder(std::string folder) : folder_(std::move(folder)) {}
  base::Any call(std::string_view method, const engine::NativeArguments& arguments) override {
    // The context in front of the key goes unused here. Without a text key the answer is empty.
    const std::string* key = arguments.size() > 1 ? arguments[1].as<std::string>() : nullptr;
    if (!key) return {};
    const std::string path = base::joinPath(folder_, *key);
    if (method == "DoesSharedFileExist") return std::string(base::fileExists(path) ? "true" : "false");
    if (method == "ReadFileFromSharedContext")
      return std::string(base::trim(base::readText(path)));  // editors add a line break at the end
    if (method == "RemoveSharedFile") base::removeFile(path);
    if (method == "WriteFileToSharedContext" && arguments.size() > 2) {
      // Nothing earlier creates the folder, so the first write has to.
      base::makeFolder(folder_);
      base::replaceFile(path, arguments[2].valueOr(std::string()));
    }
    return {};
  }

 private:
  const std::string folder_;
};

// Looked up anew for each call, so a replacement registered later is found too.
engine::NativeObject plugin() { return engine::NativeBridge::current().findClass(WardlingKeyChainHelper::ClassName); }
base::Any context() {
  return engine::NativeBridge::current()
      .findClass("com.qorvane.kiln.KilnPlayer")
      .get<engine::NativeObject>("currentActivity")
      .call<engine::NativeObject>("getApplicationContext");
}

}  // namespace

WardlingKeyChainHelper::WardlingKeyChainHelper(const std::string& folder) {
  static std::weak_ptr<SharedFolder> replacement;
  // A class found while an earlier replacement lives may be that replacement, so a new one is
  // registered for the current folder.
  if (plugin() && replacement.expired()) return;  // a phone with the real plugin
  const auto sharedFolder = std::make_shared<SharedFolder>(folder);
  replacement = sharedFolder;
  engine::NativeBridge::current().add(ClassName, sharedFolder);
}

bool WardlingKeyChainHelper::Wardling_GetOverrideStatus(const std::string& key) const {
  return plugin().call<std::string>("DoesSharedFileExist", {context(), key}) == "true";
}

std::string WardlingKeyChainHelper::Wardling_GetOverrideValue(const std::string& key) const {
  return plugin().call<std::string>("ReadFileFromSharedContext", {context(), key});
}

// Switching off removes the entry and ignores `value`.
void WardlingKeyChainHelper::Wardling_SetOverride(bool isActive, const std::string& value,
                                                  const std::string& key) const {
  if (isActive) {
    plugin().call("WriteFileToSharedContext", {context(), key, value});
  } else {
    plugin().call("RemoveSharedFile", {context(), key});
  }
}

WardlingOverrideHelper::WardlingOverrideHelper(const std::string& playerFolder, const BuildInfo* build)
    : keyChain_(base::joinPath(playerFolder, "shared")), areOverridesAllowed_(build && build->IsDevelopment()) {}

// Other builds log False without asking the plugin.
bool WardlingOverrideHelper::IsOverrideActive(const std::string& key) const {
  const bool isActive = areOverridesAllowed_ && keyChain_.Wardling_GetOverrideStatus(key);
  WardlingLog::Info("Wardling - Override {0} Active = {1}", key, isActive ? "True" : "False");
  return isActive;
}

std::string WardlingOverrideHelper::GetOverrideValue(const std::string& key) const {
  const std::string value = keyChain_.Wardling_GetOverrideValue(key);
  WardlingLog::Info("Wardling - Override {0} Value = {1}", key, WithoutCredentials(value));
  return value;
}

bool WardlingOverrideHelper::IsServerOverrideActive() const {
  return (areOverridesAllowed_ && DebugIsWardlingServerActive) ||
         IsOverrideActive(WardlingConstants::ServerOverrideKey);
}

// The debug target wins over the stored value. The build is not checked here, so ask
// IsServerOverrideActive first.
std::string WardlingOverrideHelper::GetServerOverrideValue() const {
  return DebugIsWardlingServerActive ? DebugWardlingTestServerTarget
                                     : GetOverrideValue(WardlingConstants::ServerOverrideKey);
}

// Looks at the stored entry alone, not at the debug switch. On false, `value` is empty.
bool WardlingOverrideHelper::CheckAndGetServerOverrideValue(std::string& value) const {
  value.clear();
  if (!areOverridesAllowed_ || !keyChain_.Wardling_GetOverrideStatus(WardlingConstants::ServerOverrideKey))
    return false;
  value = keyChain_.Wardling_GetOverrideValue(WardlingConstants::ServerOverrideKey);
  return true;
}

std::string WithoutCredentials(const std::string& address) {
  const size_t host = address.find("://");
  if (host == std::string::npos) return address;
  const size_t path = address.find('/', host + 3), at = address.substr(0, path).rfind('@');
  return at == std::string::npos ? address : address.substr(0, host + 3) + address.substr(at + 1);
}

std::optional<ServerOverride> ServerOverride::Parse(const std::string& address) {
  const size_t scheme = address.find("://");
  if (scheme == std::string::npos || scheme == 0) return std::nullopt;
  const size_t path = address.find('/', scheme + 3);
  // A slash directly after "://" leaves no host.
  if (path == scheme + 3) return std::nullopt;
  ServerOverride found{address.substr(0, path) + "/", ""};
  if (path != std::string::npos) found.EndpointBase = address.substr(address.rfind('/') + 1);
  return found;
}

}  // namespace game
