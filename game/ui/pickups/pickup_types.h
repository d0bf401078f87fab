/*
 * Declares the call that registers the pickup types with the engine.
 */
#pragma once

namespace game {
void RegisterPickupTypes();
}
