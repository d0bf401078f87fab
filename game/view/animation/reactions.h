// An object's reaction to a touch: it grows for a moment and settles, while a flash fades.
//
//   reaction_.stop();
//   reaction_ = start(ScaleAndFlashReact(object(), 0.15f, 1.25f));
#pragma once

#include "engine/scene/object.h"

namespace game {

// Includes all models on the object and its children.
engine::Routine ScaleAndFlashReact(engine::Ref<engine::SceneObject> object, float duration, float scaleMult);
engine::Routine FlashReact(engine::Ref<engine::SceneObject> object, float duration, float strength = 1);

}  // namespace game
