/*
 * Spawns a label for each of the four edges, all sharing one list of target places. After each
 * frame's updates, a label projects the targets into the view, counts those beyond its own edge
 * and moves to where their average lies. The count also decides whether it shows at all, and the
 * nearest counted target is kept for a click, which moves the camera there.
 */
#include "game/play/tools/merge_compass.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "engine/draw/camera.h"
#include "engine/scene/assets.h"
#include "game/city/board/gameboard_model.h"
#include "game/play/tools/merge_handle.h"
#include "game/shell/model_root.h"
#include "game/ui/binding/show_animation.h"
#include "game/ui/context/screen_edge.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/widgets/tooltip.h"
#include "game/view/board/shown_board.h"
#include "game/view/buildings/roof_height.h"
#include "game/view/camera/gameboard_camera_system.h"

namespace game {

using Direction = MergeCompassViewModel::Direction;

// Measured from the centre of the view, the larger distance wins, so a place beyond a corner
// belongs to one edge and is counted by one label. For example, (1.2, 1.5) is (0.7, 1.0) from the
// centre and gives TOP. Equal distances go to the left or right.
std::optional<Direction> MergeCompassViewModel::DirectionOf(glm::vec2 viewport) {
  if (viewport.x >= 0 && viewport.x <= 1 && viewport.y >= 0 && viewport.y <= 1) return std::nullopt;
  const glm::vec2 away = viewport - 0.5f;
  if (std::abs(away.x) < std::abs(away.y)) return away.y > 0 ? Direction::TOP : Direction::BOTTOM;
  return away.x > 0 ? Direction::RIGHT : Direction::LEFT;
}

void MergeCompassViewModel::Initialize(const CityRoot& root, Direction direction,
                                       std::shared_ptr<const std::vector<glm::vec3>> targets, std::string buildingId) {
  root_ = &root;
  direction_ = direction;
  targets_ = std::move(targets);
  buildingId_ = std::move(buildingId);
  Initialize();
  NotifyAllPropertiesChanged();
  // Hidden until `onLateUpdate` has found something beyond this edge.
  if (content) content->setActive(false);
}

void MergeCompassViewModel::onLateUpdate() {
  // No targets means that `Initialize` has not run, so `root_` is not set either.
  if (!targets_) return;
  const UIContext& context = *root_->UIContext;
  if (!context.CityCamera || !context.UICamera) return;
  // Over a matching building, the price must be readable, so the labels hide.
  const MergeHandleViewModel* handle = MergeHandleViewModel::Active();
  const bool isOverTwin = handle && handle->isHoveringAndCanMerge.Value();
  glm::vec3 sum(0);
  int32_t count = 0;
  const glm::vec3 camera(context.CityCamera->transform().position());
  // An empty list over a matching building leads to a count of 0, and so to the same hiding as
  // below.
  for (const glm::vec3& target : isOverTwin ? std::vector<glm::vec3>() : *targets_) {
    const glm::vec3 point = context.CityCamera->worldToViewport(target);
    // A point behind the camera has no usable position in the view. A visible one yields an empty
    // direction, which equals none of the edges.
    if (point.z <= 0 || DirectionOf(glm::vec2(point)) != direction_) continue;
    // The first counted target replaces the one from the last frame, whatever its distance.
    if (count == 0 || glm::distance(target, camera) < glm::distance(nearest_, camera)) nearest_ = target;
    sum += target;
    ++count;
  }
  if (std::exchange(count_, count) != count) NotifyAllPropertiesChanged();
  if (count == 0) {
    if (content) ShowAnimated(*content, false);
    return;
  }
  const glm::vec2 middle(context.CityCamera->worldToViewport(sum / static_cast<float>(count)));
  const bool hasRoom = PlaceAtEdge(object(), *context.UICamera, middle, distanceFromEdge, arrow, overlayPlace_);
  if (content) ShowAnimated(*content, hasRoom);
}

void MergeCompassViewModel::OnClick() {
  constexpr float kCameraMoveSeconds = 0.6f, kUnitsOverRoof = 170;  // so that the words leave it in sight
  // `nearest_` keeps its old value while nothing is counted, so the count must be checked first.
  if (count_ == 0 || !root_->ShownBoard) return;
  const TileCoordinates tile = TileCoordinates::At(nearest_.x, nearest_.z);
  // If the building has no roof anchor, the tip hangs on the label itself, without the offset.
  engine::SceneObject* roof =
      RoofAnchor(root_->ShownBoard->buildings.GetBuilding(root_->GameboardModel->GetOriginTile(tile)));
  Tooltip::Show(roof ? *roof : object(), {0, roof ? kUnitsOverRoof : 0, 0}, "", "", "MergeCompass_Tip");
  root_->GameboardCameraSystem->LookAtMe({nearest_.x, nearest_.z}, kCameraMoveSeconds);
}

void ShowMergeCompasses(const CityRoot& root, engine::SceneObject& owner, std::vector<glm::vec3> targets,
                        const std::string& buildingId) {
  if (targets.empty()) return;
  const auto shared = std::make_shared<const std::vector<glm::vec3>>(std::move(targets));
  for (const Direction direction : {Direction::TOP, Direction::BOTTOM, Direction::LEFT, Direction::RIGHT}) {
    const engine::SceneObject* instance = engine::spawn("city/compass", &owner);
    if (auto* compass = instance ? instance->get<MergeCompassViewModel>() : nullptr)
      compass->Initialize(root, direction, shared, buildingId);
  }
}

}  // namespace game
