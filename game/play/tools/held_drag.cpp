#include "game/play/tools/held_drag.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "game/play/tools/held_ground.h"
#include "game/play/tools/held_model.h"
#include "game/play/tools/planning_controller.h"
#include "game/shell/model_root.h"
#include "game/ui/context/ui_context.h"
#include "game/view/board/board_touch.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

void HeldDrag::Start(const HeldBuilding& held, glm::vec2 finger, glm::vec2 place) {
  const auto ground = groundAt(finger);
  // A stored building is centred on the finger; one from the board keeps the point where it was grabbed.
  grabOffset_ = ground && !(held.IsNew() && !hasStarted_) ? place - *ground : glm::vec2(0);
  place_ = place;
  isActive_ = hasStarted_ = true;
  root_.GameboardCameraSystem->Press();
}

bool HeldDrag::Move(HeldBuilding& held, engine::PointerEvent& finger) {
  const auto ground = groundAt(finger.position);
  if (!ground) return false;
  place_ = *ground + grabOffset_;
  const TileCoordinates tile = targetTileAt(held, finger.position, *ground);
  const bool moves = !(tile == held.Target());
  if (moves) {
    held.MoveTo(tile);
    isOverTwin_ = held.CanMerge() && finger.delta != glm::vec2(0);
  }
  // The board does not slide away below a building that has arrived. One that passes while the finger rests at the edge
  // does not stop it.
  if (!isOverTwin_) ScrollAtEdge(root_, finger);
  return moves;
}

bool HeldDrag::End() {
  if (!std::exchange(isActive_, false)) return false;
  root_.GameboardCameraSystem->EndDrag();
  return true;
}

std::optional<glm::vec2> HeldDrag::groundAt(glm::vec2 point) const {
  const auto& camera = root_.UIContext->CityCamera;
  if (!camera) return std::nullopt;
  const engine::Ray ray = camera->ray(point);
  if (ray.direction.y > -0.001f) return std::nullopt;
  const glm::vec3 hit =
      root_.ShownBoard->root.transform().toLocal(ray.from - ray.direction * (ray.from.y / ray.direction.y));
  float x = hit.x, z = hit.z;
  root_.GameboardModel->ConstrainTapCoord(x, z);
  return glm::vec2(x, z);
}

// The tile where the building would be put down. Usually this is the ground under the building, not under the finger:
// the finger holds the roof, and the ground seen there belongs to the next tile. But the floating building seems to
// cover what is behind that ground. If this is a matching building, or the finger points at one, the player means that,
// unless the finger is on the ground below the building, too.
TileCoordinates HeldDrag::targetTileAt(const HeldBuilding& held, glm::vec2 finger, glm::vec2 ground) const {
  const auto tileBelow = [&](glm::vec2 middle) {
    const glm::vec2 first = middle - 0.5f * glm::vec2(held.Width() - 1, held.Depth() - 1);
    return TileCoordinates::At(first.x, first.y);
  };
  const TileCoordinates tile = tileBelow(place_);
  const auto& camera = root_.UIContext->CityCamera;
  const glm::vec2 offset = ground - glm::vec2(tile.x, tile.y);
  const bool pointsThere = std::min(offset.x, offset.y) >= 0 && offset.x < static_cast<float>(held.Width()) &&
                           offset.y < static_cast<float>(held.Depth());
  if (pointsThere || tile == held.Origin() || held.MatchesAt(tile) || !camera) return tile;
  const auto pointed = TouchedBuilding(camera->ray(finger), *root_.ShownBoard, *root_.Systems);
  if (pointed && held.MatchesAt(*pointed)) return *pointed;
  constexpr float kCoversTiles = 0.5f;  // between their centres on the screen
  const glm::vec3 floats = root_.ShownBoard->root.transform().toWorld({place_.x, HeldModel::kHoverHeight, place_.y});
  const auto covered = groundAt(glm::vec2(camera->worldToScreen(floats)));
  const TileCoordinates hidden = covered ? tileBelow(*covered) : tile;
  return held.MatchesAt(hidden) && glm::distance(*covered, MiddleAt(held, hidden)) < kCoversTiles ? hidden : tile;
}

}  // namespace game
