/*
 * Clears places on the interface for as long as a `base::Hold` lives. `HoldRoom` gathers one hold
 * for each wish in a `NeededRoom` and ends them together. Panels and quest pauses are shared
 * between screens through `HeldRoom`, so screens may end in any order and the place returns only
 * with the last of them.
 */
#include "game/play/hud/hud_room.h"

#include <list>

#include "base/data/per_run.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_root.h"
#include "game/play/hud/hud_tween.h"
#include "game/shell/city_covered.h"
#include "game/ui/screens/to_do_list.h"

namespace game {

namespace {

struct HeldRoom {
  std::list<std::string> panels;  // the last is shown
  int questPauses = 0;
  base::Event<bool> questPauseChanged;
};
std::shared_ptr<HeldRoom>& heldRoom() {
  static base::PerRun<std::shared_ptr<HeldRoom>> heldRoom;
  if (!*heldRoom) *heldRoom = std::make_shared<HeldRoom>();
  return *heldRoom;
}

// A hold that outlives its run of the game changes nothing when it ends.
template <class Release>
base::Hold whileItRuns(Release release) {
  // The weak pointer does not keep the old `HeldRoom` alive, so a late release finds nothing to
  // change.
  return base::Hold([run = std::weak_ptr(heldRoom()), release] {
    if (const auto heldRoom = run.lock()) release(*heldRoom);
  });
}

// If A and then B hold a panel, the end of A changes nothing on screen. When B ends first, A's
// panel returns; after the last one, the city's does.
base::Hold showPanel(const std::string& id) {
  const auto panel = heldRoom()->panels.insert(heldRoom()->panels.end(), id);
  HUDPanels::Show(id);
  return whileItRuns([panel](HeldRoom& heldRoom) {
    // Compares addresses, not ids, as two screens may hold the same panel. The iterator stays
    // valid while other entries of the list come and go.
    const bool isShown = &*panel == &heldRoom.panels.back();
    heldRoom.panels.erase(panel);
    if (!isShown) return;
    if (!heldRoom.panels.empty()) return HUDPanels::Show(heldRoom.panels.back());
    if (UIRootViewModel* hud = UIRootViewModel::Instance()) hud->ShowCityPanel();
  });
}

base::Hold pauseQuests() {
  ++heldRoom()->questPauses;
  base::Hold pause = whileItRuns([](HeldRoom& heldRoom) {
    // Pauses overlap: `false` is raised only by the last to end, whereas each new one raises
    // `true`.
    if (--heldRoom.questPauses == 0) heldRoom.questPauseChanged.raise(false);
  });
  heldRoom()->questPauseChanged.raise(true);
  return pause;
}

base::Hold hideQuestCard() {
  UIRootViewModel* hud = UIRootViewModel::Instance();
  if (!hud) return {};
  hud->HideTaskAssistant();
  // The reference turns empty if the view model goes before the hold does.
  return base::Hold([hud = engine::Ref<UIRootViewModel>(hud)] {
    if (hud) hud->ShowTaskAssistant();
  });
}

}  // namespace

bool IsTaskButtonVisible() {
  const std::string panel = HUDPanels::Instance() ? HUDPanels::Instance()->GetTopId() : "";  // holds the button
  return HUDTween::Showing(pieces::kDynamicQuestButton) && !CityCoverHolds().held() && !ToDoList::Busy() &&
         (panel == pieces::kCityPanel || panel == pieces::kProjectPanel);
}

base::Event<bool>& QuestPauseChanged() { return heldRoom()->questPauseChanged; }

base::Hold HoldRoom(const NeededRoom& room) {
  const auto holds = std::make_shared<std::vector<base::Hold>>();
  for (const auto* pieces : {&room.hiddenButtons, &room.alsoHidden}) {
    for (const std::string& id : *pieces) holds->push_back(HUDTween::HoldHidden(id));
  }
  for (const std::string& id : room.shownInstead) holds->push_back(HUDTween::HoldShown(id));
  if (!room.panel.empty()) holds->push_back(showPanel(room.panel));
  if (room.pausesQuests) {
    holds->push_back(pauseQuests());
    holds->push_back(
        HUDTween::HoldHidden(pieces::kDynamicQuestButtonMaster));  // takes the card's place after the last quest
  }
  if (room.hidesQuestCard) holds->push_back(hideQuestCard());
  return base::Hold([holds] { holds->clear(); });
}

}  // namespace game
