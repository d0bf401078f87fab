// Switches and small counters that belong to this device and never reach the game server. What is set is written at
// once, on another thread.
//
//   if (PlayerPrefsManager::MuteMusic.Value().value_or(false)) ...
//   PlayerPrefsManager::MuteMusic.Set(true);
#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace game {

// For bool, texts and whole numbers. A switch can also be unset; missing texts read as empty, missing numbers as 0.
template <class T>
class PrefKey {
 public:
  constexpr explicit PrefKey(const char* name) : Name(name) {}
  const char* const Name;
  T Value() const;
  void Set(const T& value) const;
};

struct PlayerPrefsManager {
  using Switch = std::optional<bool>;
  static constexpr PrefKey<Switch> MuteMusic{"mutemusic"}, MuteSFX{"mutesfx"}, FTUEDisabled{"ftue_disabled"},
      PreFilterChat{"filterChat"}, HintsEnabled{"hints_enabled"};
  static constexpr PrefKey<std::string> LocaleCode{"localeCode"}, DebugLocaleCode{"DebugLocaleCode"},
      DoneWithBlackBackground{"DoneWithBlackBackground"}, PreferredName{"_prefName"};
  static constexpr PrefKey<int32_t> SoftPromptViews{"softPromptTotalViews"};
  static constexpr PrefKey<int64_t> SoftPromptTimeLastViewed{"softPromptLastViewed"},
      NotifD1LaunchTime{"notifD1LaunchTime"}, LastQuestion{"lastQuestion"};
};

struct PlayerPrefsUtils {
  static void Save(const std::string& caller);  // a failure is only recorded as a breadcrumb
};

}  // namespace game
