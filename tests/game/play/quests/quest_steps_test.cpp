// Every kind of step in the intros and outros of quests, in a city that is a minute old.
#include "game/play/quests/quest_steps.h"
#include "game/city/planning/tool_box.h"

#include "engine/scene/frame_time.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/planning/build_mode_model.h"
#include "game/city/rates/city_sim_fast.h"
#include "game/play/hud/hud_panels.h"
#include "game/play/hud/hud_root.h"
#include "game/play/quests/quest_card.h"
#include "game/play/quests/quest_hints.h"
#include "game/play/quests/quest_story.h"
#include "game/play/quests/reward_cells.h"
#include "game/shell/local_player_info.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "tests/game/play/quests/shown_hint.h"
#include "tests/kit/screens/empty_screen.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

using enum ProtoQuestSequenceType;
using State = QuestViewModel::State;

// Plays single steps of quests against a real city, without waiting for the story to arrive at
// them. playStep() runs one step for the current quest, as part of an intro or an outro. Some
// steps act at once and are checked directly; others return a pause, whose until() tells whether
// the step is over and whose then() does what follows. The tests ask until() and call then()
// themselves, in that order. The effects are read from the card, the HUD, the camera and the
// board.
struct QuestSteps : testing::Test {
  kit::PlayedCity city;
  QuestStory& story = *QuestStory::Instance();
  const QuestViewModel& card = *QuestViewModel::Instance();
  const UIRootViewModel& hud = *UIRootViewModel::Instance();
  const GameboardCameraSystem& camera = *city.root->GameboardCameraSystem;
  PlayerBlob& blob = city.root->LocalPlayerInfo->Blob;
  // Kept in the fixture so that the text still exists after playStep() has returned and its pause
  // is in use. Each new step replaces it.
  std::string param;

  // Needs a current quest, since the story's one is dereferenced. Without a parameter the step
  // gets an empty text.
  QuestPause playStep(ProtoQuestSequenceType type, QuestPart part, std::string with = "") {
    param = std::move(with);
    return PlayStep(type, {story, *city.root, *story.Current(), param, part});
  }
  void until(const std::function<bool()>& isDone, kit::Place place = kit::Place::current()) {
    city.until(isDone, place);
  }
  // Compares the place that the camera is heading for, so no frames are needed for it to arrive.
  bool looksAt(glm::vec2 tile) { return glm::length(camera.FocusTarget() - tile) < 0.1f; }
};

