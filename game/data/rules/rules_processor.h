// Applies rules to named values of any simple type. The type an output holds decides how its new text is read, so
// outputs are filled with defaults before.
#pragma once

#include "base/data/any.h"
#include "game/data/rules/rules_config.h"

namespace game::rules {

using Values = base::OrderedMap<std::string, base::Any>;

struct RulesProcessor {
  // Both are false when anything in the rules could not be worked with; the rest is applied all the same.
  static bool ProcessRules(const RulesConfig& config, const Values& inputs, Values& outputs);
  // Looks at every rule and override, whether the rules before it hold or not, and changes nothing.
  static bool ValidateRules(const RulesConfig& config, const Values& inputs, const Values& outputs);

  // Whether the rule holds; none when it makes no sense for this input.
  static std::optional<bool> DoComparison(const base::Any& input, const base::OptText& comparison,
                                          const base::OptText& reference);
  // None when the text is no value of the type.
  static base::Any ConvertToDesiredType(const base::OptText& text, const base::Type& type);
};

}  // namespace game::rules
