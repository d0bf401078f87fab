/*
 * Runs short made-up tutorial lessons in a played city and checks how they start, wait, end and
 * clean up. A test adds steps to a lesson, hands it to the tutorial system and runs frames until a
 * tooltip, a dialog or a completed id appears. Progress is read from the controller in the outer
 * to-do list, the completed ids in the player's save and the step counts that the fixture gathers.
 * Tests that expect the game to react to values set in the save call acceptSave first.
 */
#include <gmock/gmock-matchers.h>

#include "engine/draw/camera.h"
#include "engine/scene/layers.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/rect.h"
#include "game/city/board/gameboard_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/progress/buff_helper.h"
#include "game/play/quests/tutorial/focus_rect.h"
#include "game/play/quests/tutorial/ftue_system.h"
#include "game/play/quests/tutorial/skip_button.h"
#include "game/shell/local_player_info.h"
#include "game/shell/sound.h"
#include "game/shell/statistics.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/screens/to_do_list.h"
#include "game/ui/widgets/tooltip.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/editable.h"
#include "tests/kit/scene/fingers.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

// The references point into city, so city has to be declared first: members are initialised in the
// order of their declaration. For the same reason countedSteps stands before the subscription that
// writes to it. Tests start lesson by calling TryStart, while nextLesson is never started by hand
// and only serves for questions about criteria.
struct Tutorial : testing::Test {
  kit::PlayedCity city;
  FTUESystem& system = *city.root->FTUESystem;
  PlayerBlob& blob = city.root->LocalPlayerInfo->Blob;
  ProtoFTUE lesson, nextLesson;
  std::vector<std::string> countedSteps;
  // Joins the two parts of each "ftue" count: phylum "step" and genus "0" give "step0", and a
  // third step that was skipped gives "skip2". A part that is absent adds nothing.
  base::Subscription countSubscription = CountTracked().on([this](const CountStat& stat) {
    if (stat.counter == "ftue") countedSteps.push_back(stat.phylum.value_or("") + stat.genus.value_or(""));
  });

  // Completion is stored by id, and "ftue_rate_tip" is also a lesson in ProtoDB. A made-up lesson
  // that ends therefore marks that one as done, too. Through spawnsFrom, the second lesson has to
  // wait for the first.
  Tutorial() {
    lesson.id = "ftue_rate_tip", lesson.startState = ProtoFTUEStartState::Any;
    nextLesson.id = "ftue_daily_tip", nextLesson.startState = ProtoFTUEStartState::Any,
    nextLesson.spawnsFrom = lesson.id;
  }
  // Gives every step the same target and text, whatever its type. A test that needs others
  // overwrites them in lesson.actions before TryStart; the index there is the order in which the
  // steps were added.
  void addStep(ProtoFTUE& ftue, const char* type, float seconds = 0) {
    ProtoAction action;
    action.actionType = type, action.durationSeconds = seconds;
    action.locator = "Coins", action.body = "TipRate";
    ftue.actions.push_back(action);
  }
  void until(const std::function<bool()>& isDone, kit::Place place = kit::Place::current()) {
    city.until(isDone, place);
  }
  bool isLessonRunning() const { return ToDoList::OuterInstance().Controller() != nullptr; }
};

TEST_F(Tutorial, CleansUpAndCountsAsDoneWhenSkippedInTheMiddle) {
  addStep(lesson, "LogMessage");
  addStep(lesson, "WaitForDurationSeconds", 0.1f);
  addStep(lesson, "ShowTooltip");  // here the player stops it
  addStep(lesson, "WaitForDurationSeconds", 100);
  addStep(lesson, "HideTooltip");
  addStep(lesson, "LimitInteraction");
  // True means that the lesson must not start now. Here nextLesson is held back by the one it
  // spawns from. At the end of the test the same call gives true for lesson, because that one is
  // completed already.
  EXPECT_TRUE(system.CheckCriteriaAndBucket(nextLesson));
  system.TryStart(lesson);
  until([&] { return Tooltip::Shown() != nullptr; });
  ASSERT_TRUE(isLessonRunning());
  EXPECT_EQ(city.root->TransactionProcessor->GetSuspendStateWithoutWaiting(), SuspendState::Suspended);
  system.SkipActiveFTUE();
  city.stage.frames(10);
  EXPECT_FALSE(Tooltip::Shown());
  // The skip counts two more steps: number 2, which was on the screen, and number 4, which takes
  // the tooltip away. The wait of 100 seconds has to be passed over, as ten frames would not be
  // enough for it, and LimitInteraction must not begin for a lesson that is over.
  EXPECT_EQ(countedSteps, (std::vector<std::string>{"step0", "step1", "skip2", "skip4"}));
  EXPECT_TRUE(blob.CompletedFTUEs.Contains(lesson.id));
  city.stage.frames(10);
  EXPECT_EQ(city.root->TransactionProcessor->GetSuspendStateWithoutWaiting(), SuspendState::NotSuspended);
  EXPECT_TRUE(blob.CompletedFTUEs.Contains(nextLesson.id)) << "the next lesson was waiting for this one";
  EXPECT_TRUE(system.CheckCriteriaAndBucket(lesson));
}

