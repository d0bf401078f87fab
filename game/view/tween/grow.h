// For what comes and goes on the ground while a building is held, such as the frames around matching buildings.
#pragma once

#include "engine/scene/object.h"

namespace game {

void GrowIn(engine::SceneObject& object);
void ShrinkAway(const engine::Ref<engine::SceneObject>& object);  // destroys it once it has shrunk
// For colours on the ground, see `PaintController`.
void FadeIn(engine::SceneObject& colours);
void FadeOut(const engine::Ref<engine::SceneObject>& colours);  // destroys them once they have faded

}  // namespace game
