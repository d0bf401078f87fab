// The colours in which the city shows a building.
#pragma once

#include <string>

#include "game/data/records/tile_coordinates.h"

namespace game {

class BuildModeModel;
class BoardTiles;
class IProtoDatabase;

// The palette's id; for a building that was never painted, that of its model. Empty if no palette matches.
std::string ShownPaletteId(const IProtoDatabase& db, const BoardTiles& board, const BuildModeModel& plan,
                           TileCoordinates tile);

}  // namespace game
