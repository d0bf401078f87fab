// Turns a building where it stands: by a quarter where the ground beside it is free, else by half.
#pragma once

#include "game/city/board/gameboard_model.h"
#include "game/transactions/actions/modify_city.h"

namespace game {

struct ModelRoot;

void TurnBuilding(const ModelRoot& root, TileCoordinates tile);  // where it begins
std::vector<ModifyCityAction> TurnedBuilding(const IProtoDatabase& db, const GameboardModel& board,
                                             TileCoordinates tile);

}  // namespace game
