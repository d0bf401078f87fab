// Where a building stands in the picture.
#pragma once

#include "engine/ui/text/shape.h"
#include "game/data/records/tile_coordinates.h"

namespace game {

class GameboardModel;
class IProtoDatabase;

// In the world of the interface; only the core of its footprint counts, so that neighbours may touch.
engine::Box PictureOf(const IProtoDatabase& db, const GameboardModel& board, TileCoordinates tile, float roof);

}  // namespace game