TEST_F(Tutorial, ASkippedLessonLeavesNothingOnTheScreen) {
  for (const char* type : {"macro_begin", "ShowFocusRect", "ShowTooltip"}) addStep(lesson, type);
  system.TryStart(lesson);
  until([] { return Tooltip::Shown() != nullptr; });
  // A reference, not a copy: after the skip it gives the current brightness without another
  // search. This relies on the focus rect outliving the lesson and merely fading out.
  const float& light = FocusRect::Instance()->object().get<engine::OpacityGroup>()->alpha;
  EXPECT_TRUE(light == 1 && FtueSkipButton::Instance());
  system.SkipActiveFTUE();
  city.stage.frames(60);
  EXPECT_FALSE(isLessonRunning());
  EXPECT_EQ(light, 0);
  EXPECT_FALSE(FtueSkipButton::Instance());
}

TEST_F(Tutorial, WhatTheCityEarnsDuringATipIsSaved) {
  addStep(lesson, "ShowTooltip");
  system.TryStart(lesson);
  until([&] { return Tooltip::Shown() != nullptr; });
  // A lone tip must leave the processor running, unlike the longer lesson of the first test.
  // Changes made while it is suspended would not be saved at once.
  EXPECT_EQ(city.root->TransactionProcessor->GetSuspendStateWithoutWaiting(), SuspendState::NotSuspended);
}

TEST_F(Tutorial, MovingTheCityDelaysALesson) {
  addStep(lesson, "WaitForDurationSeconds", 0.3f);
  addStep(lesson, "ShowTooltip");
  addStep(lesson, "HideTooltip");
  system.TryStart(lesson);
  city.stage.frames(6);
  kit::Fingers fingers(city.stage);
  const glm::vec2 position = glm::vec2(engine::screenSize()) * 0.5f;
  fingers.down(position);
  for (int i = 1; i < 60; ++i) {
    fingers.move(position + glm::vec2(4 * i, 0));
    city.stage.frame();
  }
  fingers.up(position);
  until([&] { return Tooltip::Shown() != nullptr; });
  EXPECT_FALSE(blob.CompletedFTUEs.Contains(lesson.id));
  fingers.tap(position);
  until([&] { return blob.CompletedFTUEs.Contains(lesson.id); });
}

TEST_F(Tutorial, ATapOnABrightButtonPressesItAndEndsTheLesson) {
  addStep(lesson, "ShowTooltip");
  lesson.actions[0].locator = "Build";
  addStep(lesson, "HideTooltip");
  addStep(lesson, "WaitForDurationSeconds", 0.3f);  // its light fades out
  system.TryStart(lesson);
  until([&] { return Tooltip::Shown() != nullptr; });
  const engine::Box box = city.find("HUD/Safe/TopBar/Settings")->get<engine::Rect>()->box();
  // The middle is in the button's own space: corners (0, 0) and (80, 40) would give (40, 20). It
  // becomes a world position first, and then a pixel through the camera of the interface.
  const glm::vec3 middle = city.find("HUD/Safe/TopBar/Settings")->transform().toWorld({(box.low + box.high) / 2.0f, 0});
  const glm::vec2 position = engine::Camera::forLayer(engine::Layer::Interface)->worldToScreen(middle);
  kit::Fingers fingers(city.stage);
  fingers.down(position);
  city.stage.frames(3);
  fingers.move(position + glm::vec2(2));  // a finger is never quite still
  fingers.up(position + glm::vec2(2));
  // Both have to be true in the same check. The lesson still has its last wait of 0.3 seconds to
  // finish, so either condition alone could end this too early.
  until([&] { return !isLessonRunning() && city.top() == "SettingsDialog"; });
  EXPECT_TRUE(blob.CompletedFTUEs.Contains(lesson.id)) << "the player has done what the lesson asks for";
}

