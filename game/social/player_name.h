// The player's own name. `RequirePlayerName` in social_screens.h asks for it.
#pragma once

#include <string>

#include "base/data/event.h"

namespace game {

class LocalPlayerInfo;

bool IsNameMissing(const LocalPlayerInfo& player);  // the game ended before the player had chosen one
base::Event<const std::string&>& OwnNameChosen();   // on this device

}  // namespace game
