// Labels at the edge of the screen that point to something beyond it.
#pragma once

#include <glm/vec2.hpp>

#include "engine/draw/camera.h"
#include "engine/scene/object.h"
#include "game/ui/context/overlay_place.h"

namespace game {

// `there` is a viewport position, 0 to 1 where it is visible. Puts the label as near to it as the edge, the counters
// and other labels allow, and turns its arrow towards it. False if there is no room.
bool PlaceAtEdge(engine::SceneObject& label, const engine::Camera& camera, const glm::vec2& viewportPoint, float margin,
                 const engine::Ref<engine::SceneObject>& arrow, OverlayPlace& overlayPlace);

}  // namespace game
