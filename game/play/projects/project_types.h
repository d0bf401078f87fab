/*
 * Declares the one call that registers the project components.
 */
#pragma once

namespace game {
void RegisterProjectTypes();
}
