#pragma once

#include <functional>
#include <string_view>

namespace game {

struct ProtoSetting;

// Called for a setting before the records of any database are searched; if it returns null, they are.
std::function<const ProtoSetting*(std::string_view key)>& GetSettingRedirect();

}  // namespace game
