// How the rewards of a quest arrive: coins, land, a balloon.
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/scene/frame_time.h"
#include "engine/ui/label.h"
#include "engine/ui/widgets/button.h"
#include "game/city/city_systems.h"
#include "game/city/critters/critter_system.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/save/reward_surplus.h"
#include "game/play/critters/balloon.h"
#include "game/play/quests/quest_screens.h"
#include "game/play/quests/reward_cells.h"
#include "game/play/tools/tool_screens.h"
#include "game/transactions/actions/collect_city_currency.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/doober_worker.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/out_of_currency.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "tests/game/play/quests/quests.h"
#include "tests/kit/scene/fingers.h"

namespace game {
namespace {

// Follows rewards from the moment a goal is reached to the place where they end up: the purse, a
// roof, the build button or new land. The save has a reward at once, while dialogs, flights and
// the visible counter need many frames, so the tests compare the two along the way. The usual
// order is reachGoal(), the advisor's scene, the back button, and then the flight. For a balloon,
// the routine that is returned runs as long as the camera attends to it.
struct QuestRewards : Quests {
  // Adds up the coins of the quest that is current now. Call it before reachGoal(), since
  // afterwards the next quest is current and the sum would be that of the wrong one.
  int32_t coinsOfQuest() const {
    int32_t coins = 0;
    for (const ProtoQuestReward& reward : QuestHelper::GetQuest(blob, db)->Rewards) coins += reward.coinAmount;
    return coins;
  }
  // Dialogs are skipped first because an open screen ends the camera's flight. The caller keeps
  // the routine to see how long that flight lasts.
  engine::RoutineRef sendBalloon() {
    blob.Flags.Set("camera", 1);
    city.skipDialogs();
    ProtoQuestReward gift;
    gift.sideEffect = ProtoQuestRewardEffect::TRIGGER_BALLOON;
    return story.PresentGift(gift);
  }
};

TEST_F(QuestRewards, GiftsAreSeenWhenTheyLandAndTheNextQuestFollows) {
  reachGoal();
  city.skipDialogs();
  ASSERT_EQ(QuestHelper::GetQuest(blob, db)->id, "Quest002");
  const int32_t gift = coinsOfQuest();
  ASSERT_GT(gift, 0);
  EXPECT_EQ(card.GetState(), State::OPEN);
  city.stage.frames(60);  // until it is there
  // The counter is read after the coins of the first quest have arrived; otherwise they would be
  // mistaken for those of the second.
  const int32_t before = coins.Value();
  reachGoal();
  // The save already has the coins, while the counter on the next line still shows the old sum.
  // The gap between them is what the flying coins will fill.
  EXPECT_EQ(blob.Inventory["Coin"], before + gift);
  EXPECT_EQ(coins.Value(), before) << "the reward has not arrived yet";
  EXPECT_EQ(card.GetProgress(), card.GetGoal());
  until([&] { return top() == "AdvisorScene"; });
  ToDoList::Instance().Controller()->OnBackButton();
  // The order matters: the card is complete only after the dialog has been closed, and the counter
  // rises after that.
  until([&] { return card.GetState() == State::COMPLETE; });
  until([&] { return coins.Value() == before + gift; });
  city.skipDialogs();
  EXPECT_EQ(card.GetDirectiveKey(), "Quest003_directive");
}

TEST_F(QuestRewards, LandOpensAfterAnAdvisorHasAnnouncedIt) {
  city.startAt("Quest010");
  const GameboardViewEmpty& land = city.root->ShownBoard->land;
  ASSERT_FALSE(land.IsFlipping());
  reachGoal();
  until([&] { return top() == "AdvisorScene"; });
  // Far longer than the dialog needs to appear, so the land is held back by the open dialog and
  // not by a delay.
  city.stage.frames(600);
  EXPECT_TRUE(land.IsFlipping()) << "the land must wait until the player goes to see it";
  ToDoList::Instance().Controller()->OnBackButton();
  until([] { return Flyoff::IsShowing("meadow_name"); });
  EXPECT_TRUE(city.root->GameboardCameraSystem->IsPresenting()) << "the camera must go there";
  until([&] { return !land.IsFlipping(); });
}

// The player opened the build tools as soon as the last dialog was over.
TEST_F(QuestRewards, TheCameraStaysWithAPlayerWhoBuildsWhenNewLandOpens) {
  city.startAt("Quest010");
  const GameboardCameraSystem& camera = *city.root->GameboardCameraSystem;
  reachGoal();
  until([&] { return top() == "AdvisorScene"; });
  ToDoList::Instance().Controller()->OnBackButton();
  // The tools are opened in the short time between the closed dialog and the flight of the camera
  // to the new land.
  until([&] { return top().empty(); });
  ShowBuildTools();
  city.stage.frames(60);
  // If the tools were not open, a camera at rest would prove nothing.
  ASSERT_FALSE(top().empty());
  const glm::vec2 looksAt = camera.FocusTarget();
  city.stage.frames(600);
  // Exact equality, since even a small move would shift the tiles under the player's finger.
  EXPECT_EQ(camera.FocusTarget(), looksAt);
  EXPECT_FALSE(city.root->ShownBoard->land.IsFlipping()) << "the player can already build there";
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return camera.FocusTarget() != looksAt; });  // the camera must now show the place
}

