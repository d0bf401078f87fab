#include "game/view/gameboard_view_empty.h"

#include "game/data/records/city.h"

namespace game {

void GameboardViewEmpty::onFollow() {
  land_.end();
  land_ += models().land.SubdivisionUnlock.on([this](const std::string& id) {
    const ProtoSubdivision* area = models().land.GetSubdivision(std::string_view(id));
    if (!area) return;
    for (const ProtoTileCoordinate& tile : area->Tiles) redraw(tile.ToTileCoordinates());
  });
  land_ += models().land.SubdivisionVisualRefresh.on([this](TileCoordinates tile) { redraw(tile); });
  land_ += models().plan.OnChanged.on([this](TileCoordinates tile, int32_t near) { onPlanned(tile, near); });
}

void GameboardViewEmpty::Set(TileCoordinates tile, const TilePtr& data, Data& shown, bool) {
  clear(shown);
  shown.data = data;
  if (data->ZoneType(models().db) != ZoneType::EMPTY) return;
  GameboardRandom random = models().board.GetRNG(data->Seed);
  shown.go = models().land.IsUnlocked(tile.index) ? spawnOpenLand(tile, random) : spawnLocked(tile, random);
}

// Land that is planned upon steps aside and comes back with the plan's end.
void GameboardViewEmpty::onPlanned(TileCoordinates tile, int32_t neighborhood) {
  if (neighborhood != 0) return;
  const Data* shown = find(tile);
  if (!shown || !shown->go) return;
  const TilePtr planned = models().plan.Get(tile);
  shown->go->setActive(!planned || planned->ZoneType(models().db) == ZoneType::EMPTY);
}

engine::SceneObject* GameboardViewEmpty::spawnLocked(TileCoordinates tile, GameboardRandom& random) {
  const ProtoSubdivision* area = models().land.GetSubdivision(tile.index);
  const std::string& own = area && !area->BuildingAssetPath.empty() ? area->BuildingAssetPath : look().EmptyLocked;
  const glm::vec3 middle(static_cast<float>(tile.x) + 0.5f, 0, static_cast<float>(tile.y) + 0.5f);
  engine::SceneObject* land = place(BuildingAsset::GetBuildingAsset(own).Find(random).Prefab, middle, 0);
  if (!land) return nullptr;
  if (!models().land.IsActiveSign(tile.index)) {
    addWild(*land, look().WildLocked, wilderness(tile), random);
    return land;
  }
  const bool premium = area && area->LandType == SubdivisionType::Premium;
  if (engine::SceneObject* sign =
          place(premium ? look().EmptyLockedPremiumSign : look().EmptyLockedSign, glm::vec3(0), 90)) {
    sign->setParent(land);
    if (models().land.IsClosestUnlock(tile.index)) sign->transform().setLocalScale(glm::vec3(1.3f));
  }
  return land;
}

}  // namespace game
