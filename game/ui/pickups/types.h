/*
 * Declares the one call that registers the pickup asset and components.
 */
#pragma once

namespace game {
void registerPickupTypes();
}
