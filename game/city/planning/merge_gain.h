// What a merge will add to the city's earnings, before the player pays for it.
#pragma once

#include "game/city/board/gameboard_model.h"

namespace game {

struct ProtoBuilding;

// Coins an hour from merging `count` of these buildings into `results` of the next level. An estimate: it knows how
// much the whole city earns, but not who would drive where. 0 as long as the city has no rates, and for what earns
// nothing.
int32_t MergeGain(const IProtoDatabase& db, const GameboardModel& board, const ProtoBuilding& kind, int32_t count = 2,
                  int32_t results = 1);

}  // namespace game
