/*
 * Declares the one call that registers the HUD's component types.
 */
#pragma once

namespace game {
void RegisterHudTypes();
}
