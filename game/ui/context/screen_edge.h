// Labels that stand at the edge of the screen and point to what lies beyond it.
#pragma once

#include <glm/vec2.hpp>

#include "engine/draw/camera.h"
#include "engine/scene/object.h"
#include "game/ui/context/place_over_city.h"

namespace game {

// `there` is a place of the picture, from 0 to 1 where it can be seen. The label comes as near to it as the edge
// and the counters allow, and as whatever hangs there leaves room; its arrow turns there. False: there is no room.
bool PlaceAtEdge(engine::SceneObject& label, const engine::Camera& camera, const glm::vec2& there, float margin,
                 const engine::Ref<engine::SceneObject>& arrow, PlaceOverCity& over);

}  // namespace game
