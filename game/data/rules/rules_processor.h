// Applies rules to named values of any simple type. New texts are converted to the current type of the output, so fill
// the outputs with defaults first.
#pragma once

#include "base/data/any.h"
#include "game/data/rules/rules_config.h"

namespace game::rules {

using Values = base::OrderedMap<std::string, base::Any>;

struct RulesProcessor {
  // Both return false if anything in the rules was invalid; the rest is still applied.
  static bool ProcessRules(const RulesConfig& config, const Values& inputs, Values& outputs);
  // Checks every rule and override, whether or not earlier rules hold, and changes nothing.
  static bool ValidateRules(const RulesConfig& config, const Values& inputs, const Values& outputs);

  // Whether the rule holds; empty if it makes no sense for this input.
  static std::optional<bool> DoComparison(const base::Any& input, const base::OptText& comparison,
                                          const base::OptText& reference);
  // Empty if the text is not a value of the type.
  static base::Any ConvertToDesiredType(const base::OptText& text, const base::Type& type);
};

}  // namespace game::rules
