/*
 * Declares the call that registers the component types of minigames.
 */
#pragma once

namespace game {
void RegisterMinigameTypes();
}
