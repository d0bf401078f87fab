// A screen needs room: what is in its way steps aside, and comes back once no hold needs the place any more.
//
//   roomHold_ = HoldRoom({.alsoHidden = {pieces::kTopBar}, .panel = pieces::kNoPanel});  // ends with the screen
//
// Screens made by `ShowScreen` name it in their `ScreenOptions::makeRoom`.
#pragma once

#include <string>
#include <vector>

#include "base/data/event.h"
#include "base/data/hold.h"
#include "game/play/hud/pieces.h"

namespace game {

struct NeededRoom {
  // Pieces of the interface that leave, by the id of their `HUDTween`.
  std::vector<std::string> hiddenButtons = {pieces::kBuildButton, pieces::kStoreButton, pieces::kTeamButton,
                                            pieces::kDynamicQuestButton};
  std::vector<std::string> alsoHidden = {};
  std::vector<std::string> shownInstead = {};  // pieces that come meanwhile
  std::string panel = {};       // at the lower edge; `kNoPanel` clears the place. Empty: it stays as it is
  bool pausesQuests = false;    // the quest's card slides away, and the story waits
  bool hidesQuestCard = false;  // only the card slides away; the story continues
};
base::Hold HoldRoom(const NeededRoom& room);

// The button of the daily tasks, from which their notes rise.
bool IsTaskButtonVisible();

// For the quest's card. True: another screen needs its place. False: none needs it any more.
base::Event<bool>& QuestPauseChanged();

}  // namespace game
