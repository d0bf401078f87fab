#include "game/shell/statistics.h"

#include "engine/device/facts.h"
#include "sdk/core/device_info.h"

namespace game {

base::Event<const CountStat&>& CountTracked() {
  static base::Event<const CountStat&> event;
  return event;
}

void TrackCount(const CountStat& stat) { CountTracked().raise(stat); }

void TrackPerformance(std::string kingdom, std::string phylum, int32_t value, base::OptText milestone) {
  TrackCount({"performance", std::move(kingdom), std::move(phylum), sdk::DeviceInfo::DeviceModel(),
              sdk::DeviceInfo::OperatingSystem(), engine::deviceFacts().appVersion, std::move(milestone), value});
}

}  // namespace game
