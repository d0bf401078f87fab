// The commands of the developers' menu, from all parts of the game.
#pragma once

namespace game {

class DebugMenu;
class GameComponent;

void AddDeveloperCommands(DebugMenu& menu, GameComponent& game);

}  // namespace game
