// Rules that turn facts about the device into settings: groups of tests on named inputs, each with the outputs it sets
// when all its tests hold. A later group wins over an earlier one.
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

struct RulesAndOverrides {
  base::OptText Name;  // for people
  std::vector<Rule> Rules;
  base::OrderedMap<std::string, base::OptText> Overrides;  // output to the text of its new value
};

struct RulesConfig {
  std::vector<RulesAndOverrides> RulesAndOverridesArray;
};

struct JsonReader {
  static constexpr std::string_view FullName = "RulesSystem.JsonReader";
  // None when the text cannot be read; the log tells why.
  static std::optional<RulesConfig> CreateConfigFromJSONString(std::string_view json);
  // The same for an optional replacement: absent, empty and "{}" quietly give none. The log names `description`.
  static std::optional<RulesConfig> TryParseRulesConfigFromJsonString(std::string_view description,
                                                                      const base::OptText& json);
};

struct JsonWriter {
  static std::string ConvertConfigToJsonString(const RulesConfig& config, bool humanReadable);
  static base::Value ConvertConfigToJson(const RulesConfig& config);
};

}  // namespace game::rules
