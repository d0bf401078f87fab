// How a thing of the city answers: it pops up in size and settles, while a flash fades from it.
//
//   reaction_.stop();
//   reaction_ = start(ScaleAndFlashReact(object(), 0.15f, 1.25f));
#pragma once

#include "engine/scene/object.h"

namespace game {

// With all models on the object and below it.
engine::Routine ScaleAndFlashReact(engine::Ref<engine::SceneObject> object, float duration, float scaleMult);
engine::Routine FlashReact(engine::Ref<engine::SceneObject> object, float duration, float strength = 1);

}  // namespace game
