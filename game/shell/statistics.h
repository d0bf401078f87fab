// What happens in the game is counted here. The tracking service listens; without one nobody is told.
//
//   TrackCount({"dialog", "force_upgrade_dialog", "force_upgrade_view"});
#pragma once

#include "base/data/event.h"
#include "base/text/text.h"

namespace game {

struct CountStat {
  std::string counter;
  base::OptText kingdom = {}, phylum = {}, class_ = {}, family = {}, genus = {}, milestone = {};
  int64_t value = 1;
};

base::Event<const CountStat&>& CountTracked();
void TrackCount(const CountStat& stat);
// One of the counter "performance", with model, system and version of this device.
void TrackPerformance(std::string kingdom, std::string phylum, int32_t value, base::OptText milestone = {});

}  // namespace game
