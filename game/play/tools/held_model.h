// The model of a held building: call `Step` in each frame to move it towards its target, where it floats or rests; it
// leans while it moves. `Refresh` turns it with the building, and pales it where the building cannot be placed.
#pragma once

#include <glm/vec2.hpp>

#include "engine/scene/object.h"
#include "game/city/tools/held_building.h"

namespace engine {
class Camera;
}

namespace game {

class CitySystems;

class HeldModel {
 public:
  static constexpr float kRestHeight = 0.15f;
  // While it moves or covers something. Near the streets it floats lower, or it would leave the finger.
  static float HoverHeight(const engine::Camera* camera);

  // `hand`: the object that moves, and carries the model. `place`: the middle of the building on the board.
  HeldModel(const CitySystems& systems, const HeldBuilding& held, engine::SceneObject& hand, glm::vec2 place);

  void Refresh(const HeldBuilding& held);
  // True on arrival. `movesAtOnce`: does not lag behind.
  bool Step(float seconds, glm::vec2 target, bool movesAtOnce, float height);
  glm::vec2 Place() const { return place_; }
  float RoofHeight() const { return roofHeight_; }
  const engine::Ref<engine::SceneObject>& Object() const { return object_; }  // null if the content has none

 private:
  engine::SceneObject& hand_;
  engine::Ref<engine::SceneObject> object_;
  glm::vec2 place_, lean_{0};
  float height_ = 0, roofHeight_ = 1, stepSeconds_ = 0;
  bool isPale_ = false;
};

}  // namespace game