TEST_F(Tutorial, TheNextLessonWaitsForATappedButton) {
  lesson.startState = nextLesson.startState = ProtoFTUEStartState::Idle;
  addStep(lesson, "ShowFocusRect");  // darkens all buttons
  addStep(lesson, "ShowTooltip");
  addStep(lesson, "HideTooltip");
  addStep(nextLesson, "ShowTooltip");
  EXPECT_TRUE(system.CheckCriteriaAndBucket(nextLesson));
  system.TryStart(lesson);
  until([&] { return Tooltip::Shown() != nullptr; });
  const engine::SceneObject& settings = *city.find("HUD/Safe/TopBar/Settings");
  const glm::vec3 middle = settings.transform().toWorld({settings.get<engine::Rect>()->box().centre(), 0});
  kit::Fingers(city.stage).tap(engine::Camera::forLayer(engine::Layer::Interface)->worldToScreen(middle));
  // The next lesson starts from the idle state as well. One that slipped in between the end of
  // this lesson and the opening of the dialog would keep isLessonRunning true.
  until([&] { return !isLessonRunning() && city.top() == "SettingsDialog"; });
}

// The player has not seen the lesson yet, so the tap is not an answer to it.
TEST_F(Tutorial, AButtonTappedAsALessonBeginsStillWorks) {
  addStep(lesson, "WaitForDurationSeconds");
  lesson.actions[0].durationSeconds = 60;
  system.TryStart(lesson);
  city.stage.frames(5);
  ASSERT_TRUE(isLessonRunning());
  // Changes the very object that TryStart was given, while the lesson runs, and relies on the
  // system reading the new state from it. The lesson is then dropped in favour of the button, but
  // not stored as completed, since its wait of 60 seconds has shown the player nothing.
  lesson.startState = ProtoFTUEStartState::Idle;  // no longer true
  const engine::SceneObject& settings = *city.find("HUD/Safe/TopBar/Settings");
  const glm::vec3 middle = settings.transform().toWorld({settings.get<engine::Rect>()->box().centre(), 0});
  kit::Fingers(city.stage).tap(engine::Camera::forLayer(engine::Layer::Interface)->worldToScreen(middle));
  until([&] { return !isLessonRunning() && city.top() == "SettingsDialog"; });
  EXPECT_FALSE(blob.CompletedFTUEs.Contains(lesson.id)) << "the lesson must come again";
}

TEST_F(Tutorial, EndsWithTheTapThatItAsksFor) {
  addStep(lesson, "LimitInteraction");
  lesson.actions[0].locator = "Settings";
  system.TryStart(lesson);
  city.stage.frames(5);
  ASSERT_TRUE(isLessonRunning());
  const engine::SceneObject& settings = *city.find("HUD/Safe/TopBar/Settings");
  const glm::vec3 middle = settings.transform().toWorld({settings.get<engine::Rect>()->box().centre(), 0});
  int presses = 0;
  const base::Subscription clickSubscription = engine::Button::anyClicked().on([&] { ++presses; });
  kit::Fingers(city.stage).tap(engine::Camera::forLayer(engine::Layer::Interface)->worldToScreen(middle));
  // A fixed number of frames instead of until: the test looks for something that must not happen,
  // so a second press needs time to arrive.
  city.stage.frames(30);
  EXPECT_TRUE(blob.CompletedFTUEs.Contains(lesson.id));
  EXPECT_EQ(presses, 1) << "a second press would close what the first one has opened";
  EXPECT_EQ(city.top(), "SettingsDialog");
}

