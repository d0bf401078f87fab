// Rules that derive settings from facts about the device: groups of tests on named inputs, each with the outputs it
// sets if all its tests pass. Later groups override earlier ones.
//
//   {"config": [{"name": "old phones",
//                "rules": [{"input": "SysMemMB", "comparison": "LESS_THAN", "reference": "1024"}],
//                "overrides": {"PerfLevel": "Low"}}]}
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/data/ordered.h"
#include "base/data/value.h"

namespace game::rules {

struct Rule {
  base::OptText InputName;
  base::OptText Comparison;  // EQUAL, NOT_EQUAL, LESS_THAN, GREATER_THAN or REGEX_MATCH
  base::OptText RefString;
};

using Overrides = base::OrderedMap<std::string, base::OptText>;  // output name to new value, as text

struct RulesAndOverrides {
  base::OptText Name;  // only a description
  std::vector<Rule> Rules;
  rules::Overrides Overrides;
};

struct RulesConfig {
  std::vector<RulesAndOverrides> RulesAndOverridesArray;
};

struct JsonReader {
  static constexpr std::string_view FullName = "RulesSystem.JsonReader";
  // Null if the text cannot be read; the log has the reason.
  static std::optional<RulesConfig> CreateConfigFromJSONString(std::string_view json);
  // The same for an optional replacement: absent, empty and "{}" silently give null. `description` is for the log.
  static std::optional<RulesConfig> TryParseRulesConfigFromJsonString(std::string_view description,
                                                                      const base::OptText& json);

  // The steps; each throws for a value of another shape.
  static std::vector<RulesAndOverrides> ParseRulesAndOverridesArray(const base::Value& json);
  static RulesAndOverrides ParseRulesAndOverrides(const base::Value& json);
  static std::vector<Rule> ParseRules(const base::Value& json);
  static Rule ParseRule(const base::Value& json);
  static Overrides ParseOverrides(const base::Value& json);
};

struct JsonWriter {
  static std::string ConvertConfigToJsonString(const RulesConfig& config, bool humanReadable);
  static base::Value ConvertConfigToJson(const RulesConfig& config);
  static base::Value ConvertRulesAndOverridesArrayToJson(const std::vector<RulesAndOverrides>& groups);
  static base::Value ConvertRulesAndOverridesToJson(const RulesAndOverrides& group);
  static base::Value ConvertRulesToJson(const std::vector<Rule>& rules);
  static base::Value ConvertRuleToJson(const Rule& rule);
  static base::Value ConvertOverrideToJson(const Overrides& overrides);
};

}  // namespace game::rules