TEST_F(QuestSteps, ActOnlyInTheIntroOrOutroThatTheyAreFor) {
  // Without a building in storage the steps that block and allow storage would make no visible
  // difference.
  blob.Storage.Set("BuildingPark_0", 1);
  GameboardModel& board = *city.root->GameboardModel;
  board.ActiveCars = [](int32_t) { return 99; };  // all of them have left already
  bool isIntroduced = false, drives = false;
  // The flag stays set once the right house has been asked for, whatever other houses follow.
  const base::Subscription outingSubscription =
      board.OutingWanted.on([&](TileCoordinates home) { drives |= home == TileCoordinates(-7, 2); });
  const base::Subscription storySubscription = story.FirstTimeFlowCompleted.on([&] { isIntroduced = true; });
  const auto tool = [&](ZoneType zone) { return hud.GetZoneStatus(zone); };
  using Tool = UIRootViewModel::ZoneToolStatus;
  // The values are bits: Both is 1 + 2, so isFor can test each part with a single &.
  enum Where { Intro = 1, Outro = 2, Both = 3 };
  // The order of the rows matters, because each one must find its goal not yet reached. So a tool
  // is unlocked before it is locked, and the zoom is set before it is reset. A new row must fit
  // between its neighbours in the same way.
  const struct {
    ProtoQuestSequenceType type;
    Where where;
    std::function<bool()> done;
    const char* param = "";
  } rows[] = {{QUEST_SILENT, Intro, [&] { return card.GetState() == State::SILENT; }},
              {QUEST_ONSCREEN, Intro, [&] { return card.GetState() == State::OPEN; }},
              {QUEST_OFFSCREEN, Outro, [&] { return card.GetState() == State::OFFSCREEN; }},
              {QUEST_COMPLETE, Outro, [&] { return card.GetState() == State::COMPLETE; }},
              {UNLOCK_HOME_ZONE_BUTTON, Both, [&] { return tool(ZoneType::HOME) == Tool::New; }},
              {LOCK_HOME_ZONE_BUTTON, Both, [&] { return tool(ZoneType::HOME) == Tool::Locked; }},
              {UNLOCK_SHOP_ZONE_BUTTON, Both, [&] { return tool(ZoneType::SHOP) == Tool::New; }},
              {LOCK_SHOP_ZONE_BUTTON, Both, [&] { return tool(ZoneType::SHOP) == Tool::Locked; }},
              {BLOCK_STORAGE, Both, [&] { return !hud.HasStorageBuilding(); }},
              {ALLOW_STORAGE, Both, [&] { return hud.HasStorageBuilding(); }},
              {LOCK_CAMERA, Both, [&] { return story.IsCameraLockedByStep(); }},
              {UNLOCK_CAMERA, Outro, [&] { return !story.IsCameraLockedByStep(); }},
              {ZOOM_CAMERA, Both, [&] { return camera.ExtraZoomTarget() == 0.25f; }},
              {RESET_ZOOM, Outro, [&] { return camera.ExtraZoomTarget() == 0; }},
              {FOCUS_TILE, Both,
               [&] {
                 return looksAt({-3, 4});
               },
               "CameraFocusMeadow"},
              {RESET_CAMERA, Outro,
               [&] {
                 return looksAt({-5, 1});
               }},
              {RECALCULATE, Outro, [&] { return city.root->CitySimFast->Simulating(); }},
              {BLOCK_YELLOW_EP, Outro, [&] { return city.root->GameboardModel->WithheldItem == "EPYellow"; }},
              {ALLOW_YELLOW_EP, Outro, [&] { return city.root->GameboardModel->WithheldItem.empty(); }},
              {BLOCK_HINTS, Both, [&] { return story.AreHintsBlocked(); }},
              {ALLOW_HINTS, Both, [&] { return !story.AreHintsBlocked(); }},
              {FTUE_COMPLETE, Both, [&] { return isIntroduced; }},
              {TRIGGER_OUTING, Intro, [&] { return drives; }, "QuestFirstCar"},
              {ENSURE_HOME_CUPCAKE, Intro,
               [&] { return city.root->GameboardModel->GhostTileList().contains(TileCoordinates(-4, 0).index); },
               "QuestHomeRight"}};
  // A new city is still calculating. That would make the RECALCULATE row look finished before its
  // step had run.
  until([&] { return !city.root->CitySimFast->Simulating(); });
  for (const auto& row : rows) {
    SCOPED_TRACE(base::nameOf(row.type));
    EXPECT_FALSE(row.done()) << "the previous step has already completed it";
    const auto isFor = [&](QuestPart part) { return row.where & (part == QuestPart::Intro ? Intro : Outro); };
    // First the step is played in the part that it is not for, where it must do nothing. Only then
    // comes the right part. A row for both parts skips this loop.
    for (const QuestPart part : {QuestPart::Intro, QuestPart::Outro}) {
      if (isFor(part)) continue;
      playStep(row.type, part, row.param);
      EXPECT_FALSE(row.done()) << NameOf(part);
    }
    for (const QuestPart part : {QuestPart::Intro, QuestPart::Outro}) {
      // A row for both parts is played twice, so the step must also bear being repeated.
      if (isFor(part)) playStep(row.type, part, row.param);
    }
    EXPECT_TRUE(row.done());
  }
}

