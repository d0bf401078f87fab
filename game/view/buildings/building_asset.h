// The looks of a building: several variations, each with the construction sites shown before it is finished. A record
// refers to them by path; a tile always uses the same one.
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

  // A missing asset is reported once; its path then gives one without variations.
  static const BuildingAsset& GetBuildingAsset(const std::string& path);
  // Draws a random number only if there is a choice.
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
