// What keys and buttons mean to the game, whatever keyboard they are on.
#pragma once

#include <SDL_events.h>

#include <optional>

#include "engine/device/input.h"

namespace engine {

Key keyOf(const SDL_Keysym& pressed);
std::optional<int> buttonOf(uint8_t button);  // empty for the side buttons, which mean back and forward elsewhere
bool asksForFullScreen(const SDL_KeyboardEvent& key);

}  // namespace engine
