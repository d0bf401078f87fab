// What the board shows of a building in the hand: the ground on which it would stand, the twins that it pulls at, those
// that the player cannot pay for, and the one that would change places with it.
#pragma once

#include <glm/vec2.hpp>
#include <map>

#include "engine/scene/object.h"
#include "game/city/tools/held_building.h"
#include "game/view/paint_controller.h"

namespace game {

class GameController;
struct ModelRoot;

class HeldGround {
 public:
  // `held` outlives this.
  HeldGround(ModelRoot& root, const HeldBuilding& held, std::weak_ptr<GameController> screen);
  ~HeldGround();
  HeldGround(const HeldGround&) = delete;

  void Refresh();  // it hangs over another tile, has been turned, or the player has other means
  void Place(glm::vec2 middle);
  void Lean(float seconds);  // the twins, towards the place where they would meet
  void TakeBack();           // nobody is planned to change places any more
  int32_t GroupSize() const { return static_cast<int32_t>(group_.size()); }

 private:
  void mark();
  void markAround();
  void showOther();
  void showGroup();
  void markTooDear();

  ModelRoot& root_;
  const HeldBuilding& held_;
  const std::weak_ptr<GameController> screen_;
  engine::Ref<engine::SceneObject> footprint_;
  engine::Ref<PaintController> around_;
  TileSet group_, tooDear_;
  std::optional<TileCoordinates> hole_;  // in the plan, where the other one stands
  std::map<int32_t, float> bends_;
};

// The middle of the building when it begins there, on the board.
glm::vec2 middleAt(const HeldBuilding& held, TileCoordinates tile);

}  // namespace game
