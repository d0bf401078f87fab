// Profiles of devices that need settings of their own.
#pragma once

#include <string>

#include "game/data/records/proto_data.h"

namespace game {

// Rises from DPL_Lowest at 0 to DPL_High at 4, so a greater number means a faster device.
enum class ProtoDevicePerformanceLevel : int32_t { DPL_Lowest, DPL_Low, DPL_LowMediumHybrid, DPL_Medium, DPL_High };
// Runs the other way from the performance levels: QUALITY_HIGH is 0 and QUALITY_LOW is 1, so a
// greater number means lower quality.
enum class ProtoQualityLevel : int32_t { QUALITY_HIGH, QUALITY_LOW };

struct ProtoDevicePerformance : ProtoData {
  std::string model;  // text searched for in the device name
  // A profile that leaves this out counts as the lowest level, not as unknown.
  ProtoDevicePerformanceLevel devicePerformanceLevel = ProtoDevicePerformanceLevel::DPL_Lowest;
  // The default of 0 is also what a profile without this setting holds.
  int32_t resolutionScaleOverride = 0;  // percent
  int32_t qualitySettingOverride = 0;
  bool renderToTexture = false;
  int32_t DPICap = 0;
  bool lockDPL = false;
  bool useLowResImpactText = false;
  bool useReducedAudio = false;
  bool forceNoShadow = false;
  bool hasNotch = false;
  ProtoQualityLevel qualityLevel = ProtoQualityLevel::QUALITY_HIGH;  // absent means QUALITY_HIGH
};

}  // namespace game

CITY_FIELDS_DERIVED(ProtoDevicePerformance, ProtoData, 462);

template <>
struct base::Names<game::ProtoDevicePerformanceLevel> {
  using enum game::ProtoDevicePerformanceLevel;
  // The names carry the DPL_ prefix, so text content has to include it.
  static constexpr EnumName list[] = {{"DPL_Lowest", DPL_Lowest},
                                      {"DPL_Low", DPL_Low},
                                      {"DPL_LowMediumHybrid", DPL_LowMediumHybrid},
                                      {"DPL_Medium", DPL_Medium},
                                      {"DPL_High", DPL_High}};
};
template <>
struct base::Names<game::ProtoQualityLevel> {
  using enum game::ProtoQualityLevel;
  // Pairs each name with its value, so the order here does not matter.
  static constexpr EnumName list[] = {{"QUALITY_HIGH", QUALITY_HIGH}, {"QUALITY_LOW", QUALITY_LOW}};
};
