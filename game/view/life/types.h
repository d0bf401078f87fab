/*
 * Declares a function for registering the life types with the engine.
 */
#pragma once

namespace game {
void registerLifeTypes();
}
