// Points a device at another game server, or at other content, without a new build, by a file in its shared folder,
// written from outside:
//
//   echo https://test.example:8443/city-next > DATA/shared/com.qorvane.wardling.serveroverride
//
// Only development builds read these files. Otherwise anyone who can write there could take over the player's session.
#pragma once

#include <optional>
#include <string>

namespace game {

class BuildInfo;

struct WardlingConstants {
  static constexpr const char* ServerOverrideKey = "com.qorvane.wardling.serveroverride";
  static constexpr const char* DLCOverrideKey = "com.qorvane.wardling.dlcoverride";
};

// Storage that the publisher's plugin shares between all its apps. Without the plugin, a folder replaces it.
class WardlingKeyChainHelper {
 public:
  static constexpr const char* ClassName = "com.qorvane.wardling.SharedStorage";
  explicit WardlingKeyChainHelper(const std::string& folder);
  bool Wardling_GetOverrideStatus(const std::string& key) const;
  std::string Wardling_GetOverrideValue(const std::string& key) const;
  void Wardling_SetOverride(bool isActive, const std::string& value, const std::string& key) const;
};

class WardlingOverrideHelper {
 public:
  // For the whole process; overrides the file.
  static inline bool DebugIsWardlingServerActive = false;
  static inline std::string DebugWardlingTestServerTarget;

  WardlingOverrideHelper(const std::string& playerFolder, const BuildInfo* build);

  bool IsOverrideActive(const std::string& key) const;
  std::string GetOverrideValue(const std::string& key) const;
  bool IsServerOverrideActive() const;
  std::string GetServerOverrideValue() const;
  bool CheckAndGetServerOverrideValue(std::string& value) const;  // reads only the file, and does not log
  static bool IsDebugServerOverrideActive() { return DebugIsWardlingServerActive; }
  static const std::string& GetDebugServerOverrideValue() { return DebugWardlingTestServerTarget; }
  bool IsDLCPathOverrideActive() const { return IsOverrideActive(WardlingConstants::DLCOverrideKey); }
  std::string GetDLCPathOverrideValue() const { return GetOverrideValue(WardlingConstants::DLCOverrideKey); }

 private:
  const WardlingKeyChainHelper keyChain_;
  const bool areOverridesAllowed_;
};

// Removes the user name and password of an address, as neither belongs in a log.
std::string WithoutCredentials(const std::string& address);

// The game server's address, split from a text like "https://test.example:8443/city-next".
struct ServerOverride {
  std::string ServiceUrl;                                                  // "https://test.example:8443/"
  std::string EndpointBase;                                                // "city-next"
  static std::optional<ServerOverride> Parse(const std::string& address);  // null for an unusable address
};

}  // namespace game
