// Arrows around the last placed tile: the stroke can continue from there in any direction.
#pragma once

#include "engine/scene/object.h"
#include "game/data/records/tile_coordinates.h"
#include "game/shell/bindable.h"

namespace game {

class RoadArrows final : public engine::Component {
 public:
  enum class State : int32_t { NONE, ALL, X, Z };               // X, Z: only along one street
  void ShowAt(TileCoordinates tile, State state = State::ALL);  // slides there, with the bubble that follows it
  void Hide() { SetState(State::NONE); }
  void SetState(State state) { state_ = state; }
  State GetState() const { return state_; }
  void onCreated() override;
  void onUpdate() override;

 private:
  struct Arrow {
    engine::Ref<engine::SceneObject> object;
    float size = 0;  // grows and shrinks between 0 and 1
  };
  std::vector<Arrow> arrows_;
  std::optional<glm::vec3> place_;
  float elapsedSeconds_ = 0;
  State state_ = State::NONE;
};

}  // namespace game

AUTHORED(RoadArrows);
