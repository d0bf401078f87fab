/*
 * Declares the one free function through which the animation types are registered.
 */
#pragma once

namespace game {
void registerAnimationTypes();
}
