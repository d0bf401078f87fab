/*
 * Turns a player's experiment assignments into field writes on records. Each override record is
 * paired with the parsed variant of its experiment, and pairs of experiments without usable data
 * are dropped. The remaining pairs are written either into the loaded records, with the old values
 * kept for undoing, or into a separate copy. Apply undoes the previous run before it starts.
 * ApplyTo reuses the pairs cached by GetOverriddenKeys and looks at its own variants only if
 * nothing is cached, so new variants need a new call of GetOverriddenKeys first.
 */
#include "game/data/definitions/experiment_overrides.h"

#include <unordered_set>

#include "base/error/error.h"
#include "game/data/definitions/field_access.h"
#include "game/data/expressions/eval_context.h"
#include "game/data/expressions/expression.h"
#include "game/data/expressions/override_validation.h"
#include "sdk/core/json.h"
#include "sdk/tasks/logging/log.h"
#include "sdk/tasks/logging/print_util.h"

namespace game {

using OverridesLog = sdk::Log<ExperimentOverrides>;
using base::Value;

ExperimentVariant ExperimentVariant::Parse(std::string_view data) {
  ExperimentVariant parsed;
  // Returns what has been read up to the fault: {"variant":"red","vars":5} still gives the variant
  // "red", without variables.
  const auto malformed = [&](std::string_view fault) {
    OverridesLog::Error(std::string(fault) + ". Malformed serialized experiment data: " + std::string(data));
    return parsed;
  };
  if (!data.starts_with('{')) {
    parsed.variant = std::string(data);
    return parsed;
  }
  Value object;
  try {
    object = sdk::Json::Deserialize(data);
  } catch (const base::Error& error) {
    // The whole text becomes the variant's name, so a name that merely starts with a brace can
    // still match.
    parsed.variant = std::string(data);
    return malformed(error.message());
  }
  if (!object.isMap()) return malformed("No JSON object");
  const Value& name = object["variant"];
  // Null is accepted and leaves the variant unset, so an experiment may consist of variables
  // alone.
  if (!name.isNull() && !name.isText()) return malformed("\"variant\" is not a text");
  if (name.isText()) parsed.variant = std::string(name.asText());
  const Value& variables = object["vars"];
  if (variables.isNull()) return parsed;
  if (!variables.isMap()) return malformed("\"vars\" is not an object");
  for (const auto& [key, value] : variables.asMap()) {
    if (value.isMap() || value.isList()) return malformed("Could not convert " + key.str() + " to a text");
    // A null variable is kept as a key without a value; GetValue then gives the same result as for
    // an unknown key.
    parsed.variables.set(key.str(), value.isNull() ? base::OptText() : sdk::PrintUtil::ConvertToString(value));
  }
  return parsed;
}

base::OptText ExperimentVariant::GetValue(const ProtoDataOverride& dataOverride) const {
  // The variable name alone decides the source. An override that names a variable never falls back
  // to the variant, and GetBinary gives nothing for it.
  if (!dataOverride.variableName.empty()) {
    const base::OptText* value = variables.find(dataOverride.variableName);
    return value ? *value : base::OptText();
  }
  const std::string* value = variant ? dataOverride.GetValueForString(*variant) : nullptr;
  return value ? base::OptText(*value) : base::OptText();
}

const std::vector<uint8_t>* ExperimentVariant::GetBinary(const ProtoDataOverride& dataOverride) const {
  return dataOverride.variableName.empty() && variant ? dataOverride.GetBinaryForString(*variant) : nullptr;
}

// The choices point to the override records and do not own them, so they must not outlive these.
// Filtering ends before the callers write anything; a condition that throws therefore leaves no
// record half changed.
std::vector<ExperimentOverrides::Choice> ExperimentOverrides::FilterInvalidOverrides(
    const Value& variants, const Records<ProtoDataOverride>& dataOverrides) {
  ProtoExpressionOverrideValidationContext context(&db_);
  OverrideValidationExpressionFunctionRegistry::ProtoExpressionInit(*context.FunctionTable);
  if (RegisterAdditionalValidationFunctions) RegisterAdditionalValidationFunctions(*context.FunctionTable);

  std::unordered_map<std::string, std::shared_ptr<const ExperimentVariant>> parsed;
  std::unordered_set<std::string> invalid;
  std::vector<Choice> found;
  for (const ProtoDataOverride& protoOverride : dataOverrides) {
    // Each experiment is parsed once and shared by its overrides. Without an assignment the entry
    // stays null, so its later overrides end in the same branch.
    std::shared_ptr<const ExperimentVariant>& variant = parsed[protoOverride.experimentName];
    if (!variant) {
      const Value& assigned = variants[protoOverride.experimentName];
      const std::string text = assigned.isNull() ? "" : sdk::PrintUtil::ConvertToString(assigned);
      if (text.empty()) {
        invalid.insert(protoOverride.experimentName);
        continue;
      }
      variant = std::make_shared<const ExperimentVariant>(ExperimentVariant::Parse(text));
    }
    found.push_back({&protoOverride, variant});
    if (const base::OptText value = variant->GetValue(protoOverride)) {
      // Must be set before the evaluation, because one context serves all overrides and would
      // otherwise still hold the previous value and id.
      context.overrideValue = value;
      context.overriddenProtoDataId = protoOverride.protoObjectId;
      if (!EvaluateOrDefault(protoOverride.validateExpression.get(), true, &context)) {
        OverridesLog::Error(protoOverride.experimentName + " failed validation: " + protoOverride.id);
        ValidationFailed.raise(protoOverride);
      }
    } else if (!variant->GetBinary(protoOverride) && variant->variant != "holdout") {
      OverridesLog::Error("Missing experiment data for override: " + protoOverride.id);
      // A missing variable affects only its own override, which stays in the list and writes
      // nothing. A variant without data for one override disqualifies the whole experiment. The
      // variant "holdout" is exempt: its overrides stay, without an error.
      if (protoOverride.variableName.empty()) invalid.insert(protoOverride.experimentName);
    }
  }
  // Done after the loop, because a later override can disqualify earlier ones: if "red" has a
  // value for the first override but none for the second, both go.
  std::erase_if(found, [&](const Choice& choice) { return invalid.count(choice.dataOverride->experimentName) > 0; });
  return found;
}

// Text first, then bytes: if both exist, the bytes win.
template <class Write>
void ExperimentOverrides::eachValue(const Choice& choice, Write write) {
  if (const base::OptText text = choice.variant->GetValue(*choice.dataOverride)) write(base::Any(*text));
  if (const auto* bytes = choice.variant->GetBinary(*choice.dataOverride)) write(base::Any(*bytes));
}

bool ExperimentOverrides::OverrideValue(const ProtoDataOverride& protoOverride, const base::Any& value,
                                        ProtoData* target, bool trackOriginalValue) {
  if (!target) {
    OverridesLog::Error("Failed to override " + protoOverride.protoObjectId + " for override " + protoOverride.id);
    return false;
  }
  if (!value) return false;
  OverridesLog::Info("Calling override for " + protoOverride.protoObjectId + " with type " +
                     std::string(target->TypeName()) + " with fieldindex " + protoOverride.overrideFieldIndex +
                     " and value " + value.text());
  if (protoOverride.overrideType != OverrideType::OverrideIdWithValue) return false;
  try {
    if (trackOriginalValue) {
      // Read and stored before the write, which destroys the old value. Copies are not tracked, as
      // these pointers would dangle once the copy is gone.
      originalValues.push_back({target, protoOverride.overrideFieldIndex,
                                GeneratedSerializerOverrides::GetValue(*target, protoOverride.overrideFieldIndex)});
    }
    GeneratedSerializerOverrides::OverrideValue(*target, protoOverride.overrideFieldIndex, value);
    return true;
  } catch (const base::Error& error) {
    // The error ends only this override; the caller goes on with the next one.
    OverridesLog::Error(error, "Error applying override");
    return false;
  }
}

base::OrderedMap<std::string, ProtoData*> ExperimentOverrides::Apply(const Value& variants, const Find& find) {
  // Without this, a field changed from 10 to 20 would have 20 recorded as its original on the next
  // run, and 10 would be lost.
  RestoreOriginalValues();
  base::OrderedMap<std::string, ProtoData*> changed;
  for (const Choice& choice : choices(variants)) {
    const ProtoDataOverride& protoOverride = *choice.dataOverride;
    eachValue(choice, [&](const base::Any& value) {
      ProtoData* target = find(protoOverride.protoObjectId);
      if (OverrideValue(protoOverride, value, target, true)) changed.set(protoOverride.protoObjectId, target);
    });
  }
  return changed;
}

// Newest first, so that a field changed twice gets its first value back.
void ExperimentOverrides::RestoreOriginalValues() {
  while (!originalValues.empty()) {
    const OriginalValue original = std::move(originalValues.back());
    // Removed before the write, so an entry whose write throws is not tried again. The records
    // must still exist here, as the entries hold plain pointers.
    originalValues.pop_back();
    GeneratedSerializerOverrides::OverrideValue(*original.Obj, original.Path, original.Value);
  }
}

base::OrderedSet<std::string> ExperimentOverrides::GetOverriddenKeys(const Value& variants) {
  cachedChoices_ = choices(variants);
  base::OrderedSet<std::string> keys;
  for (const Choice& choice : *cachedChoices_)
    eachValue(choice, [&](const base::Any&) { keys.add(choice.dataOverride->protoObjectId); });
  return keys;
}

std::unique_ptr<ProtoData> ExperimentOverrides::ApplyTo(const ProtoData& objectToCloneAndModify,
                                                        const Value& variants) {
  if (!cachedChoices_) GetOverriddenKeys(variants);
  std::unique_ptr<ProtoData> copy = GeneratedSerializerOverrides::GeneratedClone(objectToCloneAndModify);
  for (const Choice& choice : *cachedChoices_) {
    // The clone is null for records that describe overrides; then nothing is written and null is
    // returned.
    if (!copy || choice.dataOverride->protoObjectId != copy->id) continue;
    eachValue(choice, [&](const base::Any& value) { OverrideValue(*choice.dataOverride, value, copy.get(), false); });
  }
  return copy;
}

}  // namespace game
