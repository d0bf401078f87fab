// Light on the streets: a ribbon along the roads from a source of happiness, while a screen shows how far its effect
// reaches. Screens add it tile by tile, at their own speed:
//
//   board.glow.SetRoadGlow(road, 5);
//   board.glow.SpawnRoadGlowTerminator(road, house, false, 5);  // and on to the door
//   board.glow.RestoreAllRoads();
#pragma once

#include <map>

#include "engine/scene/component.h"
#include "game/city/city_systems.h"
#include "game/shell/bindable.h"
#include "game/view/board/board_look.h"

namespace game {

class RoadGlow final : public engine::Component {
 public:
  static constexpr int32_t kMaxGlow = 5;

  void Initialize(const CitySystems& systems, engine::Ref<BoardLook> look);

  void SetRoadGlow(TileCoordinates road, int32_t level);  // 0: off
  int32_t LevelOf(TileCoordinates road) const;
  // From the centre of a road or building to a neighbour, which may be diagonal. `isSource`: the light starts here.
  void SpawnRoadGlowTerminator(TileCoordinates from, TileCoordinates towards, bool isSource, int32_t level);
  void RestoreAllRoads();
  base::Event<TileCoordinates, int32_t> Changed;  // a road and its new level

 private:
  struct Ribbon {
    int32_t level = 0;
    engine::Ref<engine::SceneObject> object;
  };
  void addConnection(TileCoordinates road, TileCoordinates neighbour, int32_t level);
  enum class Appear : uint8_t { AtOnce, Growing };
  engine::SceneObject* addPiece(const engine::Ref<engine::SceneObject>& original, engine::SceneObject& parent,
                                const glm::vec2& direction, int32_t level, Appear appear);

  const CitySystems* systems_ = nullptr;
  engine::Ref<BoardLook> look_;
  std::map<int32_t, Ribbon> ribbons_;
  std::vector<engine::Ref<engine::SceneObject>> ends_;
};

}  // namespace game

AUTHORED(RoadGlow);
