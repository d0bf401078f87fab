// What the player may build, and where it fits.
#include <cmath>

#include "game/city/board/footprint.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/board/open_area.h"
#include "game/data/records/building.h"
#include "game/data/records/currencies.h"

namespace game {

bool GameboardModel::AreComplaintsEnabled() const {
  return session_.LocalBlob.Flags.Items().valueOr("complaints", 0) > 0;
}

// A currency that is not found counts as collected automatically.
bool GameboardModel::IsAutoCollectEnabled(std::string_view currencyId) const {
  const Currency* currency = FindCurrency(currencyId);
  return !currency || valueWithBuffs(currency->autoCollectBuff) > 0;
}

int32_t GameboardModel::GetZoneLimit(ZoneType type) const {
  if (type == ZoneType::ROAD) return -1;
  const int32_t base = valueWithBuffs(BuffType::ZONE_CAP, type);
  const int64_t caps = session_.LocalBlob.Flags.Items().valueOr("MaxCaps", 0);
  // Without caps the limit is the buffed value alone. With a value of 10 and 2 caps it is 3 * 10 =
  // 30. The product is formed in 64 bits and cut to 999 before it is narrowed.
  return caps < 1 ? base : static_cast<int32_t>(std::min<int64_t>(999, (caps + 1) * std::max<int64_t>(caps, base)));
}

void GameboardModel::TriggerOutings() {
  // Loops over a copy, so that a listener may change `outingSources` while the cars are sent.
  for (const int32_t tile : TileSet(outingSources)) OutingWanted.raise(TileCoordinates(tile));
}

void GameboardModel::TryTriggerOuting(TileCoordinates tile) {
  const TilePtr currentTile = Get(tile);
  const int32_t away = ActiveCars ? ActiveCars(tile.index) : 0;
  // Sends a car only while fewer are on the road than the building owns. If nobody supplies
  // `ActiveCars`, none count as away.
  if (currentTile && away < ProtoBuilding::Find(protoDB_, currentTile->Id.value_or("")).NumCars)
    OutingWanted.raise(tile);
}

std::optional<TileCoordinates> GameboardModel::TryFindBuilding(std::string_view id) const {
  if (!city_) return std::nullopt;
  for (const auto& [index, tile] : city_->TileDict) {
    if (tile->Id == id) return GetOriginTile(TileCoordinates(index));
  }
  return std::nullopt;
}

std::optional<TileCoordinates> GameboardModel::TryFindBuildingByZoneType(int32_t zoneBits) const {
  if (!city_) return std::nullopt;
  for (const auto& [index, tile] : city_->TileDict) {
    // `zoneBits` has one bit for each zone type, at the position of its enum value: 6 (binary 110)
    // accepts the types 1 and 2. Empty plots are passed over.
    if (!tile->IsEmptyPlot() && ((1 << static_cast<int32_t>(tile->ZoneType(protoDB_))) & zoneBits) != 0)
      return GetOriginTile(TileCoordinates(index));
  }
  return std::nullopt;
}

// Searches outwards from the focus: roads are sorted by distance, and the first free area that
// starts beside one of them wins. So the building always touches a road, and null means that no
// road has room.
std::optional<TileCoordinates> GameboardModel::FindOpenPlacementForBuilding(const ProtoBuilding& building, float focusX,
                                                                            float focusY) const {
  const TileCoordinates focus(static_cast<int32_t>(focusX), static_cast<int32_t>(focusY));
  const auto distance = [&](int32_t tile) {
    const TileCoordinates away = TileCoordinates(tile) - focus;
    // The squared distance sorts in the same order as the real one, without a root.
    return away.x * away.x + away.y * away.y;
  };
  std::vector<int32_t> nearest;
  for (const int32_t road : roads) nearest.push_back(road);
  std::ranges::stable_sort(nearest, {}, distance);
  const Footprint ground(building, 0);
  for (const int32_t road : nearest) {
    for (const TileCoordinates& step : TileCoordinates::CardinalNeighbors) {
      // The neighbour is the corner of the area, and the step from the road to it tells which way
      // the area may extend.
      const auto found = openArea(TileCoordinates(road) + step, step, ground.x, ground.z);
      if (found) return found;
    }
  }
  return std::nullopt;
}

// Always returns some place, even one where the building does not fit. If no area is open it takes
// the nearest unlocked empty tile, then the nearest unlocked city tile that is no road, and at
// last the focus itself.
TileCoordinates GameboardModel::PlaceToOffer(const ProtoBuilding& building, float focusX, float focusY) const {
  if (const auto open = FindOpenPlacementForBuilding(building, focusX, focusY)) return *open;
  const TileCoordinates focus(static_cast<int32_t>(std::floor(focusX)), static_cast<int32_t>(std::floor(focusY)));
  std::optional<std::pair<int32_t, TileCoordinates>> nearest;
  const auto consider = [&](int32_t tile) {
    const TileCoordinates away = TileCoordinates(tile) - focus;
    const int32_t distance = away.x * away.x + away.y * away.y;
    // Strictly less, so the first of several equally near tiles is kept.
    if ((!nearest || distance < nearest->first) && (!IsUnlocked || IsUnlocked(tile)))
      nearest.emplace(distance, TileCoordinates(tile));
  };
  for (const int32_t tile : empty) consider(tile);
  if (!nearest && city_) {
    for (const auto& [tile, data] : city_->TileDict)
      if (!IsRoad(tile)) consider(tile);
  }
  return nearest ? nearest->second : focus;
}

std::optional<TileCoordinates> GameboardModel::openArea(TileCoordinates corner, TileCoordinates fromRoad, int32_t sizeX,
                                                        int32_t sizeY) const {
  const auto isOpen = [this](TileCoordinates tile) {
    // Without an `IsUnlocked` function, being empty is enough.
    return empty.contains(tile.index) && (!IsUnlocked || IsUnlocked(tile.index));
  };
  return FindOpenArea(isOpen, corner, fromRoad, sizeX, sizeY);
}

std::optional<TileCoordinates> FindOpenArea(const std::function<bool(TileCoordinates)>& isOpen, TileCoordinates corner,
                                            TileCoordinates fromRoad, int32_t sizeX, int32_t sizeY) {
  // Each direction includes the corner itself, so a closed corner rules out all four.
  if (!isOpen(corner)) return std::nullopt;
  static constexpr TileCoordinates directions[] = {{1, 1}, {1, -1}, {-1, 1}, {-1, -1}};
  for (const TileCoordinates& direction : directions) {
    // A step of (1, 0) from the road drops both directions with x = -1, but keeps both for y, as a
    // product of 0 is not negative.
    if (fromRoad.x * direction.x < 0 || fromRoad.y * direction.y < 0) continue;
    bool fits = true;
    for (int32_t x = 0; fits && x < sizeX; ++x) {
      for (int32_t y = 0; fits && y < sizeY; ++y)
        fits = isOpen(corner + TileCoordinates(x * direction.x, y * direction.y));
    }
    // The scan may have run towards lower coordinates, while callers get the lowest tile. From
    // corner (10, 4) in direction (-1, 1), a 3 by 2 area covers x 8 to 10 and gives (8, 4).
    if (fits)
      return TileCoordinates(direction.x < 0 ? corner.x - sizeX + 1 : corner.x,
                             direction.y < 0 ? corner.y - sizeY + 1 : corner.y);
  }
  return std::nullopt;
}

void GameboardModel::ConstrainTapCoord(float& x, float& z) const {
  const auto within = [](float value, int32_t from, int32_t to) {
    // Allows half a tile beyond the outermost coordinates: with a range of 0 to 9, a tap at 12
    // becomes 9.5 and one at -3 becomes -0.5.
    return std::clamp(value, static_cast<float>(from) - 0.5f, static_cast<float>(to) + 0.5f);
  };
  x = within(x, CityDimensions.MinX, CityDimensions.MaxX);
  z = within(z, CityDimensions.MinZ, CityDimensions.MaxZ);
}

}  // namespace game
