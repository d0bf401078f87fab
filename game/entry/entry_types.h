#pragma once

namespace game {
// Every class of the game that templates can name. Programs, tools and tests call this one function.
void RegisterGameTypes();
}  // namespace game
