#pragma once

#include "game/data/rules/rules_config.h"
#include "sdk/tasks/logging/log.h"

namespace game::forms {

// Rules that write their own words to the log.
struct RulesConfig : rules::RulesConfig {
  static constexpr std::string_view FullName = "RulesSystem.RulesConfig";
  static void LogRulesError(const std::string& text) { sdk::Log<RulesConfig>::Error(text); }
  static void LogRulesInfo(const std::string& text) { sdk::Log<RulesConfig>::Info(text); }
};

}  // namespace game::forms