TEST_F(QuestRewards, ABalloonDoesNotMoveTheCityBackUnderThePlayersFinger) {
  const engine::RoutineRef routine = sendBalloon();
  GameboardCameraSystem& camera = *city.root->GameboardCameraSystem;
  const glm::vec2 before = camera.FocusPoint.Value();
  city.stage.frames(30);
  ASSERT_TRUE(routine.running());
  // The flight must have begun, or there would be no way back that the drag could cancel.
  ASSERT_NE(camera.FocusPoint.Value(), before);
  const glm::vec2 middle = glm::vec2(engine::screenSize()) * 0.5f;
  kit::Fingers(city.stage).drag(middle, middle + glm::vec2(120, 90), 20);
  city.stage.frames(60);
  // Noted 60 frames after the finger has left, so that a glide after the drag is not taken for the
  // camera's return.
  const glm::vec2 draggedTo = camera.FocusPoint.Value();
  // Long enough for the camera to have flown back if the drag had not cancelled it.
  city.stage.frames(400);
  EXPECT_LT(glm::distance(camera.FocusPoint.Value(), draggedTo), 0.5f);
}

TEST_F(QuestRewards, TheCameraComesBackFromABalloonThatNobodyTaps) {
  const GameboardCameraSystem& camera = *city.root->GameboardCameraSystem;
  // Read before the balloon is sent, since this is the place that the camera must return to.
  const glm::vec2 before = camera.FocusPoint.Value();
  const engine::RoutineRef routine = sendBalloon();
  city.until([&] { return !routine.running(); });
  EXPECT_LT(glm::distance(camera.FocusPoint.Value(), before), 0.1f);
}

TEST_F(QuestRewards, TheCameraStaysUntilTheCoinsOfABalloonHaveBeenSeen) {
  const engine::RoutineRef routine = sendBalloon();
  const double start = engine::frameTime().now;
  // Seconds count from the start, not from the call: wait(4) and then wait(7.3) end 7.3 seconds
  // after the balloon was sent, not 11.3.
  const auto wait = [&](double seconds) {
    while (engine::frameTime().now < start + seconds) city.stage.frame();
  };
  wait(4);
  auto* balloon = city.root->Systems->CritterSystem->View()->ActiveBalloon()->object().get<HotAirBalloon>();
  // Several taps may be needed, so it is tapped in each frame. The loop also ends with the
  // routine, and the check below then fails instead of the test hanging.
  while (!balloon->HasPopped() && routine.running()) {
    balloon->OnPointerClicked();
    city.stage.frame();
  }
  ASSERT_TRUE(routine.running());
  wait(7.3);  // from a balloon that nobody taps it has returned by then
  EXPECT_TRUE(routine.running());
}

TEST_F(QuestRewards, AScreenEndsTheCamerasFlightBesideABalloon) {
  const engine::RoutineRef routine = sendBalloon();
  const GameboardCameraSystem& camera = *city.root->GameboardCameraSystem;
  city.stage.frames(30);
  ASSERT_TRUE(routine.running());
  // Not free and presenting are asked separately: the first keeps other movements away, the second
  // holds back lessons.
  EXPECT_FALSE(camera.IsFree());
  EXPECT_TRUE(camera.IsPresenting()) << "no lesson may begin";
  // Any screen would do as long as it opens by itself while the camera is still with the balloon.
  ShowOutOfCurrency(1);
  city.stage.frames(30);
  EXPECT_FALSE(routine.running());
  EXPECT_TRUE(camera.IsFree());
}

TEST_F(QuestRewards, AdvisorsWaitForABalloonThatCanBeTapped) {
  const engine::RoutineRef routine = sendBalloon();
  city.stage.frames(120);
  ASSERT_TRUE(routine.running());
  reachGoal();
  // The goal has been reached, but for 460 frames nobody may speak, as a dialog would cover a
  // balloon that can still be tapped.
  city.stage.frames(460);
  EXPECT_EQ(top(), "");
  until([&] { return top() != ""; });  // the story must continue
}

