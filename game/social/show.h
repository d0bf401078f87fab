// The functions that show the screens of this folder.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "sdk/net/player_ids.h"

namespace game {

class ChatManager;
class LocalPlayerInfo;
class PlayerBlob;
class PlayerNameCache;

bool TryPromptForMessages();  // whether the player is asked about push messages
void ShowSocialPanel();       // on the page used last
bool SocialPanelIsOpen();
bool AnyCompletedContests(const PlayerBlob& blob);
void ShowContestResults();                                       // of the latest one due; does nothing if there is none
void AcknowledgeContests(const PlayerBlob& blob, int32_t last);  // marks the due ones up to `last` as seen
void ShowNameChange(std::function<void()> closed = {});
void ShowNameSet();                                 // the player has to choose a name
bool IsNameMissing(const LocalPlayerInfo& player);  // the game ended before the player had chosen one
bool IsAskingForName();                             // the dialog of `ShowNameChange` or `ShowNameSet` is open
// Tells the neighbours, if the services could not be reached when it was chosen.
void AnnounceMissedName(ChatManager& chats, PlayerNameCache& players, sdk::Pid player);
// `minigame`: what may be played there; empty: nothing. `isAsked`: the player wants to go there, and is told if the
// city cannot be reached.
void ShowVisit(int64_t host, const std::string& cityId, const std::string& minigame, bool isAsked = true);

}  // namespace game
