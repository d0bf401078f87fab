// Where buildings may be placed: some need a road next to them, some any neighbour. And whether a road leads to the
// town.
#pragma once

#include "game/city/board/board_tiles.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/zones.h"

namespace game {

bool IsAdmitted(const ITileGetter& tiles, const IProtoDatabase& db, TileCoordinates tile, AdjacencyRule rule);

// A road and all roads that can be reached from it.
TileSet StreetsFrom(const ITileGetter& tiles, const IProtoDatabase& db, TileCoordinates road);
// Whether these streets include a third of the roads on the board: a building may have cut the town in two.
bool ReachTown(const BoardTiles& board, const TileSet& streets);

}  // namespace game
