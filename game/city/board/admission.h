// Where buildings may be placed: some need a road next to them, some any neighbour.
#pragma once

#include "game/city/board/tile_getter.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/records/zones.h"

namespace game {

bool IsAdmitted(const ITileGetter& tiles, const IProtoDatabase& db, TileCoordinates tile, AdjacencyRule rule);

}  // namespace game
