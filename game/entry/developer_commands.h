// What the menu of a build for developers offers, from all over the game.
#pragma once

namespace game {

class DebugMenu;
class GameComponent;

void AddDeveloperCommands(DebugMenu& menu, GameComponent& game);

}  // namespace game
