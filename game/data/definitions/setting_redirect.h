#pragma once

#include <functional>
#include <string_view>

namespace game {

struct ProtoSetting;

// Asked for a setting before the records of any database; null leaves the answer to them.
std::function<const ProtoSetting*(std::string_view key)>& GetSettingRedirect();

}  // namespace game
