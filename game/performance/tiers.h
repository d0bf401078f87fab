// What a device is fit for. Rules of the definitions sort it into a class, and may change each of the seven tiers
// between which the game moves while it runs; the first is the finest.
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

// When frames come late, game time catches up in large steps, falls behind (bogs), or both.
enum class eFrameSkippingMode : int32_t { NA, FrameSkippingOnly, FrameSkippingAndBog, BogOnly };

// The names are those that rules set.
struct DeviceClass {
  PerfLevelEnum PerfLevel = PerfLevelEnum::Medium;
  float MinDPI = 120, MedDPI = 220, MaxDPI = 320, DPIStep = 20;
  float MinDPIFactor = 0.75f, MedDPIFactor = 0.875f, MaxDPIFactor = 1;  // of the class; 0: its own density counts
  int32_t ScreenMinHeight = 720, ScreenMaxHeight = 1280;                // pixels of the short side
  float GoodFPSScale = 0.94f, PoorFPSScale = 0.88f;                     // of the wanted frame rate
  int32_t TierChangeLen = 3, MaxStepUps = 1, MaxStepDowns = 2;
  bool AllowStep = true;
  bool RTEnabled = false;
  float RTScaleOverride = 0;
  int32_t RTMinHeight = 600, RTMaxHeight = 1280;
  bool LowResImpactText = false, ReducedAudio = false, ShadowsAllowed = true, HasNotch = false;

  void Forget();  // what a new look at the device decides anew
};

struct Tier {
  int32_t tierIndex = 0;
  int32_t RackFPS = 60, FactoryFPS = 60;
  float RTScale = 1;      // of the world's picture
  int32_t DPIAdjust = 0;  // its sign: the next visit may be finer, or must be coarser
  float PFXEmissionScale = 1, PFXCountScale = 1;
  bool AllowShadows = true;
  ShadowResolution ShadowRes = ShadowResolution::High;
  DevicePerformanceLevel DPL = DevicePerformanceLevel::DPL_High;
  eFrameSkippingMode frameSkipMode = eFrameSkippingMode::FrameSkippingOnly;

  std::string ToString() const;
};

rules::Values DeviceInputs();  // what rules may ask
// Both take the text of a setting; without one that can be read they keep what they have by themselves.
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