TEST_F(QuestSteps, WhatAQuestLocksStaysLockedAfterARestart) {
  blob.Storage.Set("BuildingPark_0", 1);
  // The two locks are independent: after Quest001 only the item is withheld, after Quest005
  // storage is locked as well, and from Quest006 on both are free.
  const struct {
    const char* done;
    bool hasSuns, hasStorage;
  } rows[] = {
      {"Quest001", false, true}, {"Quest005", false, false}, {"Quest006", true, true}, {"Quest060", true, true}};
  for (const auto& row : rows) {
    SCOPED_TRACE(row.done);
    blob.CompletedQuest.SetValue(row.done);
    // Everything is opened first, so whatever is locked afterwards must come from Begin(), which
    // has only the completed quest to go by.
    city.root->GameboardModel->WithheldItem.clear();  // as in a new game
    city.root->ToolBox->SetBlockStorage(false);
    story.Begin();
    EXPECT_EQ(city.root->GameboardModel->WithheldItem.empty(), row.hasSuns);
    EXPECT_EQ(hud.HasStorageBuilding(), row.hasStorage);
  }
}

// The city is shown before the server's save arrives, which may be further: the quests in between are not told.
TEST_F(QuestSteps, WhatWasOpenedOnAnotherPhoneIsOpenHere) {
  blob.CompletedQuest.SetValue("Quest001");
  // The lock must be in place before the save jumps ahead, or its absence at the end would mean
  // nothing.
  until([&] { return !city.root->GameboardModel->WithheldItem.empty(); });
  city.skipDialogs();
  // Begin() is not called here: the running story itself must notice the jump and open what the
  // skipped steps would have opened.
  blob.CompletedQuest.SetValue("Quest006");
  until([&] { return city.root->GameboardModel->WithheldItem.empty(); });  // the next quest needs these items
}

// No step waits for ever: if its goal is already reached, it ends.
TEST_F(QuestSteps, WaitForThePlayer) {
  BuildModeModel& plan = *city.root->BuildModeModel;
  // The parameter is the number of taps: after the first of two the pause goes on, after the
  // second it ends.
  const QuestPause taps = playStep(TAP_BUILD, QuestPart::Intro, "2");
  plan.OnBuildTap.raise();
  EXPECT_FALSE(taps.until());
  plan.OnBuildTap.raise();
  EXPECT_TRUE(taps.until());
  const QuestPause stroke = playStep(TAP_BUILD, QuestPart::Intro, "1");
  // The stroke comes before the tap, and then even the one tap that was asked for is not enough.
  plan.OnBuildScribble.raise();
  plan.OnBuildTap.raise();
  EXPECT_FALSE(stroke.until()) << "taps no longer count after a stroke";

  // These two are opposites. Both ask for the present state each time, so opening the screen named
  // "Merge" ends one and resumes the other.
  const QuestPause idle = playStep(WAIT_FOR_IDLE, QuestPart::Outro),
                   carrying = playStep(WAIT_UNTIL_MERGE_CONTROLLER, QuestPart::Intro);
  EXPECT_TRUE(idle.until());
  EXPECT_FALSE(carrying.until());
  const auto hand = std::make_shared<kit::EmptyScreen>("Merge");
  ToDoList::Instance().Add(hand);
  EXPECT_FALSE(idle.until());
  EXPECT_TRUE(carrying.until());
  hand->Exit();

  const QuestPause merging = playStep(WAIT_FOR_MERGE_UNLOCKED, QuestPart::Intro);
  EXPECT_FALSE(merging.until());
  blob.CompletedQuest.SetValue("Quest002");
  EXPECT_TRUE(merging.until());
  // The stroke's pause was still open above. It ends because the quest that it belonged to is no
  // longer the current one, so a step cannot hold up the story for good.
  EXPECT_TRUE(stroke.until()) << "the next quest is already waiting";
}

