// The ground below a held building: its footprint, the matching buildings that lean towards it, those that are too
// expensive to merge, and the building it would swap with.
#pragma once

#include <glm/vec2.hpp>
#include <map>

#include "engine/scene/object.h"
#include "game/city/tools/held_building.h"
#include "game/view/colors/paint_controller.h"

namespace game {

class BuildModeModel;
class GameController;
struct ShownBoard;

class HeldGround {
 public:
  // All but the screen must outlive this.
  HeldGround(ShownBoard& shown, BuildModeModel& plan, const HeldBuilding& held, std::weak_ptr<GameController> screen);
  ~HeldGround();
  HeldGround(const HeldGround&) = delete;

  void Refresh();  // call when it is moved to another tile or rotated, or when the player's coins change
  void SlideTo(glm::vec2 middle);  // moves the footprint
  void Lean(float seconds);        // bends the matching buildings towards the place of the merge
  void CancelSwapPreview();
  int32_t GroupSize() const { return static_cast<int32_t>(group_.size()); }

 private:
  void markFootprint();
  void lightFreeLand();
  void showSwapPreview();
  void showGroup();
  void markTooExpensive();

  ShownBoard& shown_;
  BuildModeModel& plan_;
  const HeldBuilding& held_;
  const std::weak_ptr<GameController> screen_;
  engine::Ref<engine::SceneObject> footprint_;
  engine::Ref<engine::SceneObject> freeLandGlow_;
  std::map<int32_t, uint8_t> glowOpacities_;  // by tile
  TileSet group_, tooExpensive_;
  bool isPlaced_ = false;
  std::optional<TileCoordinates> hole_;  // in the plan, where the swapped building is
  std::map<int32_t, float> bends_;
};

// The building's centre on the board if `tile` is its first tile.
glm::vec2 MiddleAt(const HeldBuilding& held, TileCoordinates tile);

}  // namespace game
