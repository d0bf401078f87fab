/*
 * Checks how screens borrow space from the counters. `HoldRoom` hides buttons, shows others in
 * their place, picks a panel and may pause quests, until the hold it returns is released. Holds
 * overlap: the newest decides on the panel, and a hidden button returns only when no hold needs it
 * hidden. The later tests break the usual course, with direct calls of `Show` and `Hide` and with
 * screens that fail, exit or lose their list.
 */
#include "game/play/hud/hud_room.h"

#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_root.h"
#include "game/play/hud/hud_tween.h"
#include "game/ui/screens/to_do_list.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

struct RoomAmongTheCounters : testing::Test {
  kit::PlayedCity city;

  std::string panel() {
    // A frame must pass before the panel on top is read.
    city.stage.frame();
    return HUDPanels::Instance()->GetTopId();
  }
};

TEST_F(RoomAmongTheCounters, IsGivenBackWhenTheLastScreenCloses) {
  const std::string before = panel();
  bool questsWait = false;
  const auto subscription = QuestPauseChanged().on([&](bool questsMustWait) { questsWait = questsMustWait; });
  base::Hold first = HoldRoom({.panel = "InspectPanel", .pausesQuests = true});
  base::Hold second = HoldRoom({.hiddenButtons = {"BuildButton"},
                                .shownInstead = {"VisitBar"},
                                .panel = "_",
                                .pausesQuests = true,
                                .hidesQuestCard = true});
  EXPECT_EQ(panel(), "_");
  EXPECT_TRUE(HUDTween::Showing("VisitBar"));
  EXPECT_FALSE(HUDTween::Showing("QuestCard"));
  // The older hold goes first, so holds need not end in reverse order.
  first.release();
  EXPECT_EQ(panel(), "_") << "the other screen still needs the space";
  EXPECT_TRUE(questsWait);
  EXPECT_FALSE(HUDTween::Showing("BuildButton"));
  EXPECT_TRUE(HUDTween::Showing("StoreButton"));
  first = HoldRoom({.panel = "InspectPanel"});
  first.release();
  EXPECT_EQ(panel(), "_") << "the screen below shows its panel again";
  second.release();
  EXPECT_EQ(panel(), before);
  EXPECT_FALSE(questsWait);
  EXPECT_TRUE(HUDTween::Showing("BuildButton"));
  EXPECT_FALSE(HUDTween::Showing("VisitBar"));
  EXPECT_TRUE(HUDTween::Showing("QuestCard"));
}

// Callers outside use `Hide` and `Show` alone.
TEST_F(RoomAmongTheCounters, FollowsTheLastCallOfShowAndHide) {
  const base::Hold hold = HoldRoom({.hiddenButtons = {"BuildButton"}, .shownInstead = {"VisitBar"}});
  // The hold is still alive, but a direct call made after it wins.
  HUDTween::Show("BuildButton");
  HUDTween::Hide("VisitBar");
  EXPECT_TRUE(HUDTween::Showing("BuildButton"));
  EXPECT_FALSE(HUDTween::Showing("VisitBar"));
}

struct NeedsRoom final : GameController {
  explicit NeedsRoom(bool fails) : fails(fails) {}
  std::string Name() const override { return "NeedsRoom"; }
  int32_t GetPriority() const override { return SUPERMAX; }
  void Enter() override {
    // The room is taken before the failure, so it has to be returned although `Enter` never
    // finished.
    roomHold_ = HoldRoom({});
    if (fails) throw base::NotFound("Its template is missing.");
  }
  const bool fails;
};

TEST_F(RoomAmongTheCounters, AScreenGivesItsRoomBackHoweverItEnds) {
  ToDoList::Instance().Add(std::make_shared<NeedsRoom>(true));
  EXPECT_TRUE(HUDTween::Showing("BuildButton")) << "the screen failed to open";
  EXPECT_EQ(city.faults.size(), 1u);
  city.faults.clear();
  city.stage.frame();

  // The test keeps its own pointer, so the room can't come back through the controller's
  // destructor.
  const auto dialog = std::make_shared<NeedsRoom>(false);  // as a dialog that still slides out
  ToDoList::Instance().Add(dialog);
  EXPECT_FALSE(HUDTween::Showing("BuildButton"));
  dialog->Exit();
  EXPECT_TRUE(HUDTween::Showing("BuildButton"));

  {
    // Declared before the list that refers to it, so it is destroyed after the list.
    BackButtonStack backButtons;
    ToDoList screens(*city.find("HUD"), backButtons);
    screens.Enable();
    screens.Add(dialog);
    EXPECT_FALSE(HUDTween::Showing("BuildButton"));
  }
  EXPECT_TRUE(HUDTween::Showing("BuildButton")) << "the list of screens has ended";
}

}  // namespace
}  // namespace game
