// The player's own name. `RequirePlayerName` in social_screens.h asks for it.
#pragma once

#include "sdk/net/player_ids.h"

namespace game {

class ChatManager;
class LocalPlayerInfo;
class PlayerNameCache;

bool IsNameMissing(const LocalPlayerInfo& player);  // the game ended before the player had chosen one
// Tells the neighbours, if the services could not be reached when it was chosen.
void AnnounceMissedName(ChatManager& chats, PlayerNameCache& players, sdk::Pid player);

}  // namespace game