// The player left without touching the lesson: it must not hide the earnings of the night.
TEST_F(Tutorial, GivesWayToTheChestOfOfflineEarnings) {
  addStep(lesson, "ShowTooltip");
  system.TryStart(lesson);
  city.stage.frames(20);
  ASSERT_TRUE(Tooltip::Shown());
  blob.Flags.Set("offlinecollect", 1);
  CityData& town = *city.root->GameboardModel->City();
  town.AverageCurrencyPerHour.Set("Rep", 10);
  // Five hours are 18000 seconds, and at ten Rep an hour there is something to bank. The rate and
  // the time have to be in the accepted save before BankGoldOffline is called.
  town.LastBankTime.SetValue(base::offsetNow().plusSeconds(-5 * 3600));
  kit::acceptSave(*city.root->TransactionProcessor);
  city.root->GameboardModel->BankGoldOffline();
  until([] { return ToDoList::Instance().Contains("CollectDialog"); });
  EXPECT_FALSE(isLessonRunning());
}

TEST_F(Tutorial, TheTipAboutTheHourlyRateWaitsWhileThePurseIsFull) {
  constexpr int kFrames = 400;  // of a tenth of a second: longer than a player has to be idle
  const ProtoFTUE* tip = city.root->ProtoDB->GetDataByTypeAndId<ProtoFTUE>("ftue_rate_tip");
  blob.Inventory.Set("Coin", BuffHelper::GetMaxGold(*city.root->ProtoDB, blob));
  blob.Flags.Set(tip->flag, 1);
  kit::acceptSave(*city.root->TransactionProcessor);
  // The loop stops as soon as a lesson starts, so a failure shows at once and not after the full
  // 400 * 0.1 = 40 seconds.
  for (int i = 0; i < kFrames && !isLessonRunning(); ++i) city.stage.frame(0.1);
  EXPECT_FALSE(isLessonRunning());
  blob.Inventory.Set("Coin", 1);
  kit::acceptSave(*city.root->TransactionProcessor);
  until([&] { return isLessonRunning(); });
}

TEST_F(Tutorial, IsNotPlayedAgainWhenTheSaveComesFromTheServer) {
  const ProtoFTUE* first = city.root->ProtoDB->GetDataByTypeAndId<ProtoFTUE>("ftue_rate_tip");
  blob.Flags.Set(first->flag, 1);
  kit::acceptSave(*city.root->TransactionProcessor);
  until([&] { return isLessonRunning(); });
  city.skipDialogs();
  ASSERT_TRUE(blob.CompletedFTUEs.Contains(first->id));
  // The list of completed lessons is empty for that moment as well, so a system that looked right
  // then would take the lesson for a new one.
  blob.Deserialize(blob.Serialize());  // all fields are empty for a moment
  city.stage.frames(5);
  EXPECT_FALSE(isLessonRunning());
}

// Steps that no lesson of the game uses yet.
TEST_F(Tutorial, EveryStepDoesWhatItsNameSays) {
  std::vector<std::string> soundIds;
  const base::Subscription audioSubscription =
      AudioRaised().on([&](const AudioRequest& sound) { soundIds.emplace_back(sound.id); });
  for (const char* type :
       {"PlaySoundAction", "StatTrackMilestone", "ShowDialog", "HideDialog", "ShowDialog", "LimitInteraction"})
    addStep(lesson, type);
  // The index follows the list above: 0 plays the sound, 1 is the milestone, 2 and 4 open the same
  // dialog, 3 closes it in between, and 5 limits the input.
  lesson.actions[0].protoId = "Flip", lesson.actions[1].milestone = "lesson";
  lesson.actions[2].protoId = lesson.actions[4].protoId = "LessonSkip";
  lesson.actions[5].locator = "Settings";
  system.TryStart(lesson);
  const auto dialogs = [&] { return city.find("Dialogs")->all<FtueSkipButton>().size(); };
  // Five counts mean that steps 0 to 4 are over. The sixth waits for a tap on Settings, which
  // keeps the lesson open for the checks below.
  city.run([&] { return countedSteps.size() == 5; });
  EXPECT_EQ(soundIds.front(), "Flip");
  EXPECT_EQ(dialogs(), 1u) << "the first dialog must be closed";
  const GameController& running = *ToDoList::OuterInstance().Controller();
  city.stage.frames(2);
  ASSERT_TRUE(running.EnabledUI() && running.EnabledUI()->size() == 1);
  EXPECT_EQ(running.EnabledUI()->front()->name(), "Settings");
  ASSERT_TRUE(FtueSkipButton::Instance());
  FtueSkipButton::Instance()->OnClicked();
  city.run([&] { return !isLessonRunning(); });
  EXPECT_EQ(dialogs(), 0u);
  EXPECT_TRUE(blob.CompletedFTUEs.Contains(lesson.id));
}

