/*
 * Declares the function that registers the life components with the engine.
 */
#pragma once

namespace game {
void RegisterLifeTypes();
}
