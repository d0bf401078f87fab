// The card of the current quest.
#include "engine/draw/light.h"
#include "engine/scene/frame_time.h"
#include "engine/ui/label.h"
#include "engine/ui/opacity_group.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/planning/build_mode_model.h"
#include "game/play/hud/hud_root.h"
#include "game/play/hud/hud_tween.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/quests/interface_points.h"
#include "game/play/quests/newest_building.h"
#include "game/play/quests/quest_screens.h"
#include "game/play/tools/tool_screens.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/widgets/tooltip.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "tests/game/play/quests/quests.h"
#include "tests/kit/game_server/link.h"

namespace game {
namespace {

// Drives a running city and reads the quest card back: its progress, its place on the screen, its
// state and how it explains itself. A test starts a quest or changes the save, lets frames pass,
// and only then looks, because the card follows the city over several frames. A fixed number of
// frames gives a movement time to end, while until() stops at the first moment that a condition
// holds. Tests of movement first note the x at which the card rests and compare with that later.
struct QuestCards : Quests {
  // The words hang from the card. They must not cover the place that they are about, nor the sign over it.
  static void expectBelowWords(const glm::vec3& place) {
    // Interface y grows upwards here: the place plus 200 units for building and sign must still
    // lie under the corner that the bubble begins with.
    constexpr float kSignHeight = 200;  // with its building
    // The viewport runs from 0 to 1, so 0.5 is the middle: the camera must have brought the place
    // to between 0.48 and 0.52.
    EXPECT_NEAR(UIContext::Instance().CityCamera->worldToViewport(place).x, 0.5f, 0.02f);
    // A failed ASSERT leaves only this helper, not the test that called it. It protects the next
    // line, which uses the tooltip.
    ASSERT_TRUE(Tooltip::Shown());
    const float wordsEnd = Tooltip::Shown()->find("Bubble")->need<engine::Rect>().corners()[0].y;
    EXPECT_LT(CityToInterface(place).y + kSignHeight, wordsEnd);
  }
};

// Those who merge for the third week know how, but not that homes of every level count.
TEST_F(QuestCards, TheCardTeachesABasicOnce) {
  city.skipDialogs();
  const auto explain = [&](const char* quest) {
    card.Show(*db.GetDataByTypeAndId<ProtoQuest>(quest));
    card.Explain();
    city.stage.frames(30);
  };
  explain("Quest003");
  EXPECT_EQ(top(), "DiagramDialog");
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return top().empty(); });
  city.stage.frames(30);
  // The dialog has been gone for 30 frames by now, so the effect behind it must have ended
  // completely, not just begun to fade.
  EXPECT_EQ(engine::globalValues().getFloat(engine::propertyId("_BehindScreen"), 0), 0) << "the city stays pale";
  explain("Quest056");
  EXPECT_EQ(top(), "");
  ASSERT_TRUE(Tooltip::Shown());
  EXPECT_EQ(Tooltip::Shown()->need<TooltipViewModel>().GetBodyLocKey(), "Quest056_explanation");
  Tooltip::Hide();
}

TEST_F(QuestCards, TheCardShowsWhereTheQuestCanBeDone) {
  engine::SceneObject& tower = *city.root->ShownBoard->buildings.GetBuilding({-5, 2});
  tower.find("CoinAnchor")->transform().setLocalPosition({0, 3, 0});
  // The middle depends on the building's size. The stadium at tile (-5, -2) has its middle one
  // tile further each way, at (-4, -1). The fire station at (-4, 2) has it half a tile further, at
  // (-3.5, 2.5). A tile's second number is the world's z.
  const auto explain = [&](const char* quest, const char* building, TileCoordinates tile, const glm::vec3& middle) {
    city.place(tile, building);
    city.startAt(quest);
    city.stage.frames(300);
    card.Explain();
    city.stage.frames(60);
    expectBelowWords(middle);
    Tooltip::Hide();
  };
  explain("Quest034", "BuildingStadiumSoccer", {-5, -2}, {-4, 0, -1});
  const auto signs = engine::World::current().all<GuitarPick>();
  const auto game = std::ranges::find(signs, "MinigameGuitarPick", [](auto* sign) { return sign->object().name(); });
  ASSERT_NE(game, signs.end());
  city.stage.frames(60);
  EXPECT_GT((*game)->RoomScale, 0) << "this is what to tap";
  // The first place is four rows away from the tower, so the tower keeps its full height. Without
  // this check the one at the end could pass for a tower that was flat from the start.
  EXPECT_EQ(tower.transform().localScale().y, 1);
  explain("Quest028", "BuildingFireStation", {-4, 2}, {-3.5f, 0, 2.5f});
  EXPECT_LT(tower.transform().localScale().y, 0.2f) << "it stands in front of the place";
}