TEST_F(Tutorial, SkippingALessonDoesNotTapTheButtonBelow) {
  for (const char* type : {"ShowDialog", "ShowTooltip"}) addStep(lesson, type);
  lesson.actions[0].protoId = "LessonSkip";
  lesson.actions[1].locator = "Settings", lesson.actions[1].body = "TooltipInspect";
  system.TryStart(lesson);
  until([] { return Tooltip::Shown(); });
  city.stage.frames(30);
  const engine::Rect& skip = *FtueSkipButton::Instance()->object().find("Skip")->get<engine::Rect>();
  const glm::vec3 middle = skip.transform().toWorld(glm::vec3(skip.box().centre(), 0));
  kit::Fingers(city.stage).tap(engine::Camera::forLayer(engine::Layer::Interface)->worldToScreen(middle));
  city.run([&] { return !isLessonRunning(); });
  city.stage.frames(30);
  EXPECT_FALSE(ToDoList::Busy()) << "the tap must not reach the settings below";
}

TEST_F(Tutorial, WaitsForWhatItNeeds) {
  addStep(lesson, "LogMessage");
  lesson.job = "ProjectWindowBoxes";
  EXPECT_TRUE(system.CheckCriteriaAndBucket(lesson));
  blob.ProjectScheduleProgress.Set("ScheduleGreen", 1);
  kit::acceptSave(*city.root->TransactionProcessor);
  until([&] { return blob.CompletedFTUEs.Contains(lesson.id); });  // the player has already completed that page

  nextLesson.spawnsFrom = "", nextLesson.startState = ProtoFTUEStartState::Build;
  // From here only startState changes between the three calls, so it alone decides: Build and None
  // hold the lesson back, Any lets it start.
  EXPECT_TRUE(system.CheckCriteriaAndBucket(nextLesson));
  nextLesson.startState = ProtoFTUEStartState::None;
  EXPECT_TRUE(system.CheckCriteriaAndBucket(nextLesson));
  nextLesson.startState = ProtoFTUEStartState::Any;
  EXPECT_FALSE(system.CheckCriteriaAndBucket(nextLesson));
  // The save knows a finished lesson just by its id, so its feature has to come from the content.
  // That is why the entry in ProtoDB is edited, and not the local lesson with the same id.
  auto& completed = *kit::editable<ProtoFTUE>(*city.root->ProtoDB, lesson.id);
  completed.feature = nextLesson.feature = ProtoFTUEFeature(7);
  EXPECT_TRUE(system.CheckCriteriaAndBucket(nextLesson)) << "one lesson per feature is enough";
  completed.feature = ProtoFTUEFeature::None;
}

TEST_F(Tutorial, TellsOfABookOnlyWhileItsFirstPageIsOpen) {
  addStep(lesson, "LogMessage");
  lesson.job = nextLesson.job = "ScheduleGreen";
  nextLesson.spawnsFrom = "";
  system.TryStart(lesson);
  city.stage.frames(60);
  EXPECT_FALSE(blob.CompletedFTUEs.Contains(lesson.id)) << "the player has no leaf yet";
  blob.DiscoveredIds.Add("EPGreen");
  kit::acceptSave(*city.root->TransactionProcessor);
  until([&] { return blob.CompletedFTUEs.Contains(lesson.id); });
  blob.ProjectScheduleProgress.Set("ScheduleGreen", 1);
  // Asks about nextLesson, because lesson is completed by now and would give true for that reason
  // alone.
  EXPECT_TRUE(system.CheckCriteriaAndBucket(nextLesson)) << "the player has already bought from it";
}

TEST_F(Tutorial, WaitsUntilTheCameraHasShownWhatIsNew) {
  addStep(lesson, "LogMessage");
  lesson.startState = ProtoFTUEStartState::Idle;
  base::Hold presentation = city.root->GameboardCameraSystem->Present();
  system.TryStart(lesson);
  city.stage.frames(20 * 60);
  EXPECT_FALSE(blob.CompletedFTUEs.Contains(lesson.id));
  presentation.release();
  until([&] { return blob.CompletedFTUEs.Contains(lesson.id); });
}