TEST_F(QuestRewards, AdvisorsWaitForABalloonsCoins) {
  const engine::RoutineRef routine = sendBalloon();
  // The camera has gone back, but the balloon is still in the city and can be tapped. Only its
  // coins can now hold the advisors back.
  until([&] { return !routine.running(); });
  reachGoal();
  city.stage.frames(120);
  auto* balloon = city.root->Systems->CritterSystem->View()->ActiveBalloon()->object().get<HotAirBalloon>();
  // At most 60 taps, ten frames apart, so that a balloon that does not pop leads to a failed check
  // and not to an endless loop.
  for (int tap = 0; tap < 60 && !balloon->HasPopped(); ++tap) {
    balloon->OnPointerClicked();
    city.stage.frames(10);
  }
  ASSERT_TRUE(balloon->HasPopped());
  city.stage.frames(140);
  EXPECT_EQ(top(), "");
  until([&] { return top() != ""; });  // the story must continue
}

TEST_F(QuestRewards, AdvisorsWaitWhileCoinsFlyToThePurse) {
  city.skipDialogs();
  // The callback names the object that each kind of winnings starts from, here the card.
  std::make_shared<DooberWorker>(*city.root->Systems, DooberWorker::Winnings{{"Coin", 200}})
      ->FlyWithoutCounting([&](const std::string&) { return &card.object(); });
  reachGoal();
  // The coins must still be on their way when the goal is reached. At the first moment that the
  // advisor is on top, none may be left.
  ASSERT_TRUE(Flyoff::IsAnyUnread());
  until([&] { return top() == "AdvisorScene"; });
  EXPECT_FALSE(Flyoff::IsAnyUnread());
}

TEST_F(QuestRewards, RewardsFlyFromTheClosingDialogToWhereTheyAreUsed) {
  const auto placeOf = [](const engine::SceneObject& object) { return glm::vec2(object.transform().position()); };
  ShowAdvisorScene(*db.GetDataByTypeAndId<ProtoQuest>("Quest004"), "outro");  // coins, and one more shop
  city.stage.frames(60);
  // The references outlive the dialog: once the object is destroyed they become empty, which the
  // checks below rely on.
  const engine::Ref<engine::SceneObject> sheet(city.stage.app->world().find("Done/Sheet"));
  ASSERT_TRUE(sheet);
  const engine::Ref<engine::SceneObject> shop(&sheet->below<QuestRewardCellZone>()->object());
  // The places are noted while the sheet stands still, because it sinks and disappears after the
  // back button.
  const glm::vec2 coins = placeOf(sheet->below<QuestRewardCellItem>()->object());
  const float stood = placeOf(*sheet).y;
  ToDoList::Instance().Controller()->OnBackButton();
  city.stage.frames(8);
  ASSERT_TRUE(sheet);
  EXPECT_LT(placeOf(*sheet).y, stood - 20);
  until([&] { return top().empty(); });
  // The coins must start exactly where their cell was on the sheet, so the card's anchor has been
  // moved there.
  EXPECT_LT(glm::distance(placeOf(*card.DooberAnchor), coins), 1);
  // Infinity makes the test fail if the shop is never seen in flight. Otherwise the last distance
  // before it vanishes is kept, and that must be close to the build button.
  float left = INFINITY;
  until([&] {
    if (shop && shop->active()) left = glm::distance(placeOf(*shop), placeOf(*UIContext::Instance().BuildButton));
    return !shop || !shop->active();
  });
  EXPECT_LT(left, 30);
}

TEST_F(QuestRewards, ABuildingFliesToTheToolsIfNoAdvisorHandsItOver) {
  auto& quest = *kit::editable<ProtoQuest>(db, "Quest001");
  // The whole quest is copied because both outro and rewards are replaced in the shared
  // definitions. The last line puts it back.
  const ProtoQuest original = quest;
  // With this single step in the outro no advisor appears, so the building has no sheet to fly
  // from.
  quest.Outro = {{ProtoQuestSequenceType::QUEST_COMPLETE, "", 0, {}}};
  quest.Rewards = {{.coinAmount = 20}, {.buildingId = "BuildingPark_0", .buildingAmount = 1}};
  reachGoal();
  const engine::SceneObject& flying = *UIContext::Instance().DooberRoot;
  std::string building;
  until([&] {
    // The cell exists only during the flight. Its building is therefore noted inside the
    // condition, in the first frame that shows it.
    if (const auto* cell = flying.below<QuestRewardCellBuilding>()) building = cell->GetBuilding();
    return !building.empty();
  });
  EXPECT_EQ(building, "BuildingPark_0");
  quest = original;
}

