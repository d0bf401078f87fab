/*
 * Chooses one variation of a building's asset with the board's generator for this record, copies
 * it below the parent, then places, turns and paints the copy.
 */
#include "game/view/board/building_model.h"

#include "engine/scene/world.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/records/building.h"
#include "game/view/colors/mesh_painter.h"

namespace game {

engine::SceneObject* SpawnBuildingModel(const CitySystems& systems, const TileData& data, TileCoordinates tile,
                                        engine::SceneObject& parent) {
  const ProtoBuilding& building = data.Building(systems.Session.ProtoDB);
  GameboardRandom random = systems.GameboardModel->GetRNG(data);
  const BuildingVariation found =
      BuildingAsset::GetBuildingAsset(building.ConstructionData.BuildingAssetPath).Find(random);
  if (!found.Prefab) return nullptr;
  engine::SceneObject& instance = engine::copy(*found.Prefab, &parent, engine::Attach::Fresh);
  // Position and rotation are local, so the parent must share the board's origin and axes for the
  // model to stand on its tile.
  instance.transform().setLocalPosition(FootprintCentre(tile, building, data.Rotation));
  instance.transform().setLocalEuler({0, YawOf(data.Rotation), 0});
  PaintModel(instance, GetPaletteByProtoId(systems.Session.ProtoDB, data.PaletteId.value_or("")));
  return &instance;
}

}  // namespace game
