/*
 * Declares the one call that registers the minigame's component types.
 */
#pragma once

namespace game {
void registerMinigameTypes();
}
