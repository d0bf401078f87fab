// Finds places for new buildings on the player's own land.
#pragma once

#include <functional>
#include <optional>

#include "game/city/board/board_tiles.h"

namespace game {

struct Footprint;

class BuildingPlaces {
 public:
  explicit BuildingPlaces(const BoardTiles& tiles) : tiles_(tiles) {}

  std::function<bool(int32_t tileIndex)> IsUnlocked;  // whether land may be built on; empty: all of it
  // The place beside a road that is nearest to the focus.
  std::optional<TileCoordinates> FindOpenPlacementForBuilding(const ProtoBuilding& building, float focusX, float focusY,
                                                              int32_t rotation = 0) const;
  // The same with this rotation or the next one, whichever fits nearer. Without such a place, the player's own land
  // where the building replaces the least, if possible at the corner of a road.
  struct Place {
    TileCoordinates tile;
    int32_t rotation = 0;
  };
  Place PlaceToOffer(const ProtoBuilding& building, float focusX, float focusY, int32_t rotation) const;

 private:
  std::optional<int32_t> lossAt(TileCoordinates tile, const Footprint& ground) const;
  bool isCutOff(TileCoordinates tile, const Footprint& ground) const;
  bool isOwn(int32_t tileIndex) const { return !IsUnlocked || IsUnlocked(tileIndex); }

  const BoardTiles& tiles_;
};

}  // namespace game
