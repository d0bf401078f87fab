#include "game/data/rules/rules_config.h"

#include "sdk/core/json.h"
#include "sdk/tasks/logging/log.h"

namespace game::rules {

namespace {

using base::Value;

const Value& member(const Value& object, std::string_view key) {
  const Value* found = object.asMap().find(key);
  if (!found) throw base::NotFound("The key \"" + std::string(key) + "\" is missing.");
  return *found;
}

base::OptText text(const Value& value) {
  if (value.isNull()) return std::nullopt;
  return std::string(value.asText());
}

Rule readRule(const Value& json) {
  return {text(member(json, "input")), text(member(json, "comparison")), text(member(json, "reference"))};
}

RulesAndOverrides readGroup(const Value& json) {
  RulesAndOverrides group;
  group.Name = text(member(json, "name"));
  for (const Value& rule : member(json, "rules").asList()) group.Rules.push_back(readRule(rule));
  for (const auto& [output, value] : member(json, "overrides").asMap()) group.Overrides.set(output.str(), text(value));
  return group;
}

Value writeGroup(const RulesAndOverrides& group) {
  Value rules = Value::list();
  for (const Rule& rule : group.Rules) {
    rules.asList().push_back(
        Value::map({{"input", rule.InputName}, {"comparison", rule.Comparison}, {"reference", rule.RefString}}));
  }
  Value overrides = Value::map();
  for (const auto& [output, value] : group.Overrides) overrides.asMap().set(output, Value(value));
  return Value::map({{"name", group.Name}, {"rules", rules}, {"overrides", overrides}});
}

}  // namespace

std::optional<RulesConfig> JsonReader::CreateConfigFromJSONString(std::string_view json) {
  try {
    RulesConfig config;
    const Value whole = sdk::Json::Deserialize(json);
    for (const Value& group : member(whole, "config").asList()) {
      config.RulesAndOverridesArray.push_back(readGroup(group));
    }
    return config;
  } catch (const base::Error& error) {
    sdk::Log<JsonReader>::Error("JsonReader: Invalid json for config: " + sdk::fullText(sdk::errorOf(error)));
    return std::nullopt;
  }
}

std::optional<RulesConfig> JsonReader::TryParseRulesConfigFromJsonString(std::string_view description,
                                                                         const base::OptText& json) {
  if (!json || json->empty() || *json == "{}") return std::nullopt;
  auto config = CreateConfigFromJSONString(*json);
  if (config) sdk::Log<JsonReader>::Info("Using " + std::string(description) + " json override");
  return config;
}

Value JsonWriter::ConvertConfigToJson(const RulesConfig& config) {
  Value groups = Value::list();
  for (const RulesAndOverrides& group : config.RulesAndOverridesArray) groups.asList().push_back(writeGroup(group));
  return Value::map({{"config", groups}});
}

std::string JsonWriter::ConvertConfigToJsonString(const RulesConfig& config, bool humanReadable) {
  const Value json = ConvertConfigToJson(config);
  return humanReadable ? sdk::Json::SerializeHumanReadable(json) : sdk::Json::Serialize(json);
}

}  // namespace game::rules
