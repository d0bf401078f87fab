// The looks of a building: some variations, each with the sites that stand there while it is built. A record names them
// by path; a tile picks the same one each time.
#pragma once

#include <string>
#include <vector>

#include "base/data/field_table.h"
#include "engine/scene/asset.h"
#include "engine/scene/object.h"
#include "game/city/board/gameboard_random.h"

namespace game {

struct BuildingVariation {
  engine::Ref<engine::SceneObject> Prefab;
  std::string ConstructionAssetPath;
};

class BuildingAsset final : public engine::Asset {
 public:
  std::vector<BuildingVariation> Variations;

  // A missing one is told once; from then on its path yields an asset without variations.
  static const BuildingAsset& GetBuildingAsset(const std::string& path);
  // Takes one number, or none where there is nothing to choose from.
  BuildingVariation Find(GameboardRandom& random) const;
};

struct ConstructionVariation {
  engine::Ref<engine::SceneObject> Prefab;
};

class ConstructionAsset final : public engine::Asset {
 public:
  std::vector<ConstructionVariation> Variations;

  static const ConstructionAsset& GetConstructionAsset(const std::string& path);
  engine::Ref<engine::SceneObject> Find(GameboardRandom& random) const;
};

}  // namespace game

CITY_FIELDS_OF(game, BuildingVariation);
CITY_FIELDS_OF(game, BuildingAsset);
CITY_FIELDS_OF(game, ConstructionVariation);
CITY_FIELDS_OF(game, ConstructionAsset);
