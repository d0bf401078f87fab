// Coins and points that wait on a roof: a tap lets them fly to their counters, and the save has them.
#pragma once

#include <memory>

#include "game/view/markers/building_markers.h"

namespace game {

std::unique_ptr<IBuildingPickType> makeCollectMarkers(GameboardModel& board);
std::unique_ptr<IBuildingPickType> makeLevelUpMarkers(const BoardModels& models);
void registerCollectMarker();

}  // namespace game
