/*
 * Declares the function that registers the animation components and assets.
 */
#pragma once

namespace game {
void RegisterAnimationTypes();
}
