/*
 * Gives the fields of a device profile their names and wire numbers.
 */
#include "game/data/records/device.h"

// The wire numbers start at 2 and jump from 11 to 14, so they cannot be worked out from the order
// of the fields; take care to copy them exactly.
CITY_TABLE(ProtoDevicePerformance, field<&T::model>("model").wire(2),
           field<&T::devicePerformanceLevel>("devicePerformanceLevel").wire(3),
           field<&T::resolutionScaleOverride>("resolutionScaleOverride").wire(4),
           field<&T::qualitySettingOverride>("qualitySettingOverride").wire(5),
           field<&T::renderToTexture>("renderToTexture").wire(6), field<&T::DPICap>("DPICap").wire(7),
           field<&T::lockDPL>("lockDPL").wire(8), field<&T::useLowResImpactText>("useLowResImpactText").wire(9),
           field<&T::useReducedAudio>("useReducedAudio").wire(10), field<&T::forceNoShadow>("forceNoShadow").wire(11),
           field<&T::hasNotch>("hasNotch").wire(14), field<&T::qualityLevel>("qualityLevel").wire(15));
