/*
 * Decides whether a tile's neighbours allow building there: `FREE` needs none, `ROAD` needs a
 * road, and any other rule needs a neighbour that is not empty, where a missing tile counts as
 * empty.
 */
#include "game/city/board/admission.h"

#include <algorithm>

namespace game {

bool IsAdmitted(const ITileGetter& tiles, const IProtoDatabase& db, TileCoordinates tile, AdjacencyRule rule) {
  return rule == AdjacencyRule::FREE || std::ranges::any_of(TileCoordinates::AllNeighbors, [&](TileCoordinates step) {
           const TilePtr other = tiles.Get(tile + step);
           const ZoneType zone = other ? other->ZoneType(db) : ZoneType::EMPTY;
           return rule == AdjacencyRule::ROAD ? zone == ZoneType::ROAD : zone != ZoneType::EMPTY;
         });
}

}  // namespace game
