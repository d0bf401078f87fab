/*
 * Gives out the looks of buildings and of their sites by path, and picks a variation with the
 * caller's random numbers. Both getters share one cached loader, which answers a missing path with
 * an empty asset, so callers get a reference either way and `Find` returns an empty result.
 */
#include "game/view/buildings/building_asset.h"

#include <map>

#include "base/data/per_run.h"
#include "engine/scene/assets.h"
#include "engine/scene/faults.h"
#include "game/shell/asset_manager.h"

namespace game {

namespace {

// Loads each path once in each release. Empty assets for missing files are stored here, since a Ref does not own its
// object.
template <class T>
const T& loadCached(const std::string& path) {
  // With neither `found` nor `isMissing` set, the path is still to be loaded.
  struct Entry {
    engine::Ref<T> found;
    std::unique_ptr<T> empty;
    bool isMissing = false;
  };
  struct Cache : std::map<std::string, Entry> {
    // Clearing both marks makes the next request load again, even for paths that were missing.
    // `empty` stays, because callers may still hold a reference to it.
    base::Subscription cacheSubscription = JXAssetManager::onAssetCacheDestroyed().on([this](CachePolicy) {
      for (auto& [path, entry] : *this) {
        entry.found = {};
        entry.isMissing = false;
      }
    });
  };
  // Each asset type has its own cache, as this is a static of a template.
  static base::PerRun<Cache> cache;
  // A map keeps its entries in place, so this reference holds even if others are added meanwhile.
  Entry& entry = (*cache)[path];
  if (!entry.found && !entry.isMissing) {
    entry.found = engine::load<T>(path);
    entry.isMissing = !entry.found;
    // An empty path is remembered as missing too, but without a warning.
    if (entry.isMissing && !path.empty())
      engine::reportWarning("There is no look \"" + path + "\"; the land stays empty.");
  }
  if (entry.found) return *entry.found;
  if (!entry.empty) entry.empty = std::make_unique<T>();
  return *entry.empty;
}

}  // namespace

const BuildingAsset& BuildingAsset::GetBuildingAsset(const std::string& path) {
  return loadCached<BuildingAsset>(path);
}

BuildingVariation BuildingAsset::Find(GameboardRandom& random) const {
  // The result has no Prefab, for which `TileModels::AddBuilding` lays open land.
  if (Variations.empty()) return {};
  return Variations[random.Index(Variations.size())];
}

const ConstructionAsset& ConstructionAsset::GetConstructionAsset(const std::string& path) {
  return loadCached<ConstructionAsset>(path);
}

engine::Ref<engine::SceneObject> ConstructionAsset::Find(GameboardRandom& random) const {
  if (Variations.empty()) return {};
  return Variations[random.Index(Variations.size())].Prefab;
}

}  // namespace game

CITY_TABLE_OF(game, BuildingVariation, field<&T::Prefab>("Prefab"),
              field<&T::ConstructionAssetPath>("ConstructionAssetPath"));

CITY_TABLE_OF(game, BuildingAsset, field<&T::Variations>("Variations"));

CITY_TABLE_OF(game, ConstructionVariation, field<&T::Prefab>("Prefab"));

CITY_TABLE_OF(game, ConstructionAsset, field<&T::Variations>("Variations"));
