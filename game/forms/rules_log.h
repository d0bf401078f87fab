#pragma once

#include "game/data/rules/rules_processor.h"
#include "sdk/tasks/logging/log.h"

namespace game::forms {

// Rules that write their messages to the log.
struct RulesConfig : rules::RulesConfig {
  static constexpr std::string_view FullName = "RulesSystem.RulesConfig";
  static void LogRulesError(const std::string& text) { sdk::Log<RulesConfig>::Error(text); }
  static void LogRulesInfo(const std::string& text) { sdk::Log<RulesConfig>::Info(text); }
};

struct RulesProcessor : rules::RulesProcessor {
  static bool ProcessOrValidateRules(const rules::RulesConfig& config, const rules::Values& inputs,
                                     rules::Values& outputs, bool validate) {
    return validate ? ValidateRules(config, inputs, outputs) : ProcessRules(config, inputs, outputs);
  }
  static void Error(const std::string&) {}  // does nothing, as each run keeps its own error state
};

}  // namespace game::forms
