/*
 * Turns facts about the device into its class and its list of tiers, starting from defaults in the
 * code that rules given as text can change. DeviceInputs collects the facts, which are then handed
 * to Classify and MakeTiers. Both parse their text with readRules and run it with apply, which
 * exchanges an object's fields with the rules by name. Rules that are missing or fail are no
 * obstacle: the object keeps the values it had before them.
 */
#include "game/performance/tiers.h"

#include "base/text/format.h"
#include "engine/device/facts.h"
#include "engine/device/platform.h"
#include "game/data/rules/rules_config.h"
#include "game/reports/debug_log.h"
#include "sdk/core/device_info.h"
#include "sdk/core/json.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using TierLog = sdk::Log<Tier>;

// Only these fields return to the defaults in the header. Others, such as MinDPI or TierChangeLen,
// keep what they hold.
void DeviceClass::Reset() {
  const DeviceClass defaults;
  PerfLevel = defaults.PerfLevel;
  HasNotch = defaults.HasNotch;
  RTEnabled = defaults.RTEnabled;
  ReducedAudio = defaults.ReducedAudio;
  ShadowsAllowed = defaults.ShadowsAllowed;
  RTMinHeight = defaults.RTMinHeight;
  RTMaxHeight = defaults.RTMaxHeight;
}

std::string Tier::ToString() const {
  return base::format(
      "Idx:{0}  RackFPS:{1}  FacFPS:{2}  RTScale:{3}  dpiAdj:{4}  PFXEmisScale:{5}  PFXCntScale:{6}  Shadows:{7}  "
      "ShadowRes:{8}  DPL:{9} FrameSkip:{10}",
      tierIndex, RackFPS, FactoryFPS, RTScale, DPIAdjust, PFXEmissionScale, PFXCountScale, AllowShadows,
      base::nameOf(ShadowRes), base::nameOf(DPL), base::nameOf(frameSkipMode));
}

rules::Values DeviceInputs() {
  const engine::DeviceFacts& device = engine::deviceFacts();
  return {{"DeviceModel", sdk::DeviceInfo::DeviceModel()}, {"IsEditor", false},
          {"Platform", engine::platform().name},           {"SysMemMB", int32_t{device.memoryMb}},
          {"GpuMemMB", int32_t{device.graphicsMemoryMb}},  {"GpuName", device.graphics},
          {"ShaderLevel", int32_t{device.shaderLevel}},    {"IosGen", int32_t{0}}};
}

// The rules come from a server. Report unreadable ones to its operators.
static std::optional<rules::RulesConfig> readRules(const char* description, const base::OptText& text) {
  auto config = rules::JsonReader::TryParseRulesConfigFromJsonString(description, text);
  // A missing text, an empty one and "{}" mean that there are no rules, which is not reported as
  // an error.
  if (!config && text && !text->empty() && *text != "{}") {
    std::string reason;
    // The first attempt gives no reason for its failure. Parsing again with the throwing functions
    // serves only to get the message; the result is dropped.
    try {
      (void)rules::JsonReader::ParseRulesAndOverridesArray(sdk::Json::Deserialize(*text)["config"]);
    } catch (const base::Error& error) {
      reason = error.message();
    }
    JXDebugLog::SplunkLog(base::format("Error parsing json='{0}'  exception='{1}'", *text, reason), "PerfTierJsonError",
                          "", JXDebugLog::LogLevel::DEBUG);
  }
  return config;
}

// Passes the object's fields to the rules by name, and writes them back with their types unchanged.
template <class T>
static bool apply(const rules::RulesConfig& config, const rules::Values& inputs, T& object) {
  // The record holds the fields listed with AUTHORED. For a Tier, these leave out tierIndex and
  // frameSkipMode, so rules cannot change them.
  const base::Record& record = *base::typeOf<T>().record();
  rules::Values values;
  for (const base::Record::Member& member : record.members)
    values.set(std::string(member.entry->name), member.get(&object));
  // Leaves before anything is written back, so failed rules cannot change half of the object.
  if (!rules::RulesProcessor::ProcessRules(config, inputs, values)) return false;
  for (const base::Record::Member& member : record.members) member.set(&object, values.at(member.entry->name));
  return true;
}

void Classify(DeviceClass& device, const rules::Values& inputs, const base::OptText& text) {
  // Used only in place of unreadable or missing rules, never in addition to others. A device that
  // it does not match stays at Medium, the default.
  static const rules::RulesConfig kDefaultRules{
      {{"High Perf Whitelist", {{"DeviceModel", "REGEX_MATCH", "(?i)ipad pro|MacBook"}}, {{"PerfLevel", "High"}}}}};
  // Must come before the rules, which start from the current fields; otherwise a High from an
  // earlier call could remain.
  device.Reset();
  const auto config = readRules("ClassificationRules", text);
  if (!apply(config ? *config : kDefaultRules, inputs, device))
    TierLog::Error("DeviceClassificationRules ProcessRules FAILED");
}

std::vector<Tier> MakeTiers(rules::Values inputs, const base::OptText& overrides) {
  using enum DevicePerformanceLevel;
  constexpr auto kHigh = ShadowResolution::High, kMedium = ShadowResolution::Medium;
  // The values follow the order of Tier's fields. The last field, frameSkipMode, is not given and
  // stays FrameSkippingOnly.
  std::vector<Tier> tiers{{0, 60, 60, 1.0f, 1, 1.0f, 1.0f, true, kHigh, DPL_High},
                          {1, 60, 60, 0.9f, 0, 0.9f, 1.0f, true, kHigh, DPL_High},
                          {2, 60, 30, 0.8f, 0, 0.8f, 0.8f, true, kMedium, DPL_Medium},
                          {3, 60, 30, 0.7f, 0, 0.7f, 0.7f, true, kMedium, DPL_Medium},
                          {4, 60, 30, 0.6f, 0, 0.6f, 0.6f, false, kMedium, DPL_LowMediumHybrid},
                          {5, 30, 30, 0.5f, -1, 0.5f, 0.5f, false, kMedium, DPL_Low},
                          {6, 30, 30, 0.5f, -1, 0.33f, 0.33f, false, kMedium, DPL_Lowest}};
  const auto config = readRules("TierOverrideRules", overrides);
  for (Tier& tier : tiers) {
    if (!config) break;
    // Set anew for each tier, so a rule can be limited to one by its index. It changes only this
    // function's own copy of the inputs.
    inputs.set("TierIndex", tier.tierIndex);
    // A failure costs only this tier its overrides; the loop goes on with the next.
    if (!apply(*config, inputs, tier)) TierLog::Error("TierOverrideRules ProcessRules FAILED");
  }
  return tiers;
}

}  // namespace game
