// What a merge will add to the city's earnings, before the player pays for it.
#pragma once

#include "game/city/board/gameboard_model.h"

namespace game {

struct ProtoBuilding;

// Coins an hour from merging `count` of these buildings into `results` of the next level. An estimate from what
// the whole city earns, as the routes of future visitors are unknown. 0 if the city has no rates yet, or if the
// buildings earn nothing.
int32_t MergeGain(const IProtoDatabase& db, const GameboardModel& board, const ProtoBuilding& kind, int32_t count = 2,
                  int32_t results = 1);

}  // namespace game
