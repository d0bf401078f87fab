// For what comes and goes on the ground while a building is held, such as the frames around matching buildings.
#pragma once

#include "engine/scene/object.h"

namespace game {

void GrowIn(engine::SceneObject& thing);
void ShrinkAway(const engine::Ref<engine::SceneObject>& thing);  // destroys it once it has shrunk

}  // namespace game
