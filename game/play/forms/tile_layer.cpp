/*
 * Fills a layer of the board with the same pieces as the board itself, one tile per call. Each
 * spawn method works out what belongs on a tile and hands it to the layer's tile models, which add
 * the object that the caller gets back. Make reads the systems through the model root, so they
 * must exist before it is called.
 */
#include "game/play/forms/tile_layer.h"

#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/play/forms/shown_city.h"
#include "game/shell/model_root.h"

namespace game::forms {

using engine::SceneObject;

TileLayer& TileLayer::Make(SceneObject& parent) {
  const ModelRoot& root = ModelRoot::Instance();
  TileLayer& made = engine::makeObject("Tiles", &parent).add<TileLayer>();
  made.Initialize(*root.Systems, engine::load<BoardLook>("board/look"));
  return made;
}

SceneObject* GameboardHelper::SpawnEmpty(TileLayer& view, GameboardRandom& random, TileCoordinates coord) const {
  return view.tileModels().AddOpenLand(coord, random);
}

SceneObject* GameboardHelper::SpawnHole(TileLayer& view, GameboardRandom&, TileCoordinates coord) const {
  return view.tileModels().AddLawn(coord);
}

SceneObject* GameboardHelper::SpawnConstruction(TileLayer& view, GameboardRandom& random, TileCoordinates coord,
                                                const TileData& tileData) const {
  const ProtoBuilding& building = tileData.Building(db);
  // The building's variant is picked first, because it is the variant that names the site's asset.
  // A variant without one yields null, so callers must expect that.
  const std::string site =
      BuildingAsset::GetBuildingAsset(building.ConstructionData.BuildingAssetPath).Find(random).ConstructionAssetPath;
  if (site.empty()) return nullptr;
  return view.tileModels().Add(ConstructionAsset::GetConstructionAsset(site).Find(random),
                               FootprintCentre(coord, building, tileData.Rotation), YawOf(tileData.Rotation));
}

SceneObject* GameboardHelper::SpawnBuilding(TileLayer& view, const GameboardRandom& random, TileCoordinates coord,
                                            const TileData& tileData) const {
  return view.tileModels().AddBuilding(coord, tileData, random);
}

SceneObject* GameboardHelper::SpawnRoad(TileLayer& view, TileCoordinates coord) const {
  return view.tileModels().AddRoad(tiles, coord);
}

SceneObject* GameboardHelper::SpawnEmptyLocked(TileLayer& view, TileCoordinates coord) const {
  // The land that the shown city has on this tile serves as the model, at its own local position.
  // If there is none, nothing is added and the result is null.
  SceneObject* land = ShownCity::GetEmptyBuilding(coord);
  return land ? view.tileModels().Add(engine::Ref<SceneObject>(land), land->transform().localPosition(), 0) : nullptr;
}

}  // namespace game::forms
