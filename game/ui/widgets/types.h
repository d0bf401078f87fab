/*
 * Declares the call that registers the game's widget classes as components.
 */
#pragma once

namespace game {
void registerGameWidgets();
}
