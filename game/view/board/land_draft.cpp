#include "game/view/board/land_draft.h"

#include "engine/draw/models_below.h"
#include "engine/scene/world.h"
#include "game/city/land/land_subdivision_system.h"

namespace game {

using engine::SceneObject;

// The sketched streets follow a grid that covers the whole valley, and the village's first streets are part of it.
constexpr int32_t kBlockWidth = 7, kBlockDepth = 5;  // tiles from street to street
constexpr TileCoordinates kCrossroads(-1, 1);
constexpr int32_t kSideAlongX = 0, kSideAlongZ = 1;

// The side from which a street reaches this tile. Streets that end at the border continue in pencil for a few tiles, as
// do those of the grid.
static int32_t streetFrom(const CitySystems& systems, TileCoordinates tile) {
  constexpr int32_t kMaxStreetTiles = 5;
  const auto isRoad = [&](TileCoordinates other) {
    const TilePtr saved = systems.GameboardModel->Get(other);
    return saved && saved->ZoneType(systems.Session.ProtoDB) == ZoneType::ROAD;
  };
  for (size_t side = 0; side < TileCoordinates::CardinalNeighbors.size(); ++side) {
    const TileCoordinates step = TileCoordinates::CardinalNeighbors[side];
    TileCoordinates next = tile + step;
    for (int32_t distance = 1; distance < kMaxStreetTiles && !systems.LandSubdivisionSystem->IsUnlocked(next.index);
         ++distance)
      next = next + step;
    if (systems.LandSubdivisionSystem->IsUnlocked(next.index) && isRoad(next) && isRoad(next + step))
      return static_cast<int32_t>(side);
  }
  if ((tile.y - kCrossroads.y) % kBlockDepth == 0) return kSideAlongX;
  return (tile.x - kCrossroads.x) % kBlockWidth == 0 ? kSideAlongZ : -1;
}

LandDraft DraftLand(const CitySystems& systems, TileCoordinates tile) {
  constexpr int32_t kHouseDistanceTiles = 2;                              // from the border, at most
  constexpr int32_t kPlotsPerHouseBehind = 2, kPlotsPerHouseInFront = 7;  // of the city
  LandDraft draft{streetFrom(systems, tile), -1};
  if (draft.streetSide >= 0 || systems.LandSubdivisionSystem->IsActiveSign(tile.index)) return draft;
  bool isNear = false;
  int32_t ahead = 0;  // above 0, the city is behind this tile in the initial view, and must stay visible
  for (int32_t x = -kHouseDistanceTiles; x <= kHouseDistanceTiles; ++x) {
    for (int32_t y = -kHouseDistanceTiles; y <= kHouseDistanceTiles; ++y) {
      const TileCoordinates neighbour = tile + TileCoordinates(x, y);
      if (!systems.GameboardModel->Get(neighbour) || !systems.LandSubdivisionSystem->IsUnlocked(neighbour.index))
        continue;
      isNear = true;
      ahead += x + y;
    }
  }
  if (!isNear ||
      systems.GameboardModel->GetRNG(tile.index).Next(ahead > 0 ? kPlotsPerHouseInFront : kPlotsPerHouseBehind) != 0)
    return draft;
  for (size_t side = 0; side < TileCoordinates::CardinalNeighbors.size(); ++side) {
    const TileCoordinates neighbour = tile + TileCoordinates::CardinalNeighbors[side];
    if (!systems.LandSubdivisionSystem->IsUnlocked(neighbour.index) && streetFrom(systems, neighbour) >= 0)
      draft.houseSide = static_cast<int32_t>(side);
  }
  return draft;
}

void DrawDraft(SceneObject& land, const LandDraft& draft, GameboardRandom random, const BoardLook& look) {
  if (draft.streetSide >= 0 && look.DraftRoad) {
    SceneObject& street = engine::copy(*look.DraftRoad, &land, engine::Attach::Fresh);
    street.transform().setLocalEuler({0, draft.streetSide % 2 ? 90.0f : 0.0f, 0});
  }
  if (draft.houseSide < 0 || look.DraftHouses.empty()) return;
  const auto kind = static_cast<size_t>(random.Next(static_cast<int32_t>(look.DraftHouses.size())));
  const BuildingVariation found = BuildingAsset::GetBuildingAsset(look.DraftHouses[kind]).Find(random);
  if (!found.Prefab) return;
  SceneObject& house = engine::copy(*found.Prefab, &land, engine::Attach::Fresh);
  house.transform().setLocalEuler({0, YawOf(draft.houseSide), 0});
  setValue(house, "_Bare", 1.0f);
}

}  // namespace game
