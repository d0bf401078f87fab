// The functions that show the screens of this folder.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

namespace game {

bool TryAskForPushMessages();  // whether the player is asked
enum class SocialPage : int32_t;
void ShowSocialPanel(std::optional<SocialPage> page = {});  // by default, the page used last
bool IsSocialPanelOnTop();
// Of the latest one due, as soon as the neighbours' scores are known; at once if the player taps for it. False if there
// is none, or if it waits already.
bool ShowContestResults();
void ShowNameChange(std::function<void()> closed = {});
void RequirePlayerName();  // the dialog stays open until there is a name
bool IsAskingForName();    // the dialog of `ShowNameChange` or `RequirePlayerName` is open
// `minigame`: what may be played there; empty: nothing. A player who has begun the visit is told if the city cannot be
// reached.
enum class VisitBegunBy : uint8_t { Player, Game };
void ShowVisit(int64_t host, const std::string& cityId, const std::string& minigame,
               VisitBegunBy begunBy = VisitBegunBy::Player);

}  // namespace game
