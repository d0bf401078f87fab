// A device can point the game at another game server, or at other content, without a new build: by a file of its shared
// folder, written from outside.
//
//   echo https://test.example:8443/city-next > DATA/shared/com.qorvane.wardling.serveroverride
//
// Only builds for developers look at them: whoever can write there would else get what the player's session may do.
#pragma once

#include <optional>
#include <string>

namespace game {

class BuildInfo;

struct WardlingConstants {
  static constexpr const char* ServerOverrideKey = "com.qorvane.wardling.serveroverride";
  static constexpr const char* DLCOverrideKey = "com.qorvane.wardling.dlcoverride";
};

// What the maker's plugin keeps for all his apps. Where there is no plugin, a folder stands in for it.
class WardlingKeyChainHelper {
 public:
  static constexpr const char* ClassName = "com.qorvane.wardling.SharedStorage";
  explicit WardlingKeyChainHelper(const std::string& folder);
  bool Wardling_GetOverrideStatus(const std::string& key) const;
  std::string Wardling_GetOverrideValue(const std::string& key) const;
  void Wardling_SetOverride(bool active, const std::string& value, const std::string& key) const;
};

class WardlingOverrideHelper {
 public:
  // Of the process; it wins over the file.
  static inline bool DebugIsWardlingServerActive = false;
  static inline std::string DebugWardlingTestServerTarget;

  WardlingOverrideHelper(const std::string& playerFolder, const BuildInfo* build);

  bool IsOverrideActive(const std::string& key) const;
  std::string GetOverrideValue(const std::string& key) const;
  bool IsServerOverrideActive() const;
  std::string GetServerOverrideValue() const;
  bool CheckAndGetServerOverrideValue(std::string& value) const;  // of the file alone, and without a word in the log
  static bool IsDebugServerOverrideActive() { return DebugIsWardlingServerActive; }
  static const std::string& GetDebugServerOverrideValue() { return DebugWardlingTestServerTarget; }
  bool IsDLCPathOverrideActive() const { return IsOverrideActive(WardlingConstants::DLCOverrideKey); }
  std::string GetDLCPathOverrideValue() const { return GetOverrideValue(WardlingConstants::DLCOverrideKey); }

 private:
  const WardlingKeyChainHelper shared_;
  const bool allowed_;
};

// What an address like "https://test.example:8443/city-next" says of the game's server.
struct ServerOverride {
  std::string ServiceUrl;                                                  // "https://test.example:8443/"
  std::string EndpointBase;                                                // "city-next"
  static std::optional<ServerOverride> Parse(const std::string& address);  // none: it leads nowhere
};

}  // namespace game
