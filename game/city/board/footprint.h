// The ground that a building covers: a rectangle that begins at the tile with the lowest x and y. A quarter turn swaps
// its sides.
//
//   const Footprint ground(building, tile.Rotation);
//   for (int32_t i = 0; i < ground.size(); ++i) plan(origin + ground.OffsetAt(i), ground.PartAt(i));
#pragma once

#include "game/city/board/tile_getter.h"
#include "game/data/records/building.h"
#include "game/data/records/tile_coordinates.h"
#include "game/data/save/tile_data.h"

namespace game {

struct Footprint {
  int32_t x = 1, z = 1;  // tiles along each side

  constexpr Footprint() = default;
  Footprint(const ProtoBuilding& building, int32_t rotation) {
    const ProtoBuildingConstruction& construction = building.ConstructionData;
    const bool isTurned = rotation % 2 != 0;
    x = std::max(isTurned ? construction.X : construction.Z, 1);
    z = std::max(isTurned ? construction.Z : construction.X, 1);
  }

  // Tiles are numbered row by row, along x.
  constexpr int32_t size() const { return x * z; }
  constexpr TileCoordinates OffsetAt(int32_t i) const { return {i % x, i / x}; }
  constexpr TileReference PartAt(int32_t i) const { return static_cast<TileReference>((i % x > 0) | (i >= x) << 1); }

  // Relative to the first tile, in tiles.
  constexpr float CentreX() const { return static_cast<float>(x) * 0.5f; }
  constexpr float CentreZ() const { return static_cast<float>(z) * 0.5f; }

  friend constexpr bool operator==(const Footprint&, const Footprint&) = default;
};

// The first tile of the building that covers this one; for a broken building, the last part found. `partAt` returns the
// data of a single tile.
template <class PartAt>
TileCoordinates FindOrigin(TileCoordinates tile, const PartAt& partAt) {
  constexpr int32_t kMaxParts = 256;  // more than any building has
  for (int32_t steps = 0; steps < kMaxParts; ++steps) {
    const TilePtr part = partAt(tile);
    if (!part || part->Offset == TileReference::O) break;
    tile = TowardsOrigin(tile, part->Offset);
  }
  return tile;
}

}  // namespace game
