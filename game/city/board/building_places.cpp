/*
 * Searches the current tiles for a spot where a building can stand. The first choice is open land
 * beside a road, tried from the road nearest to the focus outwards. If neither rotation finds any,
 * PlaceToOffer tests each tile of the city as the building's first tile and ranks the candidates
 * by what would be lost there.
 */
#include "game/city/board/building_places.h"

#include <tuple>

#include "game/city/board/open_area.h"
#include "game/city/board/road_access.h"

namespace game {

static int32_t squaredDistance(int32_t tileIndex, TileCoordinates focus) {
  const TileCoordinates away = TileCoordinates(tileIndex) - focus;
  return away.x * away.x + away.y * away.y;
}

std::optional<TileCoordinates> BuildingPlaces::FindOpenPlacementForBuilding(const ProtoBuilding& building, float focusX,
                                                                            float focusY, int32_t rotation) const {
  const TileCoordinates focus(static_cast<int32_t>(focusX), static_cast<int32_t>(focusY));
  std::vector<int32_t> nearest = tiles_.roads.items();
  // Distance is measured to the road, not to the area found beside it. The first road with enough
  // open land wins, and roads at equal distance keep their order.
  std::ranges::stable_sort(nearest, {}, [&](int32_t road) { return squaredDistance(road, focus); });
  const auto isOpen = [this](TileCoordinates tile) { return tiles_.empty.contains(tile.index) && isOwn(tile.index); };
  const Footprint ground(building, rotation);
  for (const int32_t road : nearest) {
    for (const TileCoordinates& step : TileCoordinates::CardinalNeighbors) {
      const auto found = FindOpenArea(isOpen, TileCoordinates(road) + step, step, ground.x, ground.z);
      if (found) return found;
    }
  }
  return std::nullopt;
}

// How many tiles of houses and roads a building of this size would replace there; those of roads count twice. Null if
// it may not stand there.
std::optional<int32_t> BuildingPlaces::lossAt(TileCoordinates tile, const Footprint& ground) const {
  // On a 2x2 ground with one road, one house and two open tiles, the loss is 2 + 1 = 3.
  constexpr int32_t kHouse = 1, kRoad = 2;
  int32_t loss = 0;
  for (int32_t i = 0; i < ground.size(); ++i) {
    const int32_t part = (tile + ground.OffsetAt(i)).index;
    if (!tiles_.Has(part) || !isOwn(part) || tiles_.ZoneAt(part) == ZoneType::FROSTING) return std::nullopt;
    if (!tiles_.empty.contains(part)) loss += tiles_.IsRoad(part) ? kRoad : kHouse;
  }
  return loss;
}

bool BuildingPlaces::isCutOff(TileCoordinates tile, const Footprint& ground) const {
  return RoadsBeside(tiles_, tile, ground).empty();
}

BuildingPlaces::Place BuildingPlaces::PlaceToOffer(const ProtoBuilding& building, float focusX, float focusY,
                                                   int32_t rotation) const {
  const TileCoordinates focus = TileCoordinates::At(focusX, focusY);
  Place best{focus, rotation};
  // Compared from left to right, smaller first, and false sorts before true. So (0, true, 9) beats
  // (1, false, 0), while at equal loss a place with a road beside it beats a nearer one without.
  // On a tie the earlier candidate stays, which favours the requested rotation.
  std::optional<std::tuple<int32_t, bool, int32_t>> least;  // loss, whether it is cut off, distance
  const auto consider = [&](TileCoordinates tile, int32_t turned, int32_t loss) {
    const std::tuple now(loss, isCutOff(tile, {building, turned}), squaredDistance(tile.index, focus));
    if (least && *least <= now) return;
    least = now;
    best = {tile, turned};
  };
  const int32_t rotations[] = {rotation, rotation + 1};
  for (const int32_t turned : rotations) {
    if (const auto open = FindOpenPlacementForBuilding(building, focusX, focusY, turned)) consider(*open, turned, 0);
  }
  // Without a city, or if no tile qualifies below, the result is the focus itself with the
  // requested rotation.
  if (least || !tiles_.AllTiles()) return best;
  for (const int32_t turned : rotations) {
    const Footprint ground(building, turned);
    for (const int32_t tileIndex : tiles_.AllTiles()->Keys()) {
      const TileCoordinates tile(tileIndex);
      if (const auto loss = lossAt(tile, ground)) consider(tile, turned, *loss);
    }
  }
  return best;
}

}  // namespace game
