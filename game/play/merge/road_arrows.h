// Arrows around the tile that was placed last: the finger can draw on from there, in any direction.
#pragma once

#include "engine/scene/object.h"
#include "game/data/records/tile_coordinates.h"

namespace game {

class RoadArrows final : public engine::Component {
 public:
  void ShowAt(TileCoordinates tile);
  void Hide();
  void onUpdate() override;

 private:
  std::vector<engine::Ref<engine::SceneObject>> arrows_;
  float time_ = 0;
};

}  // namespace game

template <>
struct base::Fields<game::RoadArrows> {
  static constexpr std::span<const Entry> list{};
};