// The city begins with four homes and a shop; the first quest allows six and two.
TEST_F(QuestRewards, RoomForBuildingsLeavesOutThoseThatStandAlready) {
  reachGoal();
  until([&] { return top() == "AdvisorScene"; });
  std::vector<int32_t> amounts;
  city.stage.app->world()
      .find("Done/Sheet")
      ->each<QuestRewardCellZone>([&](auto& cell) { amounts.push_back(cell.GetAmount()); }, engine::Search::Active);
  // Homes come first: 6 allowed minus 4 standing gives 2. For shops, 2 minus 1 gives 1.
  EXPECT_EQ(amounts, (std::vector<int32_t>{2, 1}));
}

TEST_F(QuestRewards, TheCardPromisesMoreOfficesEvenIfThatDoublesThem) {
  city.startAt("Quest020");
  std::vector<int32_t> amounts;
  card.RewardAnchor->each<QuestRewardCellZone>([&](auto& cell) { amounts.push_back(cell.GetAmount()); },
                                               engine::Search::Active);
  // Comparing the whole list also checks that there is one cell and not two with one office each.
  EXPECT_EQ(amounts, (std::vector<int32_t>{2}));
}

TEST_F(QuestRewards, GiftsOfQuestsThatEndTogetherFitOnTheSheet) {
  // This is a copy, so the additions below leave the definitions alone and nothing has to be put
  // back.
  ProtoQuest quest = *db.GetDataByTypeAndId<ProtoQuest>("Quest063");  // coins, purse, and twice room for offices
  // Most rewards have no buff, hence the check before its room is asked for. The reward found is
  // copied: push_back may move the list, and a reference into it would then be invalid.
  const auto purse = *std::ranges::find_if(quest.Rewards, [&](const ProtoQuestReward& reward) {
    const auto* buff = db.GetDataByTypeAndId<ProtoBuff>(reward.buffId);
    return buff && AddedPurseRoom(*buff) > 0;
  });
  quest.Rewards.push_back(purse);  // one sum for both
  quest.Rewards.push_back({.buildingId = "BuildingPark_0", .buildingAmount = 1});
  ShowAdvisorScene(quest, "outro");
  city.stage.frames(60);
  engine::SceneObject* sheet = city.stage.app->world().find("Done/Sheet");
  ASSERT_TRUE(sheet);
  EXPECT_EQ(sheet->below<QuestRewardCellBuilding>()->object().find("Amount")->get<engine::Label>()->text(),
            "Small park");
  std::set<std::string> kinds;
  // insert() reports false for an icon that is already there, so two rewards of the same kind must
  // share a cell.
  sheet->each<QuestRewardCellZone>([&](auto& cell) { EXPECT_TRUE(kinds.insert(cell.GetIcon()).second); },
                                   engine::Search::Active);
  EXPECT_EQ(kinds.size(), 2u);
  int sums = 0;
  sheet->each<QuestRewardCellItem>([&](auto&) { ++sums; }, engine::Search::Active);
  // The purse reward is in the list twice but may take only one cell, so with the coins there are
  // two.
  EXPECT_EQ(sums, 2) << "coins, and room in the purse";
  sheet->each<FlyingGift>(
      [&](auto& gift) {
        // All corners are checked, since a gift whose middle is on the sheet can still stick out
        // at the edge.
        for (const glm::vec3& corner : gift.object().template get<engine::Rect>()->corners())
          EXPECT_TRUE(sheet->get<engine::Rect>()->contains(corner)) << gift.object().name();
      },
      engine::Search::Active);
}