TEST_F(QuestSteps, TakingAToolEndsACloseUp) {
  // The step's number is the zoom to reach, not the amount to add: from 0.3 an extra zoom of 1
  // leads to 1.3.
  city.root->GameboardCameraSystem->Zoom.SetValue(0.3f);
  const QuestPause closeUp = playStep(ZOOM_CAMERA, QuestPart::Outro, "1.3");
  EXPECT_FLOAT_EQ(camera.ExtraZoomTarget(), 1) << "a player who sees the whole town must get as close";
  EXPECT_FALSE(closeUp.until());
  const auto tools = std::make_shared<kit::EmptyScreen>("BuildAll");
  ToDoList::Instance().Add(tools);
  // until() must be true before then() is called. Here the open tools end the pause early, and
  // then() sees them and takes the zoom back.
  ASSERT_TRUE(closeUp.until());
  closeUp.then();
  EXPECT_EQ(camera.ExtraZoomTarget(), 0) << "the player could not see where to build";
  tools->Exit();

  const QuestPause undisturbed = playStep(ZOOM_CAMERA, QuestPart::Outro, "1.3");
  // With no screen in the way the pause ends by itself, and then() leaves the zoom as it is.
  until(undisturbed.until);
  undisturbed.then();
  EXPECT_FLOAT_EQ(camera.ExtraZoomTarget(), 1) << "it stays until a later step";
  // Resetting the camera takes back the extra zoom too, not only the place.
  playStep(RESET_CAMERA, QuestPart::Outro);
  EXPECT_EQ(camera.ExtraZoomTarget(), 0);
}

TEST_F(QuestSteps, TheCameraFollowsACarOfThatHouse) {
  blob.Flags.Set("cars", 1);
  // There must be cars under way, or the step would find none to follow.
  city.root->GameboardModel->TriggerOutings();
  const QuestPause found = playStep(FOLLOW_CAR, QuestPart::Intro, "QuestFirstCar");
  // Finding a car of that house may take a while. The camera is attached only by then(), not by
  // the step itself.
  until(found.until);
  found.then();
  ASSERT_TRUE(camera.followTransform);
  EXPECT_EQ(camera.ExtraZoomTarget(), 0.25f);
  // The same step without a house means the opposite: it lets go of the car and resets the zoom.
  const QuestPause ending = playStep(FOLLOW_CAR, QuestPart::Intro);
  until(ending.until);
  ending.then();
  EXPECT_FALSE(camera.followTransform);
  EXPECT_EQ(camera.ExtraZoomTarget(), 0);

  const QuestPause noHouse = playStep(FOLLOW_CAR, QuestPart::Intro, "CameraFocusMeadow");
  const double from = engine::frameTime().now;
  until(noHouse.until);
  // The step gives up after 5 seconds so that the story can go on. Its then() must cope with
  // having found no car.
  EXPECT_NEAR(engine::frameTime().now - from, 5, 0.1) << "there is no house to follow";
  noHouse.then();
  EXPECT_FALSE(camera.followTransform);
}

