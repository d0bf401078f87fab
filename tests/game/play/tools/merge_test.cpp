// Merges, over the shipped city.
#include <cmath>

#include "base/tasks/clock.h"
#include "engine/device/screen.h"
#include "engine/draw/camera.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/scene/world.h"
#include "game/data/save/player_blob.h"
#include "game/data/save/reward_surplus.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/tools/merge_compass.h"
#include "game/play/tools/merge_mode.h"
#include "game/play/tools/tool_callouts.h"
#include "game/shell/local_player_info.h"
#include "game/shell/sound.h"
#include "game/transactions/actions/bank_tap_to_collect_currency.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/widgets/tooltip.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "tests/game/play/tools/tools.h"
#include "tests/kit/changed_save.h"

namespace game {
namespace {

// The player has continued with the city on another device.
TEST_F(Tools, AnotherCityEndsTheMergeAndStaysUnchanged) {
  // The tap leaves an unconfirmed move from the home to the free tile. This is what must not find
  // its way into the city that arrives.
  constexpr TileCoordinates kHome(-5, 2), kFree(-5, -1);
  ASSERT_TRUE(pickUp(kHome));
  root->GameboardInputSystem->OnClick.raise(kFree);
  auto& cities = root->LocalPlayerInfo->Blob.Cities;
  const std::string id = root->GameboardModel->CityId.Value();
  // The new city is an exact copy, so its content is no different. Replacing the object under the
  // same id is what has to end the merge.
  cities.Set(id, std::make_shared<CityData>(*cities[id]));
  stage.frames(120);
  EXPECT_FALSE(MergeHandleViewModel::Active());
  EXPECT_FALSE(ToDoList::Busy());
  // The handle, the to-do list and the planned changes are checked one by one, since a merge that
  // ended only in part could leave one of them behind.
  EXPECT_FALSE(root->BuildModeModel->AnyPlanningChanges());
  EXPECT_EQ(buildingAt(kHome), "BuildingHomeBasic_0");
  EXPECT_EQ(buildingAt(kFree), "BuildingEmpty");
}

// A finger close to the edge of the screen scrolls the board. Once the house has reached its twin
// there, the scrolling has to stop, or the twin would slide away under the resting finger.
TEST_F(Tools, TheBoardRestsOnceAHeldBuildingHasReachedAMatchingOne) {
  constexpr TileCoordinates kHeld(-7, 0), kTwin(-6, 0);
  buildTwins(kHeld, kTwin);
  GameboardCameraSystem& eye = *root->GameboardCameraSystem;
  eye.IsHeldByTutorial = {};
  MergeHandleViewModel* handle = pickUp(kHeld);
  ASSERT_TRUE(handle);
  engine::Camera& camera = *UIContext::Instance().CityCamera;
  const auto onScreen = [&](TileCoordinates tile) {
    return glm::vec2(camera.worldToScreen({static_cast<float>(tile.x) + 0.5f, 0, static_cast<float>(tile.y) + 0.5f}));
  };
  // Moving the focus against the camera's right shifts the picture to the right. The loop does
  // this in steps of at most 0.1 units until the twin is at 93 percent of the width, for example
  // at pixel 930 of 1000, and gives up after 100 steps.
  const glm::vec3 right = camera.transform().right();
  const float edge = 0.93f * static_cast<float>(engine::screenSize().x);
  for (int step = 0; step < 100 && onScreen(kTwin).x < edge; ++step) {
    eye.SetCameraFocus(eye.FocusPoint.Value() - 0.1f * glm::vec2(right.x, right.z));
    stage.frame();
  }
  engine::PointerEvent finger = pressed(*handle, onScreen(kHeld));
  handle->OnDragStarted(finger);
  // The way is computed from the old position, so it has to come before the position changes.
  finger.delta = onScreen(kTwin) - finger.position;
  finger.position += finger.delta;
  handle->OnDragMoved(finger);
  ASSERT_TRUE(handle->Held().CanMerge());
  // From here on the finger rests. The move is still reported after each frame, with no distance,
  // as the scrolling at the edge would otherwise have no occasion to run.
  finger.delta = {};
  for (int frame = 0; frame < 60; ++frame) stage.frame(), handle->OnDragMoved(finger);
  EXPECT_EQ(handle->Held().Target(), kTwin);
}

// The price beside the house can be tapped while another finger still holds it there.
TEST_F(Tools, ASecondFingerMergesAHouseThatTheFirstStillCarries) {
  // The merge starts from the panel while the drag is still open, as no end of the drag is ever
  // reported here.
  constexpr TileCoordinates kHeld(-7, 0), kTwin(-6, 0);
  buildTwins(kHeld, kTwin);
  MergeHandleViewModel* handle = pickUp(kHeld);
  ASSERT_TRUE(handle);
  const engine::Camera& camera = *UIContext::Instance().CityCamera;
  engine::PointerEvent finger = pressed(*handle, glm::vec2(camera.worldToScreen({-6.5f, 0, 0.5f})));
  handle->OnDragStarted(finger);
  // The finger goes from the middle of the held house's tile to the middle of its twin's, one unit
  // in x.
  finger.position = glm::vec2(camera.worldToScreen({-5.5f, 0, 0.5f}));
  handle->OnDragMoved(finger);
  UIContext::Instance().GuitarPickRoot->below<MergePanelViewModel>(engine::Search::All)->OnUpgradButtonPressed();
  ASSERT_TRUE(handle->IsMerging());
  // The first finger moves once more after the merge has begun. This must not carry the house away
  // or stop the merge, which the wait below confirms.
  handle->OnDragMoved(finger);
  until([&] { return buildingAt(kTwin) == "BuildingHomeBasic_1"; });
}

// The floating house hides its twin, so the ground below it is not what the player looks at.
TEST_F(Tools, AHouseLandsOnTheMatchingOneThatItCoversOrTheFingerPointsAt) {
  // The twin is three tiles away, with free land between them, so a wrong guess about the target
  // lands on an ordinary tile and not on another match.
  constexpr TileCoordinates kHeld(-7, 0), kTwin(-4, 0);
  buildTwins(kHeld, kTwin);
  root->GameboardCameraSystem->IsHeldByTutorial = {};
  struct Case {
    const char* what;
    float from, to;  // where the finger presses and ends: height above the middle of the house and of its twin
    bool merges;
  };
  // The heights only serve to choose pixels. A negative end lies below the ground in the world, so
  // on the screen it is lower than the twin's middle, where the land in front of it is seen. At
  // -0.2 the house still covers the twin, at -0.5 the free land wins, and -2.5 is clearly too far.
  for (const Case& test :
       {Case{"the finger points at the twin", 0.8f, 0.1f, true}, Case{"the house covers the twin", 0.5f, -0.2f, true},
        Case{"free land in front of the twin is nearer", 0, -0.5f, false},
        Case{"both are far in front of the twin", 0, -2.5f, false}}) {
    MergeHandleViewModel* handle = pickUp(kHeld);
    ASSERT_TRUE(handle) << test.what;
    const engine::Camera& camera = *UIContext::Instance().CityCamera;
    engine::PointerEvent finger = pressed(*handle, glm::vec2(camera.worldToScreen({-6.5f, test.from, 0.5f})));
    finger.position = glm::vec2(camera.worldToScreen({-3.5f, test.to, 0.5f}));
    finger.delta = finger.position - finger.pressPosition;
    // The finger is already at its end when the drag starts, so the whole way is made in a single
    // step.
    handle->OnDragStarted(finger);
    handle->OnDragMoved(finger);
    EXPECT_EQ(handle->Held().CanMerge(), test.merges) << test.what;
    EXPECT_EQ(handle->Held().Target() == kTwin, test.merges) << test.what;
    // The drag is not finished, so no case really merges, and closing puts the house back for the
    // next one. The cast throws if something other than a merge is in control.
    dynamic_cast<MergeController&>(*ToDoList::Instance().Controller()).TryClose();
    stage.frames(90);
  }
}

// With a house in the hand and the camera far away, a label at the edge counts the matches outside
// the picture. Tapping it has to bring at least one of them into view and explain it there.
TEST_F(Tools, TheLabelForMatchingBuildingsOutsideThePictureLeadsThere) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  ASSERT_TRUE(pickUp({-5, 2}));
  camera.Zoom.SetValue(0.9f);
  camera.LookAtMe({4, -10}, 0.1f);
  stage.frames(30);
  const auto labels = engine::World::current().all<MergeCompassViewModel>();
  // Labels that count nothing are skipped, since a tap on one of them would have nowhere to lead.
  const auto label = std::ranges::find_if(labels, [](auto* entry) { return entry->GetCompassNum() > 0; });
  ASSERT_NE(label, labels.end());
  const int32_t hidden = (*label)->GetCompassNum();
  (*label)->OnClick();
  stage.frames(60);
  // Fewer is enough. Other matches on the same side may still be outside after the camera has
  // moved.
  EXPECT_LT((*label)->GetCompassNum(), hidden);
  ASSERT_TRUE(Tooltip::Shown());
  const engine::SceneObject* explained = Tooltip::Shown()->need<TooltipViewModel>().Target();
  ASSERT_TRUE(explained);
  EXPECT_EQ(explained->name(), "CoinAnchor") << "the words must stand over the twin, as the label disappears";
}

// Five in a row; the city banks what its screen has promised, and the statistics get each action once.
TEST_F(Tools, FiveBecomeThree) {
  setPrices();
  // This places four houses, from x -7 to -4. The fifth one that the count below includes already
  // stands in the shipped city.
  for (int32_t x = -7; x < -3; ++x) place({x, 0}, "BuildingHomeBasic_0");
  PlayerBlob& blob = root->LocalPlayerInfo->Blob;
  startAt("Quest004");  // merging is unlocked
  blob.Inventory.Set("Coin", 320);
  kit::acceptSave(*root->TransactionProcessor);
  // Income stops while this hold lives, so the coins checked later come only from the purse and
  // from the roof.
  const base::Hold pause = root->GameboardModel->PauseGoldAccumulation();
  // Puts 12 coins on the house at (-5, 0), which takes part in the merge. They have to reach the
  // purse before the house is replaced.
  root->TransactionProcessor
      ->CommitAsync(std::make_shared<BankTapToCollectCurrency>(
          "0", std::vector{ModifyTapToCollectBankAction{-5, 0, {{"Coin", 12}}}},
          BankTapToCollectCurrency::CollectReason::NORMAL, base::offsetNow()))
      .value();
  stage.frames(2);

  ASSERT_TRUE(pickUp({-7, 0}));
  root->GameboardInputSystem->OnClick.raise({-6, 0});
  EXPECT_EQ(MergeHandleViewModel::Active()->numMergeTargets.Value(), 5);
  EXPECT_EQ(MergeHandleViewModel::Active()->Held().MergeCost(), 300);
  const auto& screen = *find("Merge")->get<MergeModeViewModel>();
  EXPECT_TRUE(screen.CanMerge() && screen.CanAffordMerge() && !screen.NoMergeTargets() && !screen.ShowCenterText());
  const auto* offer = UIContext::Instance().GuitarPickRoot->below<MergingToolViewModel>(engine::Search::All);
  EXPECT_EQ(offer->GetResult() + " " + offer->GetBetter(), "×3 BuildingHomeBasic_1");
  GameboardViewCity& city = root->ShownBoard->buildings;
  // This reference goes empty when its object is destroyed. It tells the old house from the new
  // one that later stands on the same tile.
  const engine::Ref<engine::SceneObject> twin(city.GetBuilding({-6, 0}));
  std::vector<int64_t> joined;  // half tones
  float melody = 0;             // seconds
  bool hasHeardGift = false;
  const auto subscription = AudioRaised().on([&](const AudioRequest& sound) {
    // Turns a ratio of pitches into half tones: 1 gives 0, about 1.122 gives 2 and about 1.26
    // gives 4. Rounding removes the small error of the floating point numbers.
    if (sound.id == "TwinJoins") joined.push_back(std::lround(12 * std::log2(sound.pitch)));
    if (sound.id.starts_with("BuildingUpgrade")) melody = sound.delaySeconds;
    hasHeardGift |= sound.id == "MergeGift";
  });
  const engine::Ref<engine::SceneObject> otherHouse(city.GetBuilding({-4, 0}));
  for (int frame = 0; frame < 240 && !MergeHandleViewModel::Active()->IsMerging(); ++frame) stage.frame();
  std::string found;  // the held one drops by itself, and the merge counts while the others still move
  // The last letter of the id is enough: an empty tile ends in y and an upgraded house in 1. So
  // y111y means three new houses with an empty tile on either side.
  for (int32_t x = -7; x < -2; ++x) found += buildingAt({x, 0}).back();
  EXPECT_EQ(found, "y111y");
  // Of the 320 coins 300 are spent, which leaves 20, and the 12 from the roof come on top.
  EXPECT_GE(blob.Inventory.Items().valueOr("Coin", 0), 20 + 12) << "the coins on a roof must not vanish with it";
  stage.frames(3);
  // The save has already changed, but the old house is still on the board, because the animation
  // needs it.
  EXPECT_TRUE(twin);
  float highest = 0;
  for (int frame = 0; frame < 240; ++frame) {
    stage.frame();
    // The house may vanish during these frames, so it is asked for before its height is read. The
    // highest point is kept, as the jump is over by the end.
    if (otherHouse) highest = std::max(highest, otherHouse->transform().position().y);
  }
  EXPECT_GT(highest, 0.2f) << "they jump to the first one";
  EXPECT_FALSE(twin);
  EXPECT_TRUE(city.GetBuilding({-6, 0}));
  // The three tones rise by two half tones each.
  EXPECT_EQ(joined, (std::vector<int64_t>{0, 2, 4}));
  EXPECT_NEAR(melody, 0.36, 0.01) << "the melody ends when the new houses appear";
  EXPECT_TRUE(hasHeardGift);
  // The coins are collected as part of the merge, and their entry comes after it. Exact equality
  // rules out any action that is reported twice.
  EXPECT_EQ(trackedActions, (std::vector<std::string>{"pickup city 1", "merge 5 1", "apply - 5", "click collect 1"}));
}

// The houses are already changing when the refusal arrives. Everything the merge has touched has
// to be restored: the buildings, their height and their paint.
TEST_F(Tools, AMergeThatTheSaveRefusesLeavesBothHousesAsTheyWere) {
  constexpr TileCoordinates kHeld(-7, 0), kTwin(-6, 0);
  buildTwins(kHeld, kTwin);
  stage.frames(240);  // until both are painted
  // Puts the id, the vertical scale and the paint value of every part of both houses into one
  // text, so a single comparison covers them all and a failure shows what differs.
  const auto appearance = [&] {
    std::string text;
    for (const TileCoordinates tile : {kHeld, kTwin}) {
      const engine::SceneObject& house = *root->ShownBoard->buildings.GetBuilding(tile);
      text += buildingAt(tile) + " " + std::to_string(house.transform().localScale().y);
      house.each<engine::MeshRenderer>([&](const engine::MeshRenderer& part) {
        engine::ValueBlock values;
        part.read(values);
        text += " " + std::to_string(values.getFloat(engine::propertyId("_Bare"), 0));
      });
    }
    return text;
  };
  const std::string before = appearance();
  ASSERT_TRUE(pickUp(kHeld));
  Observable<std::string>& id = root->GameboardModel->CityId;
  const std::string city = id.Value();
  // The transaction now names a city that the save does not have, which makes it fail. The name is
  // changed after the pick-up, so that only the merge is affected.
  id.SetValue("nowhere");
  root->GameboardInputSystem->OnClick.raise(kTwin);
  until([] { return MergeHandleViewModel::Active()->IsMerging(); });
  // The merge must have begun before its end is awaited. Otherwise a house that was merely put
  // down could pass the test.
  until([] { return !ToDoList::Busy(); });
  stage.frames(240);
  EXPECT_EQ(appearance(), before);
  // The real id returns before the test ends, as the model is used with it again.
  id.SetValue(city);
}

// It cannot be taken back. A player who has confirmed one is not asked again when dragging, which shows the price.
TEST_F(Tools, TheFirstMergeThatCostsMostOfThePurseNeedsASecondTap) {
  setPrices();
  PlayerBlob& blob = root->LocalPlayerInfo->Blob;
  constexpr int32_t kPrice = 1500;
  // With one move the finger lifts before any frame has shown the price. With two there is a frame
  // between them, so the player could have read it.
  const auto dragToTwin = [&](bool isSeen) {
    const engine::Camera& camera = *UIContext::Instance().CityCamera;
    engine::PointerEvent finger =
        pressed(*MergeHandleViewModel::Active(), glm::vec2(camera.worldToScreen({-4.5f, 0, 2.5f})));
    MergeHandleViewModel::Active()->OnDragStarted(finger);
    finger.position = glm::vec2(camera.worldToScreen({-3.5f, 0, 2.5f}));
    finger.delta = finger.position - finger.pressPosition;
    for (int frame = 0; frame < (isSeen ? 2 : 1); ++frame) {
      if (frame > 0) stage.frame();
      MergeHandleViewModel::Active()->OnDragMoved(finger);
    }
    MergeHandleViewModel::Active()->OnDragStopped(finger);
  };
  struct Case {
    const char* what;
    int32_t coins;
    bool isDragged, waits, isSeen = true;
  };
  // The rounds build on each other for the same player, so their order counts. The price of 1500
  // is 37.5 percent of 4000 coins but about 79 percent of 1910. The yes given in the second round
  // is what lets the drag in the third pass without a question.
  for (const auto& [what, coins, isDragged, waits, isSeen] :
       {Case{"a rich player is not asked, which does not count as a yes", 4000, true, false},
        Case{"the first tap", 1910, false, true}, Case{"a drag after the yes", 1910, true, false},
        Case{"another tap", 1910, false, true},
        Case{"a drag that ends before its price was drawn", 1910, true, true, false}}) {
    SCOPED_TRACE(what);
    // The previous round has turned the pair into one better house, so both have to be placed
    // again.
    for (const int32_t x : {-5, -4}) place({x, 2}, "BuildingHomeBasic_1");
    RewardSurplus::Forget(blob);  // the worth of the house that was replaced
    blob.Inventory.Set("Coin", coins);
    root->GameboardModel->City()->AverageCurrencyPerHour.Set("Coin", 1000);
    skipLessons();
    const base::Hold pause = root->GameboardModel->PauseGoldAccumulation();
    ASSERT_TRUE(pickUp({-5, 2}));
    isDragged ? dragToTwin(isSeen) : root->GameboardInputSystem->OnClick.raise({-4, 2});
    stage.frames(120);
    // If the player is asked, the twin is still unchanged after 120 frames. Otherwise it has
    // become the next level without any confirmation.
    EXPECT_EQ(buildingAt({-4, 2}), waits ? "BuildingHomeBasic_1" : "BuildingHomeBasic_2");
    if (waits) {
      ASSERT_TRUE(MergeHandleViewModel::Active());
      const auto* panel = UIContext::Instance().GuitarPickRoot->below<MergePanelViewModel>(engine::Search::All);
      ASSERT_TRUE(panel);
      EXPECT_TRUE(panel->GetPromise().ends_with(" an hour</color>")) << panel->GetPromise();
      EXPECT_TRUE(MergeHandleViewModel::Active()->canConfirm.Value());
      MergeHandleViewModel::Active()->ConfirmButton();
      until([&] { return buildingAt({-4, 2}) == "BuildingHomeBasic_2"; });
    }
    // The price is paid once on either way: 4000 becomes 2500, and 1910 becomes 410.
    EXPECT_EQ(blob.Inventory.Items().valueOr("Coin", 0), coins - kPrice);
    stage.frames(240);
    skipDialogs();
  }
}

// A rich player would otherwise lose the better place in the moment in which the tag advises against it.
TEST_F(Tools, AMergeThatPaysOnlyTheOtherWayWaitsForAYes) {
  setPrices();
  // The held house comes from beside a shop, while its twin stands alone. The merged house stays
  // at the target, so this direction gives up the better place.
  constexpr TileCoordinates kHome(-5, 2), kMeadow(-7, 4);  // no road leads to the meadow
  for (const TileCoordinates& tile : {kHome, kMeadow}) place(tile, "BuildingHomeBasic_1");
  place({-4, 2}, "BuildingShop_0");
  // The price is only a small part of this purse, so the question about an expensive merge can't
  // be the reason for the wait.
  root->LocalPlayerInfo->Blob.Inventory.Set("Coin", 100'000);
  skipLessons();
  stage.frames(600);
  ASSERT_TRUE(pickUp(kHome));
  root->GameboardInputSystem->OnClick.raise(kMeadow);
  stage.frames(120);
  auto* panel = UIContext::Instance().GuitarPickRoot->below<MergePanelViewModel>(engine::Search::All);
  ASSERT_TRUE(panel);
  EXPECT_TRUE(panel->GetPromise().starts_with("Carry its twin instead")) << panel->GetPromise();
  // Even the button of the panel does not start this merge. The check after 60 frames shows that
  // the twin is unchanged and that the player is still asked for a confirmation.
  panel->OnUpgradButtonPressed();
  stage.frames(60);
  EXPECT_EQ(buildingAt(kMeadow), "BuildingHomeBasic_1");
  ASSERT_TRUE(MergeHandleViewModel::Active() && MergeHandleViewModel::Active()->canConfirm.Value());
  MergeHandleViewModel::Active()->ConfirmButton();
  until([&] { return buildingAt(kMeadow) == "BuildingHomeBasic_2"; });
}

// The price is 1500 and the purse holds 1394. The tip is read straight after the pick-up, so it
// has to name the price before the player has chosen any target.
TEST_F(Tools, AMergeThatIsTooExpensiveSaysItsPrice) {
  setPrices();
  for (const int32_t x : {-5, -4}) place({x, 2}, "BuildingHomeBasic_1");
  root->LocalPlayerInfo->Blob.Inventory.Set("Coin", 1394);
  skipLessons();
  const base::Hold pause = root->GameboardModel->PauseGoldAccumulation();
  ASSERT_TRUE(pickUp({-5, 2}));
  const auto* tip = UIRootViewModel::Instance()->object().below<BuildTipViewModel>(engine::Search::All);
  EXPECT_EQ(tip->GetText(), "Not enough coins: merging costs 1,500");
}

// The purse covers part of the possible merges. The matches that are too dear have to be marked,
// and the marks must follow the purse while the house is held. No frame runs until the back
// button, so the house can't drop by itself in between.
TEST_F(Tools, MergesThatCostTooMuchAreExplained) {
  setPrices();
  for (int32_t x = -7; x < -3; ++x) place({x, 0}, "BuildingHomeBasic_0");
  root->LocalPlayerInfo->Blob.Inventory.Set("Coin", 130);  // enough for one pair
  skipLessons();
  const base::Hold pause = root->GameboardModel->PauseGoldAccumulation();
  ASSERT_TRUE(pickUp({-7, 0}));
  root->GameboardInputSystem->OnClick.raise({-6, 0});
  ASSERT_TRUE(MergeHandleViewModel::Active());
  EXPECT_FALSE(MergeHandleViewModel::Active()->Held().UnaffordableMatches().empty());
  const auto* tip = UIRootViewModel::Instance()->object().below<BuildTipViewModel>(engine::Search::All);
  EXPECT_EQ(tip->GetText(), "Not enough coins to merge those with a warning, too");
  // All five together cost 300, so 900 is enough and the list has to be empty at once, without
  // another tap on the board.
  root->LocalPlayerInfo->Blob.Inventory.Set("Coin", 900);  // a car has been tapped
  EXPECT_TRUE(MergeHandleViewModel::Active()->Held().UnaffordableMatches().empty());

  const auto areMarked = [] { return UIContext::Instance().GuitarPickRoot->find("TooDearGuitarPick") != nullptr; };
  // Back to the small purse, since with 900 coins there would be no marks whose removal could be
  // tested.
  root->LocalPlayerInfo->Blob.Inventory.Set("Coin", 130);
  EXPECT_TRUE(areMarked());
  ToDoList::Instance().Controller()->OnBackButton();
  stage.frames(60);
  EXPECT_FALSE(areMarked());
}

// A running merge must not block the player until its animation is over. The press on the next
// house begins while the first pair is still merging.
TEST_F(Tools, TheNextHouseIsLiftedWhileTheLastOneTakesItsPaint) {
  constexpr TileCoordinates kNext(-5, 2);
  for (int32_t x = -7; x < -5; ++x) place({x, 0}, "BuildingHomeBasic_0");
  root->LocalPlayerInfo->Blob.Inventory.Set("Coin", 900);
  skipLessons();
  ASSERT_TRUE(pickUp({-7, 0}));
  root->GameboardInputSystem->OnClick.raise({-6, 0});
  // The house drops by itself after a rest over its twin. The loop stops at the first frame of the
  // merge, so the press falls into its beginning.
  for (int frame = 0; frame < 240 && !MergeHandleViewModel::Active()->IsMerging(); ++frame) stage.frame();
  root->GameboardInputSystem->PointerPressed(kNext, {});
  for (int frame = 0; frame < 45; ++frame) {  // alone, the paint takes longer
    root->GameboardInputSystem->PointerHeld();
    stage.frame();
  }
  const MergeHandleViewModel* handle = MergeHandleViewModel::Active();
  // The handle of the running merge could still be the active one here. It has to be a new one,
  // with the next house as its origin.
  ASSERT_TRUE(handle && !handle->IsMerging());
  EXPECT_EQ(handle->Held().Origin(), kNext);
}

// A house may rest over a matching one that is still being built. Nothing happens until that one
// is finished, and then they merge without another tap.
TEST_F(Tools, AHeldHouseMergesOnceTheMatchingOneBelowItIsFinished) {
  constexpr TileCoordinates kHeld(-7, 0), kSite(-6, 0);
  buildTwins(kHeld, kSite);
  const base::Hold pause = root->GameboardModel->PauseGoldAccumulation();
  // Replaces the finished twin with a site that stays under construction for the whole test.
  place(kSite, "BuildingHomeBasic_0", 36000);
  stage.frames(60);
  ASSERT_TRUE(pickUp(kHeld));
  root->GameboardInputSystem->OnClick.raise(kSite);
  stage.frames(60);
  ASSERT_TRUE(MergeHandleViewModel::Active());
  // The target stays at the site although the merge is not possible yet, so the house waits there
  // instead of going back.
  EXPECT_EQ(MergeHandleViewModel::Active()->Held().Target(), kSite);
  // Placed again without a construction time, the house is finished at once. The held one has to
  // notice this change in the city below it.
  place(kSite, "BuildingHomeBasic_0");
  stage.frames(60);
  EXPECT_EQ(buildingAt(kSite), "BuildingHomeBasic_1");
}

}  // namespace
}  // namespace game
