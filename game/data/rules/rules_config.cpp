/*
 * Turns JSON text into groups of rules and back again. Reading descends from the config through
 * its groups to single rules and overrides, and a step that meets a missing key throws.
 * `CreateConfigFromJSONString` catches this for all steps, so a config is read as a whole or not
 * at all. Writing descends the same way and uses the same keys, so a key changed on one side must
 * change on the other. The functions share no state.
 */
#include "game/data/rules/rules_config.h"

#include "sdk/core/json.h"
#include "sdk/tasks/logging/log.h"

namespace game::rules {

namespace {

using base::Value;

// The key must be present, but its value may be null: a rule with "input": null is read, one
// without "input" is refused. The result refers into `object`, so use it only while that lives.
const Value& member(const Value& object, std::string_view key) {
  const Value* found = object.asMap().find(key);
  if (!found) throw base::NotFound("The key \"" + std::string(key) + "\" is missing.");
  return *found;
}

// Null stays distinct from an empty text. A rule with a null part is still read; it counts as
// invalid only when the rules are processed.
base::OptText text(const Value& value) {
  if (value.isNull()) return std::nullopt;
  return std::string(value.asText());
}

// Keeps the order of the list, which has a meaning for groups, since later ones override earlier
// ones. An item that throws ends the whole conversion.
template <class T>
std::vector<T> convertAll(const Value& list, T (*read)(const Value&)) {
  std::vector<T> result;
  for (const Value& item : list.asList()) result.push_back(read(item));
  return result;
}
template <class T>
Value convertAll(const std::vector<T>& items, Value (*write)(const T&)) {
  Value list = Value::list();
  for (const T& item : items) list.asList().push_back(write(item));
  return list;
}

}  // namespace

// ---- reading, from the whole to its parts ----
std::vector<RulesAndOverrides> JsonReader::ParseRulesAndOverridesArray(const Value& json) {
  return convertAll(json, ParseRulesAndOverrides);
}
RulesAndOverrides JsonReader::ParseRulesAndOverrides(const Value& json) {
  return {text(member(json, "name")), ParseRules(member(json, "rules")), ParseOverrides(member(json, "overrides"))};
}
std::vector<Rule> JsonReader::ParseRules(const Value& json) { return convertAll(json, ParseRule); }
// The values are matched to the members of `Rule` by position. All three have the same type, so
// the compiler would not notice two of them swapped.
Rule JsonReader::ParseRule(const Value& json) {
  return {text(member(json, "input")), text(member(json, "comparison")), text(member(json, "reference"))};
}
Overrides JsonReader::ParseOverrides(const Value& json) {
  Overrides overrides;
  for (const auto& [output, value] : json.asMap()) overrides.set(output.str(), text(value));
  return overrides;
}

std::optional<RulesConfig> JsonReader::CreateConfigFromJSONString(std::string_view json) {
  try {
    // The texts are copied out of the parsed tree, so the result does not depend on it.
    return RulesConfig{ParseRulesAndOverridesArray(member(sdk::Json::Deserialize(json), "config"))};
  } catch (const base::Error& error) {
    sdk::Log<JsonReader>::Error("JsonReader: Invalid json for config: " + sdk::DescribeError(sdk::ErrorOf(error)));
    return std::nullopt;
  }
}

std::optional<RulesConfig> JsonReader::TryParseRulesConfigFromJsonString(std::string_view description,
                                                                         const base::OptText& json) {
  // Only the exact text "{}" is skipped silently. With a space inside, it goes on to the parser,
  // lacks "config", and is logged as an error.
  if (!json || json->empty() || *json == "{}") return std::nullopt;
  auto config = CreateConfigFromJSONString(*json);
  if (config) sdk::Log<JsonReader>::Info("Using " + std::string(description) + " json override");
  return config;
}

// ---- writing, the same way ----
Value JsonWriter::ConvertConfigToJson(const RulesConfig& config) {
  return Value::map({{"config", ConvertRulesAndOverridesArrayToJson(config.RulesAndOverridesArray)}});
}
Value JsonWriter::ConvertRulesAndOverridesArrayToJson(const std::vector<RulesAndOverrides>& groups) {
  return convertAll(groups, ConvertRulesAndOverridesToJson);
}
Value JsonWriter::ConvertRulesAndOverridesToJson(const RulesAndOverrides& group) {
  return Value::map({{"name", group.Name},
                     {"rules", ConvertRulesToJson(group.Rules)},
                     {"overrides", ConvertOverrideToJson(group.Overrides)}});
}
Value JsonWriter::ConvertRulesToJson(const std::vector<Rule>& rules) { return convertAll(rules, ConvertRuleToJson); }
Value JsonWriter::ConvertRuleToJson(const Rule& rule) {
  return Value::map({{"input", rule.InputName}, {"comparison", rule.Comparison}, {"reference", rule.RefString}});
}
Value JsonWriter::ConvertOverrideToJson(const Overrides& overrides) {
  Value json = Value::map();
  for (const auto& [output, value] : overrides) json.asMap().set(output, Value(value));
  return json;
}

// Both forms hold the same content; the flag only selects the serializer.
std::string JsonWriter::ConvertConfigToJsonString(const RulesConfig& config, bool humanReadable) {
  const Value json = ConvertConfigToJson(config);
  return humanReadable ? sdk::Json::SerializeHumanReadable(json) : sdk::Json::Serialize(json);
}

}  // namespace game::rules
