// Finds places for new buildings on the player's own land.
#pragma once

#include <functional>
#include <optional>

#include "game/city/board/board_tiles.h"

namespace game {

class BuildingPlaces {
 public:
  explicit BuildingPlaces(const BoardTiles& tiles) : tiles_(tiles) {}

  std::function<bool(int32_t tileIndex)> IsUnlocked;  // whether land may be built on; empty: all of it
  // The place beside a road that is nearest to the focus.
  std::optional<TileCoordinates> FindOpenPlacementForBuilding(const ProtoBuilding& building, float focusX,
                                                              float focusY) const;
  // The same; if the city is full, the player's own land nearest to the focus.
  TileCoordinates PlaceToOffer(const ProtoBuilding& building, float focusX, float focusY) const;

 private:
  bool isOwn(int32_t tileIndex) const { return !IsUnlocked || IsUnlocked(tileIndex); }

  const BoardTiles& tiles_;
};

}  // namespace game