// Hundreds of points take days; for a single one the player looks at once.
TEST_F(Tutorial, WaitsOnlyWhileAQuestNeedsAFewPoints) {
  addStep(lesson, "LogMessage");
  lesson.startState = ProtoFTUEStartState::Idle;
  system.TryStart(lesson);
  // The order matters: a completed id stays in the save, so the quest that makes the lesson wait
  // has to come first. For Quest007 waits is true and the id must be absent; for Quest035 it is
  // false and the id must be there.
  for (const auto& [quest, waits] : {std::pair("Quest007", true), std::pair("Quest035", false)}) {
    city.startAt(quest);
    city.stage.frames(30 * 60);
    EXPECT_NE(blob.CompletedFTUEs.Contains(lesson.id), waits) << quest;
  }
}

TEST_F(Tutorial, IsNotNeededForAButtonThatThePlayerHasFound) {
  for (const char* flag : {"dailytasks", "offlinecollect"}) blob.Flags.Set(flag, 1);
  kit::acceptSave(*city.root->TransactionProcessor);
  city.stage.frames(120);
  ASSERT_FALSE(isLessonRunning());
  const engine::SceneObject& tasks = *city.find("HUD/Safe/Daily/Button/Contents/Tasks");
  const glm::vec3 middle = tasks.transform().toWorld({tasks.get<engine::Rect>()->box().centre(), 0});
  kit::Fingers(city.stage).tap(engine::Camera::forLayer(engine::Layer::Interface)->worldToScreen(middle));
  until([&] { return city.top() == "DynamicQuestDialog"; });
  EXPECT_TRUE(blob.CompletedFTUEs.Contains("ftue_daily_tip"));
  EXPECT_FALSE(blob.CompletedFTUEs.Contains("ftue_rate_tip"));
}

TEST_F(Tutorial, IsNotShownWhenItIsSwitchedOff) {
  // The switch is static and outlives this test, so it has to be set back at the end. The check
  // before that is an EXPECT, which goes on after a failure, and so the last line is still
  // reached.
  FTUESystem::SetFTUEDisabled(true);
  addStep(lesson, "ShowTooltip");
  system.TryStart(lesson);
  until([&] { return blob.CompletedFTUEs.Contains(lesson.id); });
  EXPECT_FALSE(Tooltip::Shown());
  FTUESystem::SetFTUEDisabled(false);
}

// Whatever a template lacks, the player must never get stuck.
TEST_F(Tutorial, StepsThatFindNothingPassAtOnce) {
  for (const char* type : {"ShowArrow", "ShowDialog", "ShowFocusRect", "NobodyKnowsThis", "HideArrow", "HideDialog"})
    addStep(lesson, type);
  for (ProtoAction& action : lesson.actions) action.locator = "Nowhere";
  system.TryStart(lesson);
  city.stage.frames(20);
  EXPECT_FALSE(isLessonRunning());
  EXPECT_TRUE(blob.CompletedFTUEs.Contains(lesson.id));
  EXPECT_EQ(countedSteps, (std::vector<std::string>{"step0", "step1", "step2", "step3", "step4", "step5"}))
      << "the player did not skip any of them";
}

// Otherwise the screen stays locked, and nothing the player does from then on is saved.
TEST_F(Tutorial, AStepThatFailsIsPassedOver) {
  for (int i = 0; i < 3; ++i) addStep(lesson, "WaitForDurationSeconds", 0.1f);
  // Throws while the second step is being counted, as genus starts at "0". The error thus arises
  // in the middle of the lesson's own run, with one step before it and one after it.
  const base::Subscription failingSubscription = CountTracked().on([](const CountStat& stat) {
    if (stat.counter == "ftue" && stat.genus == "1") throw base::NoObject("the second step");
  });
  system.TryStart(lesson);
  city.stage.frames(60);
  EXPECT_THAT(city.faults, testing::ElementsAre(testing::HasSubstr(lesson.id)));
  city.faults.clear();
  EXPECT_FALSE(isLessonRunning());
  EXPECT_TRUE(blob.CompletedFTUEs.Contains(lesson.id));
  EXPECT_EQ(city.root->TransactionProcessor->GetSuspendStateWithoutWaiting(), SuspendState::NotSuspended);
}

}  // namespace
}  // namespace game
