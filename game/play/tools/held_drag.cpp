#include "game/play/tools/held_drag.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "engine/ui/pointer/event_system.h"
#include "game/play/tools/held_ground.h"
#include "game/play/tools/held_model.h"
#include "game/play/tools/planning_controller.h"
#include "game/shell/model_root.h"
#include "game/ui/context/ui_context.h"
#include "game/view/board/board_touch.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

// The grip is on the wall, not on the ground behind it, which is far away if the camera is near or low. Near the
// horizon, a pixel is several tiles wide: a wall that rises that high is held further down.
void HeldDrag::Start(glm::vec2 place, std::optional<glm::vec2> grip) {
  constexpr float kWallTiles = 0.35f;  // from the building's middle towards the camera
  place_ = place;
  grip_ = {};
  isActive_ = hasStarted_ = true;
  follows_ = !grip;
  root_.GameboardCameraSystem->Press();
  const auto& camera = root_.UIContext->CityCamera;
  if (!grip || !camera) return;
  const engine::Transform& board = root_.ShownBoard->root.transform();
  const engine::Ray ray = camera->ray(*grip).in(board);
  const glm::vec2 from(ray.from.x, ray.from.z), along(ray.direction.x, ray.direction.z);
  const float length = std::max(glm::length(along), 0.001f);
  glm::vec3 held = ray.from + ray.direction * ((glm::dot(place - from, along) / length - kWallTiles) / length);
  held.y = std::max(std::min(held.y, ray.from.y - held.y), 0.0f);
  grip_ = {.height = held.y,
           .fromFinger = glm::vec2(camera->worldToScreen(board.toWorld(held))) - *grip,
           .toMiddle = place - glm::vec2(held.x, held.z)};
}

bool HeldDrag::Follows(const engine::PointerEvent& finger) { return follows_ = follows_ || !engine::isClick(finger); }

bool HeldDrag::Move(HeldBuilding& held, engine::PointerEvent& finger) {
  if (const auto gripped = placeAt(finger.position + grip_.fromFinger, grip_.height)) {
    place_ = *gripped + grip_.toMiddle;
    root_.GameboardModel->ConstrainTapCoord(place_.x, place_.y);
  }
  const TileCoordinates tile = targetTileAt(held, finger.position);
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

// What is seen there at this height above the board. Null in the sky.
std::optional<glm::vec2> HeldDrag::placeAt(glm::vec2 point, float height) const {
  const auto& camera = root_.UIContext->CityCamera;
  if (!camera) return std::nullopt;
  const engine::Ray ray = camera->ray(point).in(root_.ShownBoard->root.transform());
  if (ray.direction.y > -0.001f) return std::nullopt;
  const glm::vec3 hit = ray.from + ray.direction * ((height - ray.from.y) / ray.direction.y);
  return glm::vec2(hit.x, hit.z);
}

// The tile where the building would be put down. Usually this is the ground under the building. But the floating
// building seems to cover what is behind that ground. If it covers a matching building better than that ground, or the
// finger points at one, the player means that; unless the held one is exactly over free land, or far away from it, as
// in a low view. Land behind the one that the finger points at is hidden, so it is never meant.
TileCoordinates HeldDrag::targetTileAt(const HeldBuilding& held, glm::vec2 finger) const {
  constexpr float kExactTiles = 0.25f, kFarTiles = 2, kFarShare = 0.25f;  // of the twin's distance from the camera
  const auto tileBelow = [&](glm::vec2 middle) {
    const glm::vec2 first = middle - 0.5f * glm::vec2(held.Width() - 1, held.Depth() - 1);
    return TileCoordinates::At(first.x, first.y);
  };
  const TileCoordinates tile = tileBelow(place_);
  const auto& camera = root_.UIContext->CityCamera;
  if (!camera) return tile;
  const auto distanceTo = [&](glm::vec2 middle) {
    return glm::distance(camera->transform().position(), glm::vec3(middle.x, 0, middle.y));
  };
  const auto pointed = TouchedBuilding(camera->ray(finger), *root_.ShownBoard, *root_.Systems);
  if (pointed && held.MatchesAt(*pointed) && distanceTo(MiddleAt(held, *pointed)) < distanceTo(place_)) return *pointed;
  if (tile == held.Origin() || held.MatchesAt(tile)) return tile;
  const bool isExact = glm::distance(place_, MiddleAt(held, tile)) < kExactTiles;
  if (isExact && root_.GameboardModel->empty.contains(tile.index)) return tile;
  const auto isMeant = [&](TileCoordinates twin) {
    const glm::vec2 middle = MiddleAt(held, twin);
    return held.MatchesAt(twin) && glm::distance(place_, middle) < std::max(kFarTiles, kFarShare * distanceTo(middle));
  };
  if (pointed && isMeant(*pointed)) return *pointed;
  const glm::vec3 floats =
      root_.ShownBoard->root.transform().toWorld({place_.x, HeldModel::HoverHeight(camera.get()), place_.y});
  const auto covered = placeAt(glm::vec2(camera->worldToScreen(floats)), 0);
  const TileCoordinates hidden = covered ? tileBelow(*covered) : tile;
  const bool isNearer =
      covered && glm::distance(*covered, MiddleAt(held, hidden)) < glm::distance(place_, MiddleAt(held, tile));
  return isNearer && isMeant(hidden) ? hidden : tile;
}

}  // namespace game
