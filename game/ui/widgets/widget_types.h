/*
 * Declares the function that registers the game's widget types with the engine.
 */
#pragma once

namespace game {
void RegisterWidgetTypes();
}
