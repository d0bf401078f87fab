// A switch of this device for developers' screens: it stands in the preferences, and is saved with whatever else is.
//
//   PlayerPrefsBoolSetting slow("SlowMotion", "Everything at half speed", false);
//   if (slow.Value()) ...
#pragma once

#include <string>

#include "sdk/device/kiln_preferences.h"

namespace game {

class PlayerPrefsBoolSetting {
 public:
  PlayerPrefsBoolSetting(std::string key, std::string label, bool defaultValue)
      : Label(std::move(label)), key_(std::move(key)), default_(defaultValue) {}
  const std::string Label;

  bool Value() const { return sdk::KilnPreferences().GetInt(key_, default_ ? 1 : 0) != 0; }
  void SetValue(bool on) const { sdk::KilnPreferences().SetInt(key_, on ? 1 : 0); }

 private:
  const std::string key_;
  const bool default_;
};

}  // namespace game
