// Which buildings have the road or neighbour that they need, and which roads lead to the town.
#pragma once

#include "game/city/board/board_tiles.h"
#include "game/city/board/footprint.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/zones.h"

namespace game {

bool HasRequiredNeighbour(const ITileGetter& tiles, const IProtoDatabase& db, TileCoordinates tile, AdjacencyRule rule);

// The roads from which cars and people can turn in to a building on this ground, also those that only touch a corner.
std::vector<TileCoordinates> RoadsBeside(const BoardTiles& board, TileCoordinates tile, const Footprint& ground);

// A road and all roads that can be reached from it.
TileSet FindConnectedRoads(const ITileGetter& tiles, const IProtoDatabase& db, TileCoordinates road);
// Whether these streets include a third of the roads on the board: a building may have cut the town in two.
bool LeadToTown(const BoardTiles& board, const TileSet& streets);

}  // namespace game
