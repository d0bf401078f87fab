// This device's switches by name, and as entries of the developers' menu.
#pragma once

#include "game/debug/debug_menu.h"
#include "game/shell/player_prefs.h"
#include "sdk/device/kiln_preferences.h"

namespace game {

namespace forms {

struct PlayerPrefsManager : game::PlayerPrefsManager {
  // The names are taken from the key objects themselves, so a key renamed there is renamed here
  // too.
  static constexpr const char *kMuteMusic = MuteMusic.Name, *kMuteSFX = MuteSFX.Name,
                              *kFTUEDisabled = FTUEDisabled.Name, *kPrefFilterChatId = PreFilterChat.Name,
                              *kHintsEnabled = HintsEnabled.Name, *kLocaleCode = LocaleCode.Name,
                              *kDebugLocaleCode = DebugLocaleCode.Name, *kSoftPromptTotalViews = SoftPromptViews.Name,
                              *kSoftPromptTimeLastViewed = SoftPromptTimeLastViewed.Name,
                              *kNotifD1LaunchTime = NotifD1LaunchTime.Name;
  // A new object for each call. `PlayerPrefsBoolSetting` below also works through short-lived
  // ones, so what is set through one can be read through the next.
  static sdk::KilnPreferences Preferences() { return {}; }
  static Switch GetBool(const char* key) { return PrefKey<Switch>(key).Value(); }
  static void SetBool(const char* key, Switch value) { PrefKey<Switch>(key).Set(value); }
  // Not an exact inverse of `BoolToInt`: 2 becomes true, and true goes back as 1.
  static bool IntToBool(int32_t value) { return value != 0; }
  static int32_t BoolToInt(bool value) { return value ? 1 : 0; }
};

}  // namespace forms

// A switch stored in the preferences, which are saved later together:
//
//   PlayerPrefsBoolSetting slow("SlowMotion", "Everything at half speed", false);
//   slow.Draw(menu);
//   if (slow.Value()) ...
class PlayerPrefsBoolSetting {
 public:
  PlayerPrefsBoolSetting(std::string key, std::string label, bool defaultValue)
      : Label(std::move(label)), key_(std::move(key)), default_(defaultValue) {}
  const std::string Label;

  // The default is passed as 1 or 0, the same numbers that `SetValue` stores, and a stored number
  // other than 0 counts as on.
  bool Value() const { return sdk::KilnPreferences().GetInt(key_, default_ ? 1 : 0) != 0; }
  void SetValue(bool on) const { sdk::KilnPreferences().SetInt(key_, on ? 1 : 0); }
  void Draw(DebugMenu& menu) const {
    // The menu entry holds a copy of the setting, so it keeps working after the setting is gone.
    // The copy sees the same state, as only the key, label and default are held here.
    menu.Add({Label, [one = *this] {
                one.SetValue(!one.Value());
                return one.Label + (one.Value() ? ": on" : ": off");
              }});
  }

 private:
  const std::string key_;
  const bool default_;
};

}  // namespace game