TEST_F(QuestSteps, AdvisorsSpeakAboveTheOpenPanel) {
  const auto top = [] { return HUDPanels::Instance()->GetTopId(); };
  const auto show = [&](const char* panel) {
    HUDPanels::Show(panel);
    city.stage.frames(2);
  };
  // Which speech panel opens depends on what is open below it. Over storage an advisor speaks only
  // in an intro, and the inspect panel is not covered in either part.
  const struct {
    const char *below, *intro, *outro;
  } rows[] = {{"CityPanel", "AdvisorPopPanel", "AdvisorPopPanel"},
              {"ProjectPanel", "AdvisorPopPanel", "AdvisorPopPanel"},
              {"BuildTip", "AdvisorPopPanelBuild", "AdvisorPopPanelBuild"},
              {"Storage", "AdvisorPopPanelStorage", "Storage"},
              {"InspectPanel", "InspectPanel", "InspectPanel"}};
  for (const auto& row : rows) {
    for (const QuestPart part : {QuestPart::Intro, QuestPart::Outro}) {
      const bool isIntro = part == QuestPart::Intro;
      SCOPED_TRACE(std::string(row.below) + " " + NameOf(part));
      show(row.below);
      playStep(ADVISOR_POP_OPEN, part, isIntro ? "Quest003_hold" : "");
      city.stage.frames(2);
      EXPECT_EQ(top(), isIntro ? row.intro : row.outro);
    }
  }
  // While this screen is open, closing the speech brings back the panel that was below it. The
  // second half repeats that for storage without the screen, and then storage stays closed.
  const auto hand = std::make_shared<kit::EmptyScreen>("Merge");
  ToDoList::Instance().Add(hand);
  const struct {
    const char *speech, *after;
  } ends[] = {
      {"AdvisorPopPanel", "CityPanel"}, {"AdvisorPopPanelBuild", "BuildTip"}, {"AdvisorPopPanelStorage", "Storage"}};
  for (const auto& end : ends) {
    show(end.speech);
    playStep(ADVISOR_POP_CLOSE, QuestPart::Intro);
    city.stage.frames(2);
    EXPECT_EQ(top(), end.after);
  }
  hand->Exit();
  show("AdvisorPopPanelStorage");
  playStep(ADVISOR_POP_CLOSE, QuestPart::Intro);
  city.stage.frames(2);
  EXPECT_NE(top(), "Storage") << "the player has closed it";
}

TEST_F(QuestSteps, AnnouncementsHaveTheirOwnScreen) {
  for (const QuestPart part : {QuestPart::Intro, QuestPart::Outro}) {
    const QuestPause pause = playStep(ANNOUNCE, part, "buff_shops_1");
    // The screen opens some frames after the step, so its name can be read only once the list is
    // busy.
    until([] { return ToDoList::Busy(); });
    EXPECT_EQ(ToDoList::Instance().Controller()->Name(), "ProjectCompleteDialog");
    city.stage.frames(2);
    // The same announcement is shown in both parts, but only the outro grants something, so only
    // there is a cell with room for shops.
    EXPECT_EQ(city.find("Dialogs")->below<QuestRewardCellZone>() != nullptr, part == QuestPart::Outro)
        << "only then there is room for more shops";
    EXPECT_FALSE(pause.until());
    ToDoList::Instance().Controller()->OnBackButton();
    // Closing the dialog is what ends the pause, which would otherwise hold the story at this
    // step.
    until(pause.until);
  }
}

// Once frozen, the hints stay those of the quest at that moment.
TEST_F(QuestSteps, HintsMayStayWithAQuestThatHasEnded) {
  // Asks for the hints anew each time. Otherwise a gesture left over from earlier could be
  // mistaken for one that is still wanted.
  const auto showsHint = [&](const char* gesture) {
    QuestHints::Instance()->SetHints();
    city.stage.frames(10);
    return isHintShown(city, gesture);
  };
  ASSERT_TRUE(showsHint("show_build"));
  // A thaw with nothing frozen must not count. If it went to -1, the two freezes would make only
  // 1, and the first thaw below would already release the hints.
  playStep(THAW_HINTS, QuestPart::Outro);  // from an outro that is told after a restart
  playStep(FREEZE_HINTS, QuestPart::Intro);
  // Freezes are counted: after two of them the first thaw changes nothing, and the second lets the
  // hints of the new quest in.
  playStep(FREEZE_HINTS, QuestPart::Intro);
  // The save moves far ahead, so hints that were not frozen would now be those of another quest.
  blob.CompletedQuest.SetValue("Quest007");
  city.stage.frames(3);
  city.skipDialogs();
  EXPECT_TRUE(showsHint("show_build"));
  playStep(THAW_HINTS, QuestPart::Intro);
  EXPECT_TRUE(showsHint("show_build"));
  playStep(THAW_HINTS, QuestPart::Intro);
  EXPECT_FALSE(showsHint("show_build"));
}

}  // namespace
}  // namespace game
