// Makes what stands on the tiles of a layer: lawn and wild land with their plants, streets with what is beside them,
// and buildings in their colours. A function returns null if the content has no such model.
#pragma once

#include "game/city/board/tile_getter.h"
#include "game/city/city_systems.h"
#include "game/view/board/board_look.h"

namespace game {

class StreetSights;

class TileModels {
 public:
  // Names of children: a project's decoration at a street; a tree on free land or at a street, or a lamp there.
  static constexpr const char *kSightName = "Sight", *kTreeName = "Tree";

  // Adds everything below `layer`, which must outlive this.
  TileModels(const CitySystems& systems, engine::Ref<BoardLook> look, engine::SceneObject& layer);
  void ShowSights(StreetSights& sights);  // adds projects' decorations to the streets

  engine::SceneObject* Add(const engine::Ref<engine::SceneObject>& original, const glm::vec3& position,
                           float yaw) const;
  engine::SceneObject* AddLawn(TileCoordinates tile) const;  // open land without plants
  engine::SceneObject* AddOpenLand(TileCoordinates tile, GameboardRandom& random) const;
  engine::SceneObject* AddRoad(const ITileGetter& tiles, TileCoordinates tile) const;
  engine::SceneObject* AddBuilding(TileCoordinates tile, const TileData& data, GameboardRandom random) const;
  void DecorateHome(engine::SceneObject& object, const TileData& data) const;  // as projects do with all homes
  void PlantWild(engine::SceneObject& land, TileCoordinates tile,
                 const std::vector<engine::Ref<engine::SceneObject>>& kinds, GameboardRandom& random) const;
  // 1: next to a building, 2: at two tiles, 3: farther away.
  int32_t DistanceFromBuildings(TileCoordinates tile) const;

 private:
  bool addMeetingPlace(engine::SceneObject& land, GameboardRandom& random) const;
  void decorateStreet(engine::SceneObject& road, TileCoordinates tile) const;

  const CitySystems& systems_;
  const engine::Ref<BoardLook> look_;
  engine::SceneObject& layer_;
  engine::Ref<StreetSights> sights_;
};

}  // namespace game
