// Every screen of this room, by the function that shows it.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

namespace game {

bool TryPromptForMessages();  // whether the player is asked if he wants messages of his phone
void ShowSocialPanel();       // on the page where the player was last
bool SocialPanelIsOpen();
bool AnyCompletedContests();
void ShowContestResults();               // of the latest that is due; nothing where none is
void AcknowledgeContests(int32_t last);  // those up to it that are due: they are not shown again
void ShowNameChange(std::function<void()> closed = {});
void ShowNameSet();  // the player cannot go on without a name
bool NameIsAsked();  // by one of these two
// `minigame`: what may be played there; empty: nothing.
void ShowVisit(int64_t host, const std::string& cityId, const std::string& minigame);

}  // namespace game
