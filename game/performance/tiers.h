// The device's class and tiers. Rules in the definitions assign the device to a class, and may change each of the seven
// tiers between which the game switches while it runs; the first is the finest.
#pragma once

#include "game/data/rules/rules_processor.h"
#include "game/shell/bindable.h"

namespace game {

enum class DevicePerformanceLevel : int32_t {
  DPL_Lowest,
  DPL_Low,
  DPL_LowMediumHybrid,
  DPL_Medium,
  DPL_High,
  DPL_UnAssigned
};
enum class PerfLevelEnum : int32_t { Low, Medium, High };
enum class ShadowResolution : int32_t { Low, Medium, High, VeryHigh };

// When frames are late, game time either catches up in large steps or falls behind ("bogs"); one mode allows both.
enum class eFrameSkippingMode : int32_t { NA, FrameSkippingOnly, FrameSkippingAndBog, BogOnly };

// The rules set these fields by name.
struct DeviceClass {
  PerfLevelEnum PerfLevel = PerfLevelEnum::Medium;
  float MinDPI = 120, MedDPI = 220, MaxDPI = 320, DPIStep = 20;
  float MinDPIFactor = 0.75f, MedDPIFactor = 0.875f, MaxDPIFactor = 1;  // resolution factor by class; 0: use the
                                                                        // device's own density
  int32_t ScreenMinHeight = 720, ScreenMaxHeight = 1280;                // pixels of the short side
  float GoodFPSScale = 0.94f, PoorFPSScale = 0.88f;                     // fractions of the target frame rate
  int32_t TierChangeLen = 3, MaxStepUps = 1, MaxStepDowns = 2;
  bool AllowStep = true;
  bool RTEnabled = false;
  float RTScaleOverride = 0;
  int32_t RTMinHeight = 600, RTMaxHeight = 1280;
  bool LowResImpactText = false, ReducedAudio = false, ShadowsAllowed = true, HasNotch = false;

  void Reset();  // resets what a new classification sets
};

struct Tier {
  int32_t tierIndex = 0;
  int32_t RackFPS = 60, FactoryFPS = 60;
  float RTScale = 1;      // resolution scale of the 3D scene
  int32_t DPIAdjust = 0;  // sign only: the next time may be finer (+), or must be coarser (-)
  float PFXEmissionScale = 1, PFXCountScale = 1;
  bool AllowShadows = true;
  ShadowResolution ShadowRes = ShadowResolution::High;
  DevicePerformanceLevel DPL = DevicePerformanceLevel::DPL_High;
  eFrameSkippingMode frameSkipMode = eFrameSkippingMode::FrameSkippingOnly;

  std::string ToString() const;
};

rules::Values DeviceInputs();  // values that rules can use
// Both take rules as text from a setting; if it is missing or unreadable, the defaults stay.
void Classify(DeviceClass& device, const rules::Values& inputs, const base::OptText& rules);
std::vector<Tier> MakeTiers(rules::Values inputs, const base::OptText& overrides);

}  // namespace game

template <>
struct base::Names<game::DevicePerformanceLevel> {
  using enum game::DevicePerformanceLevel;
  static constexpr EnumName list[] = {
      {"DPL_Lowest", DPL_Lowest}, {"DPL_Low", DPL_Low},   {"DPL_LowMediumHybrid", DPL_LowMediumHybrid},
      {"DPL_Medium", DPL_Medium}, {"DPL_High", DPL_High}, {"DPL_UnAssigned", DPL_UnAssigned}};
};
template <>
struct base::Names<game::PerfLevelEnum> {
  using enum game::PerfLevelEnum;
  static constexpr EnumName list[] = {{"Low", Low}, {"Medium", Medium}, {"High", High}};
};
template <>
struct base::Names<game::ShadowResolution> {
  using enum game::ShadowResolution;
  static constexpr EnumName list[] = {{"Low", Low}, {"Medium", Medium}, {"High", High}, {"VeryHigh", VeryHigh}};
};
template <>
struct base::Names<game::eFrameSkippingMode> {
  using enum game::eFrameSkippingMode;
  static constexpr EnumName list[] = {{"NA", NA},
                                      {"FrameSkippingOnly", FrameSkippingOnly},
                                      {"FrameSkippingAndBog", FrameSkippingAndBog},
                                      {"BogOnly", BogOnly}};
};
AUTHORED(DeviceClass, PerfLevel, MinDPI, MedDPI, MaxDPI, MinDPIFactor, MedDPIFactor, MaxDPIFactor, DPIStep,
         ScreenMinHeight, ScreenMaxHeight, GoodFPSScale, PoorFPSScale, TierChangeLen, MaxStepUps, MaxStepDowns,
         RTEnabled, RTScaleOverride, RTMinHeight, RTMaxHeight, LowResImpactText, ReducedAudio, ShadowsAllowed, HasNotch,
         AllowStep);
AUTHORED(Tier, RackFPS, FactoryFPS, RTScale, DPIAdjust, PFXEmissionScale, PFXCountScale, AllowShadows, ShadowRes, DPL);
