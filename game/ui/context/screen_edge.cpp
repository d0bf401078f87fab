/*
 * Places a label for a point that may lie off screen. The point is converted to interface
 * coordinates, clamped to the screen, pulled into the free room and moved past other overlays, in
 * that order; then the arrow is turned from the final place to the point.
 */
#include "game/ui/context/screen_edge.h"

#include <cmath>
#include <glm/common.hpp>
#include <glm/trigonometric.hpp>

#include "game/ui/context/free_room.h"

namespace game {

bool PlaceAtEdge(engine::SceneObject& label, const engine::Camera& camera, const glm::vec2& viewportPoint, float margin,
                 const engine::Ref<engine::SceneObject>& arrow, OverlayPlace& overlayPlace) {
  const glm::vec2 low(camera.viewportToWorld({0, 0, 0})), high(camera.viewportToWorld({1, 1, 0})),
      target(camera.viewportToWorld({viewportPoint, 0}));
  const auto* size = label.get<engine::Rect>();
  // Without a Rect the margin stands in for half the size. The declarations build on each other,
  // so their order matters.
  const glm::vec2 half = size ? size->size() / 2.0f : glm::vec2(margin),
                  nearest = FreeRoom::NearestCentre(glm::clamp(target, low + margin, high - margin), half),
                  place = nearest + overlayPlace.MoveAside(OverlayKind::Pointer, {nearest - half, nearest + half}),
                  way = target - place;
  label.transform().setPosition({place, 0});
  // atan2 gives 0 degrees along +x and 90 along +y, so the arrow's artwork has to point right when
  // unrotated.
  if (arrow) arrow->transform().setLocalEuler({0, 0, glm::degrees(std::atan2(way.y, way.x))});
  // Only meaningful after MoveAside, which has just taken the box that is tested here.
  return overlayPlace.HasRoom();
}

}  // namespace game