TEST_F(QuestCards, TheCardOfAFinishedQuestGivesTheRewardAtOnce) {
  constexpr double kBuildSeconds = 20;
  for (const bool areToolsOpen : {false, true}) {
    city.startAt("Quest008");
    // The bool serves as a coordinate: the second round builds on (-7, 1), since (-7, 0) is taken
    // by the first.
    city.place({-7, areToolsOpen}, "BuildingHomeBasic_0", static_cast<int>(kBuildSeconds));
    if (areToolsOpen) ShowBuildTools();
    reachGoal();
    city.stage.frames(30);
    card.Explain();
    const double askedAt = engine::frameTime().now;
    until([&] { return top() == "AdvisorScene"; });
    // The limit is 20 / 10 = 2 seconds, so the reward cannot have waited for the construction of
    // 20 seconds.
    EXPECT_LT(engine::frameTime().now - askedAt, kBuildSeconds / 10);
    // The scene must be closed before the next round starts the same quest again and waits for the
    // same scene.
    city.skipDialogs();
  }
}

TEST_F(QuestCards, ANewReleaseDoesNotFinishTheQuest) {
  city.stage.frames(60);
  ASSERT_EQ(card.GetProgress(), 0);
  // No frame is run until the definitions are loaded and their values restored. The frames after
  // that show whether the card took the exchange for progress.
  city.root->ProtoDB->Clear();
  ASSERT_TRUE(city.root->ProtoDB->LoadFile(kit::shippedDefinitions()));
  city.root->ProtoDB->RestoreOriginalOverrideValues();  // as after each load, if there are no experiments
  city.stage.frames(60);
  EXPECT_EQ(card.GetProgress(), 0);
  EXPECT_FALSE(card.IsDone());
}

TEST_F(QuestCards, ScreensPushTheCardAsideAndBringItBack) {
  ASSERT_EQ(card.GetState(), State::OPEN);
  city.stage.frames(60);
  const float x = card.GetRootPosition().x;
  card.ForceOffscreen();
  // Pushing aside is not counted: two calls are undone by the single ForceOnscreen below.
  card.ForceOffscreen();
  city.stage.frames(60);
  // Exact equality is meant: the movement must end on its target, not merely near it.
  EXPECT_EQ(card.GetRootPosition().x, x - card.contentOpenX);
  card.ForceOnscreen();
  city.stage.frames(60);
  EXPECT_EQ(card.GetRootPosition().x, x);
  EXPECT_EQ(card.GetState(), State::OPEN);

  UIRootViewModel& hud = *UIRootViewModel::Instance();
  hud.HideTaskAssistant();
  // Unlike the card's own calls, these are counted. After two hides the first show changes
  // nothing, and the second brings the card back.
  hud.HideTaskAssistant();
  hud.ShowTaskAssistant();
  EXPECT_FALSE(HUDTween::Showing("QuestCard")) << "another screen still covers it";
  hud.ShowTaskAssistant();
  EXPECT_TRUE(HUDTween::Showing("QuestCard"));
}

// A merged house may be under the card's place, so the card is hidden for the merge.
TEST_F(QuestCards, TheCardComesBackOnceWhatWasBuiltHasBeenSeen) {
  city.stage.frames(60);
  const float x = card.GetRootPosition().x;
  GameboardModel& board = *city.root->GameboardModel;
  HUDTween::Hide("QuestCard");
  city.root->BuildModeModel->Set(TileCoordinates(board.empty.items().front()),
                                 std::make_shared<TileData>("BuildingRoad_0", 1));
  city.root->BuildModeModel->ApplyPlanning({});
  // The road must first count as unseen. If the card were shown before that, it would have no
  // reason to wait.
  until([&] { return !IsNewestBuildingSeen(city.root->ShownBoard); });
  city.stage.frames(40);
  HUDTween::Show("QuestCard");
  // Five frames are too few for the road to have been seen, which the next line confirms. The card
  // has been asked to return but must still be left of its place.
  city.stage.frames(5);
  EXPECT_FALSE(IsNewestBuildingSeen(city.root->ShownBoard));
  EXPECT_LT(card.GetRootPosition().x, x);
  city.stage.frames(120);
  EXPECT_EQ(card.GetRootPosition().x, x);
}

