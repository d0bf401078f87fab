// Rotates a building in place: by 90° if the ground beside it is free, otherwise by 180°.
#pragma once

#include "game/city/board/gameboard_model.h"
#include "game/transactions/actions/modify_city.h"

namespace game {

class CitySystems;

void RotateBuilding(const CitySystems& systems, TileCoordinates tile);  // the building's first tile
std::vector<ModifyCityAction> PlanRotation(const IProtoDatabase& db, const GameboardModel& board, TileCoordinates tile);

}  // namespace game