// On a narrow screen there is room on only one side of the path.
TEST_F(QuestRewards, CoinsFlyWithinTheScreen) {
  const engine::Camera& camera = *UIContext::Instance().UICamera;
  const auto markerAt = [&](float x, float y) {
    auto& object = engine::makeObject("Place", UIContext::Instance().DooberRoot.get());
    object.transform().setPosition(camera.viewportToWorld({x, y, 0}));
    return engine::Ref<engine::SceneObject>(&object);
  };
  DooberMotionParameters motion;
  motion.PositionCurve = engine::Curve::linear();
  // The path may bend by up to 0.4 to either side. It runs at 0.15 to 0.1 of the width, so a full
  // bend to the left would leave the screen.
  motion.ControlPoints = {{.MinDistance = 0.4f, .MaxDistance = 0.5f, .MinMagnitude = -0.4f, .MaxMagnitude = 0.4f}};
  DooberParams params;
  params.StartTarget = markerAt(0.15f, 0.1f), params.EndTarget = markerAt(0.1f, 0.95f);
  params.DooberMotion = &motion;
  // The coins must survive their flight because their positions are read for all 50 frames. That
  // is why the test destroys them itself.
  params.KillDoober = false;
  std::vector<engine::Ref<engine::SceneObject>> coins;
  // One coin would tell little about a whole range of bends, so thirty are sent.
  for (int i = 0; i < 30; ++i) {
    coins.push_back(markerAt(0.5f, 0.5f));
    ControlDoober(params, *coins.back());
  }
  // Starts at the right edge, so any coin further left replaces it. In the end it holds the
  // leftmost point that any of them reached.
  float least = 1;
  for (int i = 0; i < 50; ++i) {
    city.stage.frame();
    for (const auto& coin : coins) least = std::min(least, camera.worldToViewport(coin->transform().position()).x);
  }
  EXPECT_GT(least, 0.02f);
  for (const auto& coin : coins) engine::destroy(coin);
}

TEST_F(QuestRewards, AGiftOfCoinsForWhichTheresNoRoomSaysSo) {
  for (const bool isFull : {false, true}) {
    // A purse filled to its maximum in one round and empty in the other: the same gift must show
    // the note only in the first case.
    blob.Inventory.Set("Coin", isFull ? BuffHelper::GetMaxGold(db, blob) : 0);
    ShowAdvisorScene(*db.GetDataByTypeAndId<ProtoQuest>("Quest002"), "outro");
    city.stage.frames(3);
    EXPECT_EQ(city.stage.app->world().find("Done/Sheet/Note") != nullptr, isFull);
    ToDoList::Instance().Controller()->OnBackButton();
    until([&] { return top().empty(); });
  }
}

TEST_F(QuestRewards, CoinsThatFindNoRoomWaitOnARoof) {
  reachGoal();
  city.skipDialogs();
  const int32_t gift = coinsOfQuest();
  // Only 40 coins will fit, so a smaller gift would leave nothing for a roof.
  ASSERT_GT(gift, 40);
  blob.Inventory.Set("Coin", BuffHelper::GetMaxGold(db, blob) - 40);
  reachGoal();
  acceptSave();
  // A hundred frames of 0.1 seconds each: ten seconds pass in the city.
  for (int i = 0; i < 100; ++i) city.stage.frame(0.1);
  int32_t largest = 0;
  for (const auto& [tile, roof] : blob.Cities["0"]->TapToCollect)
    largest = std::max(largest, roof->Payload.valueOr("Coin", 0));
  // The rest must lie on one roof and not be spread over several. For a gift of 100, 40 fit and 60
  // must be found there. More is allowed, as the roof may have coins of its own.
  EXPECT_GE(largest, gift - 40);
}

// An action has left them there, and it runs again, too.
TEST_F(QuestRewards, ASyncDoesNotLeaveCoinsOnARoofASecondTime) {
  ClientTransactionProcessor& processor = *city.root->TransactionProcessor;
  const auto coinsOnRoofs = [&] {
    int32_t sum = 0;
    for (const auto& [tile, roof] : blob.Cities["0"]->TapToCollect) sum += roof->Payload.valueOr("Coin", 0);
    return sum;
  };
  for (const int32_t x : {-7, -6}) city.place({x, 0}, "BuildingRoad_0");
  const std::vector<CurrencyPair> fullPurse{{"Coin", 100000}};
  // The purse is filled by an action and not by writing to the save, because a sync starts from
  // the last synced save and runs the actions again. A directly written sum would be lost then,
  // and with it the reason for coins on a roof.
  processor
      .CommitAsync(std::make_shared<CollectCityCurrency>("0", CollectCityCurrency::CollectReason::NORMAL, fullPurse,
                                                         base::offsetNow()))
      .value();
  for (const int32_t x : {-5, -4}) city.place({x, 0}, "BuildingHomeBasic_0");  // cost less than the quest gives
  until([&] { return coinsOnRoofs() > 0; });
  const int32_t before = coinsOnRoofs();
  // Without its memory the story could hand out the same coins again, which is just what must not
  // happen.
  processor.Owner.Changed.raise();  // the story forgets what it has told
  ASSERT_TRUE(processor.LoadLastSyncedBlobAndRebaseAsync().value());
  EXPECT_EQ(coinsOnRoofs(), before);
  // No surplus may be left waiting either, or it would reach a roof later.
  EXPECT_EQ(RewardSurplus::Of(blob), 0);
}

}  // namespace
}  // namespace game