TEST_F(QuestCards, TheCardWaitsForACelebrationToEnd) {
  city.stage.frames(60);
  const float x = card.GetRootPosition().x;
  card.ForceOffscreen();
  city.stage.frames(60);
  ShowAnnouncement(AnnouncementType::CityPopulationMilestone);
  // The announcement must be pending before the card is called back, or the card could simply
  // return.
  until([] { return IsCelebrationPending(); });
  card.ForceOnscreen();
  city.stage.frames(60);
  // In the test of screens above, 60 frames are enough for the whole way back, so a card that is
  // still left of x is really waiting.
  EXPECT_LT(card.GetRootPosition().x, x);
}

TEST_F(QuestCards, TheCardIsBackBeforeItsBarFills) {
  city.stage.frames(60);
  const float x = card.GetRootPosition().x;
  HUDTween::Hide("QuestCard");  // as tools do
  city.stage.frames(40);
  reachGoal();
  EXPECT_EQ(card.GetProgress(), 0);
  HUDTween::Show("QuestCard");
  // This stops at the first progress seen, so the next line catches a bar that fills while the
  // card is still moving.
  until([&] { return card.GetProgress() > 0; });
  EXPECT_EQ(card.GetRootPosition().x, x);
  until([&] { return card.IsDone(); });
  EXPECT_EQ(top(), "") << "the player must see it before somebody speaks";
}

TEST_F(QuestCards, TheCardCountsWhatTheCityEarnsInAnHour) {
  const auto quests = db.GetDataByType<ProtoQuest>();
  const ProtoQuest& quest = *std::ranges::find(quests, QuestGoalType::COINS_PER_HOUR, &ProtoQuest::goalType);
  city.startAt(quest.id);
  // A fifth of the goal: for a goal of 100 that is 20 an hour and a ratio of 0.2. The tolerance
  // leaves room for rounding.
  city.root->GameboardModel->City()->AverageCurrencyPerHour.Set("Coin", quest.goalAmount / 5);
  until([&] { return std::abs(card.GetProgressRatio() - 0.2f) < 0.01f; });
}

TEST_F(QuestCards, TheCardCountsTheCitysScore) {
  const auto quests = db.GetDataByType<ProtoQuest>();
  city.startAt(std::ranges::find(quests, QuestGoalType::CITY_SCORE, &ProtoQuest::goalType)->id);
  until([&] { return card.GetProgress() > 0; });  // the town has some houses already
}

// Players who come several times a day see such a card more than once.
TEST_F(QuestCards, TheCardCountsTheHoursOfALongConstruction) {
  blob.Storage.Set("BuildingLighthouse", 2);
  city.startAt("Quest041");
  ASSERT_EQ(card.GetCount(), "0/1");
  city.place({-7, 0}, "BuildingLighthouse", 19800);
  city.place({-6, 0}, "BuildingLighthouse", 60000);
  city.place({-5, 0}, "BuildingHomeBasic_0", 7200);
  // Of the two lighthouses the one that is ready first counts: 19800 seconds are 5.5 hours, shown
  // as "5 h". The home would be ready after 2 hours, but it is not what the quest asks for.
  until([&] { return card.GetCount() != "0/1"; });
  EXPECT_EQ(card.GetCount(), "5 h");
  EXPECT_EQ(card.object().find("Count")->get<engine::Label>()->text(), "5 h");
  // 0.725 is 1 - 19800 / 72000, the part already done if the whole construction takes 20 hours.
  EXPECT_NEAR(card.GetProgressRatio(), 0.725, 0.01);
  card.Explain();
  city.stage.frames(60);
  expectBelowWords({-6.5f, 0, 0.5f});  // there it is built
}

}  // namespace
}  // namespace game
