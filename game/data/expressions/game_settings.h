// The part of the definitions that expressions read. Missing or unreadable settings give 0, false or null.
#pragma once

#include <cstdint>
#include <string_view>

#include "base/text/text.h"

namespace game {

class IGameSettings {
 public:
  virtual ~IGameSettings() = default;
  virtual int32_t SettingAsInt(std::string_view id) const = 0;
  virtual bool SettingAsBool(std::string_view id) const = 0;
  virtual base::OptText SettingAsText(std::string_view id) const = 0;
};

}  // namespace game
