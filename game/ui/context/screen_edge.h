// Labels that stand at the edge of the screen and point to what lies beyond it.
#pragma once

#include <glm/vec2.hpp>

#include "engine/draw/camera.h"
#include "engine/scene/object.h"

namespace game {

// `there` is a place of the picture, from 0 to 1 where it can be seen. The label comes as near to it as the edge
// and the counters allow, and its arrow turns there.
void PlaceAtEdge(engine::SceneObject& label, const engine::Camera& camera, const glm::vec2& there, float margin,
                 const engine::Ref<engine::SceneObject>& arrow);

}  // namespace game
