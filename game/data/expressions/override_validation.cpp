/*
 * Registers functions with which an expression can accept or refuse a setting's proposed value.
 * The value is not an argument: the wrapper made by validation() takes it from the evaluation
 * context and hands it to the check along with the arguments. The two checks of rules read the
 * value as a rules config and test it against sample facts and settings built for that kind of
 * rules.
 */
#include "game/data/expressions/override_validation.h"

#include "base/text/number.h"
#include "game/data/expressions/eval_context.h"
#include "game/data/rules/rules_processor.h"
#include "sdk/tasks/logging/log.h"

namespace game {

namespace {

using Context = ProtoExpressionOverrideValidationContext;
using ContextLog = sdk::Log<Context>;

// In the content editor there is no proposed value yet, so every check passes.
template <class Check>
ProtoExpressionFunction validation(Check check) {
  return [check](const ProtoExpressionEvalContext& context, std::span<Variant> arguments) -> Variant {
    // The type is tested even here, so an editor context of another kind gives false.
    if (context.IsEditor) return dynamic_cast<const Context*>(&context) != nullptr;
    if (const auto* proposed = dynamic_cast<const Context*>(&context)) {
      return check(proposed->overrideValue, arguments);
    }
    // A context of another kind holds no proposed value, so the check fails with a log entry
    // instead of an exception.
    ContextLog::Error("You should pass the correct ProtoExpressionEvalContext");
    return false;
  };
}

// The facts that rules may ask for and the settings they may change, with values of the right types.
rules::Values classificationInputs() {
  return {{"DeviceModel", std::string("MacBookPro11,5")},
          {"IsEditor", false},
          {"Platform", std::string("Android")},
          {"SysMemMB", 1024},
          {"GpuMemMB", 1024},
          {"GpuName", std::string("Emulated GPU running OpenGL ES 3.0")},
          {"ShaderLevel", 35},
          {"IosGen", 0}};
}

rules::Values tierInputs() {
  rules::Values inputs = classificationInputs();
  // Tier rules may ask for the classification facts and also for this one, which classification
  // rules do not get.
  inputs.set("TierIndex", 0);
  return inputs;
}

rules::Values classificationOutputs() {
  return {{"PerfLevel", std::string("Low")},
          {"MinDPI", 0},
          {"MedDPI", 0},
          {"MaxDPI", 0},
          {"MinDPIFactor", 0},
          {"MedDPIFactor", 0},
          {"MaxDPIFactor", 0},
          {"DPIStep", 0},
          {"ScreenMinHeight", 0},
          {"ScreenMaxHeight", 0},
          {"GoodFPSScale", 0},
          {"PoorFPSScale", 0},
          {"TierChangeLen", 3},
          {"MaxStepUps", 0},
          {"MaxStepDowns", 0},
          {"RTEnabled", false},
          {"RTScaleOverride", 0},
          {"RTMinHeight", 0},
          {"RTMaxHeight", 0},
          {"LowResImpactText", false},
          {"ReducedAudio", true},
          {"ShadowsAllowed", false},
          {"HasNotch", false},
          {"AllowStep", true}};
}

// None of these names occurs in classificationOutputs: AllowShadows here and ShadowsAllowed there
// are different keys, so the two sets cannot be exchanged.
rules::Values tierOutputs() {
  return {{"RackFPS", 60},      {"FactoryFPS", 60},      {"RTScale", 1},   {"DPIAdjust", 0}, {"PFXEmissionScale", 1},
          {"PFXCountScale", 1}, {"AllowShadows", false}, {"ShadowRes", 1}, {"DPL", 0}};
}

bool validatePerfTierRules(std::string_view description, const base::OptText& value, const rules::Values& inputs,
                           const rules::Values& outputs) {
  const auto config = rules::JsonReader::TryParseRulesConfigFromJsonString(description, value);
  // A null config must end the check first, because ValidateRules is given the dereferenced
  // config.
  if (!config || rules::RulesProcessor::ValidateRules(*config, inputs, outputs)) return true;
  ContextLog::Error("DeviceClassificationRules VALIDATION FAILED");
  return false;
}

}  // namespace

bool IsCommaSeparatedIntegerList(std::string_view text) {
  if (text.empty()) return true;
  for (const std::string& piece : base::split(text, ",")) {
    int32_t number = 0;
    // One bad piece refuses the whole list: "1,2,x" fails at x, and "3000000000" fails because it
    // exceeds 2147483647.
    if (base::parse(piece, number) != base::Parse::Ok) return false;
  }
  return true;
}

// Only the first function declares a parameter. The others never call Takes, so arguments passed
// to them are neither checked nor used.
void OverrideValidationExpressionFunctionRegistry::ProtoExpressionInit(FunctionTable& table) {
  table
      .RegisterFunction("validateStringLength",
                        validation([](const base::OptText& value, std::span<Variant> arguments) {
                          // Reading arguments[0] relies on TakesInt below, which makes
                          // CheckArguments demand exactly one argument. The length counts UTF-16
                          // units, so an emoji outside the basic plane counts as 2. A missing
                          // value has length 0, and a negative length matches nothing because the
                          // cast makes it huge.
                          return base::utf16Length(value.value_or("")) == static_cast<size_t>(arguments[0].LongValue);
                        }))
      .ReturnsBool()
      .TakesInt("length");
  table
      .RegisterFunction("validateUnixTimestamp", validation([](const base::OptText& value, auto) {
                          int64_t seconds = 0;
                          // A missing value fails here, whereas the list check below accepts it as
                          // an empty list.
                          if (value && base::parse(*value, seconds) == base::Parse::Ok) return true;
                          ContextLog::Error("timestamp: " + value.value_or("") + " cannot be parsed to long");
                          return false;
                        }))
      .ReturnsBool();
  table
      .RegisterFunction("validateCommaSeparatedIntegerList", validation([](const base::OptText& value, auto) {
                          if (IsCommaSeparatedIntegerList(value.value_or(""))) return true;
                          // The value cannot be null here, since null has already passed as an
                          // empty list.
                          ContextLog::Error("validateCommaSeparatedIntegerList: invalid list=" + *value);
                          return false;
                        }))
      .ReturnsBool();
  table
      .RegisterFunction("validatePerfTierClassificationRules", validation([](const base::OptText& value, auto) {
                          return validatePerfTierRules("ClassificationRules", value, classificationInputs(),
                                                       classificationOutputs());
                        }))
      .ReturnsBool();
  table
      .RegisterFunction("validatePerfTierOverrideRules", validation([](const base::OptText& value, auto) {
                          return validatePerfTierRules("TierOverrideRules", value, tierInputs(), tierOutputs());
                        }))
      .ReturnsBool();
}

}  // namespace game
