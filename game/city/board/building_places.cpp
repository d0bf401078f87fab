#include "game/city/board/building_places.h"
#include "game/data/save/player_blob.h"

#include <cmath>

#include "game/city/board/footprint.h"
#include "game/city/board/open_area.h"

namespace game {

static int32_t squaredDistance(int32_t tileIndex, TileCoordinates focus) {
  const TileCoordinates away = TileCoordinates(tileIndex) - focus;
  return away.x * away.x + away.y * away.y;
}

std::optional<TileCoordinates> BuildingPlaces::FindOpenPlacementForBuilding(const ProtoBuilding& building, float focusX,
                                                                            float focusY) const {
  const TileCoordinates focus(static_cast<int32_t>(focusX), static_cast<int32_t>(focusY));
  std::vector<int32_t> nearest = tiles_.roads.items();
  std::ranges::stable_sort(nearest, {}, [&](int32_t road) { return squaredDistance(road, focus); });
  const auto isOpen = [this](TileCoordinates tile) { return tiles_.empty.contains(tile.index) && isOwn(tile.index); };
  const Footprint ground(building, 0);
  for (const int32_t road : nearest) {
    for (const TileCoordinates& step : TileCoordinates::CardinalNeighbors) {
      const auto found = FindOpenArea(isOpen, TileCoordinates(road) + step, step, ground.x, ground.z);
      if (found) return found;
    }
  }
  return std::nullopt;
}

TileCoordinates BuildingPlaces::PlaceToOffer(const ProtoBuilding& building, float focusX, float focusY) const {
  if (const auto open = FindOpenPlacementForBuilding(building, focusX, focusY)) return *open;
  const TileCoordinates focus = TileCoordinates::At(focusX, focusY);
  std::optional<std::pair<int32_t, TileCoordinates>> nearest;
  const auto consider = [&](int32_t tileIndex) {
    const int32_t distance = squaredDistance(tileIndex, focus);
    if ((!nearest || distance < nearest->first) && isOwn(tileIndex))
      nearest.emplace(distance, TileCoordinates(tileIndex));
  };
  for (const int32_t tileIndex : tiles_.empty) consider(tileIndex);
  if (!nearest && tiles_.AllTiles()) {
    for (const auto& [tileIndex, data] : *tiles_.AllTiles())
      if (!tiles_.IsRoad(tileIndex)) consider(tileIndex);
  }
  return nearest ? nearest->second : focus;
}

}  // namespace game
