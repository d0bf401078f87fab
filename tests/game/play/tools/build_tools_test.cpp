// Plans, their tools and the tip about them, over the shipped city.
#include <glm/geometric.hpp>

#include "base/tasks/clock.h"
#include "engine/device/window.h"
#include "engine/scene/world.h"
#include "engine/ui/graphic.h"
#include "engine/ui/widgets/button.h"
#include "game/city/planning/tool_box.h"
#include "game/data/save/player_blob.h"
#include "game/input/input_system.h"
#include "game/input/locks.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/hud/coin_wallet.h"
#include "game/play/tools/build_all_controller.h"
#include "game/play/tools/build_cost.h"
#include "game/play/tools/build_mode_view_model.h"
#include "game/play/tools/road_arrows.h"
#include "game/play/tools/tool_callouts.h"
#include "game/shell/local_player_info.h"
#include "game/shell/sound.h"
#include "game/shell/translate.h"
#include "game/transactions/actions/bank_tap_to_collect_currency.h"
#include "game/transactions/actions/modify_city.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/flyoff.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "tests/game/play/tools/tools.h"
#include "tests/kit/changed_save.h"

namespace game {
namespace {

TEST_F(Tools, TheUseOfToolsIsReported) {
  std::vector<std::string> used;
  const base::Subscription subscription = CountTracked().on([&](const CountStat& stat) {
    // A stat without a class is written as "-", which is why the new road reads "road -" below.
    if (stat.phylum == "add") used.push_back(stat.kingdom.value_or("") + " " + stat.class_.value_or("-"));
  });
  ShowBuildTools();
  stage.frames(60);
  const auto use = [&](BuildModeType tool, ZoneType zone, TileCoordinates tile) {
    // Each tap starts from an empty plan, so a report can come only from the tap itself.
    root->BuildModeModel->ClearPlanning();
    root->BuildModeModel->BuildModeTarget.SetValue(BuildModeModel::Target{tool, zone});
    root->GameboardInputSystem->OnClick.raise(tile);
  };
  use(BuildModeType::ERASE, ZoneType::EMPTY, {-5, 2});
  use(BuildModeType::ROAD, ZoneType::ROAD, {-5, 1});  // a road that is removed
  use(BuildModeType::ROAD, ZoneType::ROAD, {-5, 0});
  // Three taps give two reports: taking away the road at {-5, 1} is not an "add".
  EXPECT_EQ(used, (std::vector<std::string>{"erase BuildingHomeBasic_0", "road -"}));
}

// After declining a change of tools, the player keeps the old one, and is later offered all of them.
TEST_F(Tools, ADeclinedToolIsNotOfferedAgain) {
  skipLessons();
  BuildModeModel& plan = *root->BuildModeModel;
  auto& hud = *UIRootViewModel::Instance();
  hud.OnBuildRoadsPressed();
  stage.frames(60);
  ToDoList::Instance().Controller()->OnBackButton();
  stage.frames(60);
  hud.OnBuildPressed();
  stage.frames(60);
  EXPECT_EQ(plan.BuildMode.Value(), BuildModeType::NONE) << "the road tool was put away";
  hud.SelectTool(BuildModeType::ROAD, ZoneType::ROAD);
  stage.frames(60);
  // A planned tile is what makes the change of tools raise a question.
  plan.Set({-5, -1}, std::make_shared<TileData>("BuildingRoad", 0));
  for (int ask = 0; ask < 2; ++ask) {  // the question comes each time
    hud.SelectTool(BuildModeType::ZONE, ZoneType::HOME);
    until([&] { return top() == "GenericDialog"; });
    // Back declines the question, so the road tool has to stay selected, and the second round
    // proves that declining once does not silence the next question.
    ToDoList::Instance().Controller()->OnBackButton();
    stage.frames(60);
    EXPECT_EQ(plan.BuildMode.Value(), BuildModeType::ROAD);
  }
  // With the plan emptied there is nothing left to ask about. The tools then close and must open
  // again with no tool selected, neither the road tool nor the declined home tool.
  plan.ClearPlanning();
  ToDoList::Instance().Controller()->OnBackButton();
  stage.frames(60);
  hud.OnBuildPressed();
  stage.frames(60);
  EXPECT_EQ(plan.BuildMode.Value(), BuildModeType::NONE);
}

TEST_F(Tools, TheFullPurseLeadsBackToTheTools) {
  skipLessons();
  BuildModeModel& plan = *root->BuildModeModel;
  auto& hud = *UIRootViewModel::Instance();
  hud.OnBuildRoadsPressed();
  stage.frames(60);
  EXPECT_EQ(plan.BuildMode.Value(), BuildModeType::ROAD);
  auto* wallet = engine::World::current().first<CoinWalletViewModel>();
  ASSERT_TRUE(wallet);
  // Pressing the purse is meant to work as a way to the tools only while it is full, so that state
  // is made sure of first.
  EXPECT_EQ(wallet->GetFullKey(), "PurseFull");
  wallet->OnFullPressed();
  stage.frames(60);
  // The tools are the same ones, but the road tool that was active has been put away, leaving the
  // choice open.
  EXPECT_EQ(plan.BuildMode.Value(), BuildModeType::NONE);
}

TEST_F(Tools, TheWindowAsksEachTimeBeforeItClosesWithAPlan) {
  openTools();
  root->BuildModeModel->Set({-5, -1}, std::make_shared<TileData>("BuildingRoad", 0));
  for (int ask = 0; ask < 2; ++ask) {
    // The flag goes to the listeners by reference. It starts as false, so only a listener that
    // objects to closing can turn it to true.
    bool stays = false;
    engine::closeRequested().raise(stays);
    EXPECT_TRUE(stays) << ask;
    until([&] { return top() == "GenericDialog"; });
    // The question is dismissed before the next request, so the second round shows that an earlier
    // refusal does not let the window close.
    ToDoList::Instance().Controller()->OnBackButton();
    stage.frames(60);
  }
}

TEST_F(Tools, ArrowsGoWithTheFingerThatLaidAStreet) {
  struct Stroke {
    BuildModeType tool;
    ZoneType zone;
    TileCoordinates from;
  };
  for (const auto& [tool, zone, from] :
       {Stroke{BuildModeType::ROAD, ZoneType::ROAD, {-5, 1}}, Stroke{BuildModeType::ZONE, ZoneType::HOME, {-5, 2}}}) {
    // Each stroke starts from a fresh state, so the home stroke does not meet what the road stroke
    // left.
    startAt("Quest007");  // there is room for homes
    root->BuildModeModel->BuildModeTarget.SetValue(BuildModeModel::Target{tool, zone});
    ShowBuildTools();
    stage.frames(60);
    GameboardInputSystem& input = *root->GameboardInputSystem;
    engine::PointerEvent finger;
    // A stroke needs its events in this order: begin on the first tile, drag on to {-5, 0}, then
    // end. The end must also release the camera, which is checked right after it.
    input.OnDragBegin.raise(from, glm::vec2(0));
    input.OnDrag.raise({-5, 0}, finger);
    ASSERT_TRUE(root->BuildModeModel->AnyPlanningChanges()) << static_cast<int>(tool);
    input.OnDragEnd.raise(finger);
    EXPECT_EQ(CameraLockSystem::Instance().State.Value(), CameraLockSystem::LockState::FREE);
    const auto* arrows = engine::World::current().first<RoadArrows>(engine::Search::All);
    ASSERT_TRUE(arrows);
    // Only the stroke of homes leaves arrows behind; after the road stroke their state must be
    // NONE.
    EXPECT_EQ(arrows->GetState() != RoadArrows::State::NONE, tool == BuildModeType::ZONE);
    const glm::vec3 position = arrows->transform().localPosition();
    if (tool == BuildModeType::ZONE) {
      // The arrows stand at the centre of the last tile. For tile {-5, 0} that is x = -5 + 0.5 =
      // -4.5 and z = 0 + 0.5 = 0.5, as the tile's y runs along the world's z.
      EXPECT_LT(glm::distance(glm::vec2(position.x, position.z), glm::vec2(-4.5f, 0.5f)), 0.1f);
      stage.frames(2);
      for (const engine::SceneObject* arrow : arrows->object().children())
        EXPECT_GT(glm::length(arrow->transform().localPosition()), 0.3f) << "they would lie on the house";
    }
    // The cast to a reference throws if another screen is on top, so this also proves that the
    // tools are still open.
    dynamic_cast<BuildAllController&>(*ToDoList::Instance().Controller()).Undo();
    EXPECT_FALSE(root->BuildModeModel->AnyPlanningChanges()) << "one step takes back the whole stroke";
    ToDoList::Instance().Controller()->OnBackButton();
    stage.frames(60);
  }
}

TEST_F(Tools, AnOpenToolBoxHearsOfTheRoomThatAQuestGives) {
  ShowBuildTools();
  stage.frames(60);
  auto& homes = *find("Tools")->find("Home")->get<BuildToolCell>();
  const std::string before = homes.GetCount();
  int changes = 0;
  const base::Subscription subscription = homes.PropertyChanged.on([&](const auto&) { ++changes; });
  UIRootViewModel::Instance()->ForceLockZone(ZoneType::HOME, true);  // a lesson does the same
  // The exchange sets the counter back to zero, so the check after the quest counts only the
  // changes that came later.
  EXPECT_GT(std::exchange(changes, 0), 0);
  EXPECT_TRUE(homes.IsLocked());
  auto& completed = root->LocalPlayerInfo->Blob.CompletedQuest;
  // Takes whichever of the two quests is not the current one, so the value really changes whatever
  // the save holds.
  completed.SetValue(completed.Value() == "Quest003" ? "Quest004" : "Quest003");
  EXPECT_GT(changes, 0);
  // The forced lock has to go before the state is read, since it would hide whether the cell is
  // open or full.
  UIRootViewModel::Instance()->ForceLockZone(ZoneType::HOME, false);
  const bool hasRoom = root->ToolBox->ZoneCountRemaining(ZoneType::HOME) > 0;
  EXPECT_EQ(homes.GetState(), hasRoom ? BuildToolCell::State::New : BuildToolCell::State::Max);
}

TEST_F(Tools, AToolWithoutRoomSaysHowToGetMore) {
  const BuildTipViewModel* tip = openTools();
  ASSERT_TRUE(tip);
  BuildModeModel& plan = *root->BuildModeModel;
  plan.BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ZONE, ZoneType::HOME});
  // Homes already in the city or the plan use up the limit, so only the difference can still be
  // placed.
  const int32_t room = root->GameboardModel->GetZoneLimit(ZoneType::HOME) - plan.GetZoneCount(ZoneType::HOME);
  ASSERT_GT(room, 0);
  for (int32_t home = 0; home < room; ++home) {
    // The tip is read before each home is placed, so it must keep asking for homes until the last
    // one fits. With room for 2, the homes go to {-6, -1} and {-5, -1}, and the text changes only
    // after the second.
    EXPECT_EQ(tip->GetText(), T("Dialogs", "BuildModeTipHome")) << home;
    plan.Set({-6 + home, -1}, std::make_shared<TileData>("BuildingHomeBasic_0", 0));
  }
  EXPECT_EQ(tip->GetText(), T("Dialogs", "BuildModeTipPlaced")) << "there was room for the home";
  root->GameboardInputSystem->OnClick.raise({-5, 0});
  stage.frame();
  EXPECT_TRUE(Flyoff::IsShowing("AtZoneLimit")) << "but not for one more";
  stage.frames(30);
  plan.BuildZone.SetValue(ZoneType::FACTORY);
  EXPECT_EQ(tip->GetText(), T("Dialogs", "AtZoneLimitOfOne")) << "there are no factories to merge";
  root->GameboardInputSystem->OnClick.raise({-5, 0});
  stage.frame();
  EXPECT_TRUE(Flyoff::IsShowing("AtZoneLimitOfOne"));
  // GetText changes at once, while GetShownText lags behind it by a fade. After one frame the old
  // text is therefore still on screen, and 30 frames later both agree.
  stage.frame();
  EXPECT_EQ(tip->GetShownText(), T("Dialogs", "BuildModeTipPlaced")) << "the last text has to fade first";
  stage.frames(30);
  EXPECT_EQ(tip->GetShownText(), tip->GetText());

  plan.ClearPlanning();
  plan.BuildZone.SetValue(ZoneType::HOME);
  // The key depends on whether merging could make room: homes get the general one, while a zone
  // with nothing to merge gets AtZoneLimitOfOne.
  EXPECT_STREQ(TextKeyWhenFull(*root->Systems), "AtZoneLimit") << "two homes can merge";
  plan.BuildMode.SetValue(BuildModeType::ERASE);
  stage.frames(30);
  EXPECT_EQ(tip->GetShownText(), T("Dialogs", "BuildModeTipErase"));
  // The first tile holds a home and the second is bare. Two taps on the home give no
  // "NothingToClear", and two on the bare plot leave one on screen, not two, so the count can be
  // compared with the bool as 0 or 1.
  for (const auto& [tile, isBare] : {std::pair(TileCoordinates(-5, 2), false), {{-5, 0}, true}}) {
    for (int taps = 0; taps < 2; ++taps) root->GameboardInputSystem->OnClick.raise(tile);
    stage.frame();
    EXPECT_EQ(
        std::ranges::count(engine::World::current().all<FlyoffTextSimple>(), "NothingToClear", &Flyoff::GetLocKey),
        isBare)
        << "the second tap keeps the first one, and its answer replaces the last one";
  }
  EXPECT_EQ(tip->GetText(), T("Dialogs", "BuildModeTipErase"));
  root->GameboardInputSystem->OnClick.raise({-5, 2});
  // Far more coins than a purse needs to be full; the tip has to change at once, without a frame
  // in between.
  root->GameboardModel->AddCurrency("Coin", 1'000'000);
  EXPECT_EQ(tip->GetText(), T("Dialogs", "BuildModeTipPurseFull"));
}

TEST_F(Tools, ATapOnThePaleBuildButtonPointsToTheTip) {
  const BuildTipViewModel* tip = openTools();
  ASSERT_TRUE(tip);
  root->BuildModeModel->BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ZONE, ZoneType::SHOP});
  stage.frames(30);
  // The tip must be dark before the tap, or the glow measured afterwards would prove nothing.
  ASSERT_EQ(tip->GetGlow(), 0);
  engine::PointerEvent tap;
  // NoPlan is the part of the Apply button that takes the tap while nothing is planned.
  find("Tools")->find("Apply")->find("NoPlan")->get<engine::Button>()->OnPointerClicked(tap);
  stage.frames(10);
  EXPECT_GT(tip->GetGlow(), 0);
  // The glow is only a hint and has to fade by itself, without another tap.
  stage.frames(300);
  EXPECT_EQ(tip->GetGlow(), 0);
}

// Cars, and with them all earnings, come only by road.
TEST_F(Tools, TheTipAsksToJoinASeparateStreetToTheOthers) {
  const BuildTipViewModel* tip = openTools();
  ASSERT_TRUE(tip);
  const GameboardModel& board = *root->GameboardModel;
  BuildModeModel& plan = *root->BuildModeModel;
  plan.BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ROAD, ZoneType::EMPTY});
  // Looks at the four neighbours on the board only, so a road that is merely planned does not
  // count.
  const auto besideRoad = [&](int32_t tile) {
    return std::ranges::any_of(TileCoordinates::CardinalNeighbors,
                               [&](TileCoordinates step) { return board.IsRoad(TileCoordinates(tile) + step); });
  };
  const auto lay = [&](bool isJoined) {
    // Takes the first empty plot that does or does not touch a built road, as asked. The city must
    // have a plot of each kind.
    const auto found = std::ranges::find_if(board.empty, [&](int32_t tile) { return besideRoad(tile) == isJoined; });
    plan.Set(TileCoordinates(*found), std::make_shared<TileData>("BuildingRoad_0", 0));
  };
  lay(true);
  EXPECT_EQ(tip->GetText(), T("Dialogs", "BuildModeTipRoad"));
  lay(false);
  EXPECT_EQ(tip->GetText(), T("Dialogs", "BuildModeTipRoadApart"));
  auto& tools = dynamic_cast<BuildAllController&>(*ToDoList::Instance().Controller());
  // The first call only draws attention to the gap and keeps the plan. The second one is taken as
  // consent, and the plan becomes empty once it is built.
  tools.Apply();
  EXPECT_TRUE(plan.AnyPlanningChanges()) << "the first attempt points to the gap";
  tools.Apply();
  until([&] { return !plan.AnyPlanningChanges(); });

  const auto isLonely = [&](int32_t tile) { return board.empty.contains(tile) && !besideRoad(tile); };
  const auto east = [](int32_t tile) { return (TileCoordinates(tile) + TileCoordinates(1, 0)).index; };
  // Looks for three empty plots in a row from west to east, none of them beside a road, so that
  // nothing laid there touches the rest of the streets.
  const auto gap = std::ranges::find_if(
      board.empty, [&](int32_t tile) { return isLonely(tile) && isLonely(east(tile)) && isLonely(east(east(tile))); });
  ASSERT_NE(gap, board.empty.end());
  const TileCoordinates west(*gap);
  // Roads are built at offsets 0 and 2, and the one at offset 1 is only planned. It reaches no
  // connected street, yet it joins two others and so must not be reported as separate.
  for (const int32_t x : {0, 2}) place(west + TileCoordinates(x, 0), "BuildingRoad_0");
  plan.Set(west + TileCoordinates(1, 0), std::make_shared<TileData>("BuildingRoad_0", 0));
  EXPECT_FALSE(FindSeparatePlannedRoad(*root->Systems)) << "two streets that are both cut off become one";
}

TEST_F(Tools, TheTownIsInSightWhenTheToolsOpen) {
  skipLessons();
  root->LocalPlayerInfo->Blob.Flags.Set("camera", 1);
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  const glm::vec2 town = camera.FocusPoint.Value(), aside = town + glm::vec2(1.5f, 0);
  // In the first case the camera is 1.5 from the town and has to stay there; jumping to the town
  // would miss the tolerance of 1. In the second it is 40 away and has to come back.
  for (const auto& [from, to] : {std::pair(aside, aside), {town + glm::vec2(-40, 0), town}}) {
    camera.LookAtMe(from, 0.1f);
    stage.frames(30);
    // Makes sure that the camera has arrived at its start, or the check after opening the tools
    // could pass without any movement.
    ASSERT_LT(glm::distance(camera.FocusPoint.Value(), from), 1);
    ShowBuildTools();
    stage.frames(90);
    EXPECT_LT(glm::distance(camera.FocusPoint.Value(), to), 1);
    ToDoList::Instance().Controller()->OnBackButton();
    stage.frames(60);
  }
}

TEST_F(Tools, TheTipWarnsAboutAFactoryBesideHomes) {
  const BuildTipViewModel* tip = openTools();
  ASSERT_TRUE(tip);
  BuildModeModel& plan = *root->BuildModeModel;
  plan.BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ZONE, ZoneType::FACTORY});
  // The harmless plot comes first because the plan is not cleared in between: at the second check
  // both factories are planned, and only the new one can have caused the warning.
  for (const auto& [tile, bothers] : {std::pair(TileCoordinates(2, 2), false), {{-5, 1}, true}}) {
    plan.Set(tile, std::make_shared<TileData>("BuildingFactory_0", 0));
    EXPECT_EQ(tip->GetText() == T("Dialogs", "BuildModeTipSmoke"), bothers);
  }
}

TEST_F(Tools, TheShopLeadsBackToTheCity) {
  int closed = 0;
  ShowStorePanel([&] { ++closed; });
  stage.frames(60);
  auto& hud = *UIRootViewModel::Instance();
  // Pressing the button again must not open a second panel on top, so one way back to the city is
  // enough and the callback counts 1.
  hud.OnStoreButtonPressed();  // already open
  stage.frames(60);
  EXPECT_EQ(top(), "StorePanel");
  hud.GoToCityPanel();
  until([&] { return !ToDoList::Busy(); });
  EXPECT_EQ(closed, 1);
  hud.GoToCityPanel();  // no effect any more
}

TEST_F(Tools, TheTipDescribesThePlan) {
  ShowBuildTools();
  stage.frames(30);
  auto* box = find("Tools")->get<BuildModeViewModel>();
  ASSERT_TRUE(box);
  BuildModeModel& plan = *root->BuildModeModel;
  plan.BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ZONE, ZoneType::HOME});
  stage.frames(30);
  plan.Set({-5, -1}, std::make_shared<TileData>("BuildingHomeBasic_0", 0));
  EXPECT_EQ(box->GetPlanned(), "1 home");
  plan.Set({-4, -1}, std::make_shared<TileData>("BuildingHomeBasic_0", 0));
  auto& purse = root->LocalPlayerInfo->Blob.Inventory;
  for (const int32_t missing : {1, 0}) {  // the last coin counts
    // The purse is set relative to the cost. If the plan cost 200, the rounds would hold 199 and
    // then 200 coins, and exactly 200 must be enough.
    purse.Set("Coin", plan.GetPlanningCost() - missing);
    EXPECT_EQ(box->GetMissing(), missing);
    EXPECT_EQ(box->CannotAfford(), missing > 0);
    stage.frames(90);
    using enum BuildCostViewModel::CostState;
    EXPECT_EQ(box->object().below<BuildCostViewModel>(engine::Search::All)->GetCostState(),
              missing > 0 ? CANNOT_AFFORD : CAN_AFFORD);
    // The affordable round checks only the display. Applying it would use up the plan that the
    // last check still needs.
    if (missing == 0) continue;
    bool isRefused = false;
    const auto subscription = AudioRaised().on([&](const AudioRequest& sound) { isRefused |= sound.id == "No"; });
    box->OnApplyButton();
    // A refusal is heard as the "No" sound, and the plot in the city must still be empty some
    // frames later.
    EXPECT_TRUE(isRefused);
    stage.frames(30);
    EXPECT_EQ(buildingAt({-5, -1}), "BuildingEmpty") << "nothing may be built without enough coins";
  }
  // Planning an empty plot over the home at {-5, 2} counts as clearing, and is listed apart from
  // the two new homes.
  plan.Set({-5, 2}, std::make_shared<TileData>("BuildingEmpty", 0));
  EXPECT_EQ(box->GetPlanned(), "2 homes, 1 plot cleared");
}

TEST_F(Tools, TheToolsSayThatAClearedGiftIsNotLost) {
  constexpr TileCoordinates kLibrary(-5, -2), kHome(-5, 2);
  // The building covers two plots: the part marked O and, one step further in x, the part marked
  // X.
  const auto part = [](TileReference offset) { return std::make_shared<TileData>("BuildingLibrary", offset); };
  const std::vector<ModifyCityAction> library{{kLibrary.x, kLibrary.y, part(TileReference::O)},
                                              {kLibrary.x + 1, kLibrary.y, part(TileReference::X)}};
  // The library goes into the city itself in one transaction, so that erasing it concerns a
  // standing building and not a planned one.
  ASSERT_TRUE(root->TransactionProcessor->CommitAsync(std::make_shared<ModifyCity>("0", library)).value()->IsSuccess());
  openTools();
  // Erasing one of its two plots takes the whole building, which counts once and as stored, not as
  // a cleared plot.
  root->BuildModeModel->Erase(kLibrary);
  const auto* box = find("Tools")->get<BuildModeViewModel>();
  EXPECT_EQ(box->GetPlanned(), "1 building stored");
  root->BuildModeModel->Erase(kHome);
  // The order of the text is fixed: cleared plots come first although the library was erased
  // earlier.
  EXPECT_EQ(box->GetPlanned(), "1 plot cleared, 1 building stored");
}

TEST_F(Tools, ADemolitionCanBeUndone) {
  ShowBuildTools();
  stage.frames(30);
  root->BuildModeModel->BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ERASE, ZoneType::EMPTY});
  stage.frames(30);
  const auto* undo = find("Tools")->find("Undo")->get<engine::Graphic>();
  EXPECT_FALSE(undo->touchTarget) << "nothing is planned";
  root->BuildModeModel->Erase({-5, 2});
  // The same graphic is read again without a frame in between, so undo has to accept touches as
  // soon as the plan changes.
  EXPECT_TRUE(undo->touchTarget);
}

// The refund fills the purse, so the coins that waited go to another home.
TEST_F(Tools, NothingThatWaitsAtAClearedBuildingIsLost) {
  constexpr TileCoordinates kHome(-5, 2);
  setPrices();
  PlayerBlob& player = root->LocalPlayerInfo->Blob;
  // Leaves room for exactly 50 coins, which is what clearing the home pays back. The 26 coins
  // waiting there then no longer fit.
  player.Inventory.Set("Coin", BuffHelper::GetMaxGold(*root->ProtoDB, player) - 50);
  kit::acceptSave(*root->TransactionProcessor);
  const std::vector<ModifyTapToCollectBankAction> earnings{{kHome.x, kHome.y, {{"EPGreen", 3}, {"Coin", 26}}}};
  const auto earning = std::make_shared<BankTapToCollectCurrency>(
      "0", earnings, BankTapToCollectCurrency::CollectReason::NORMAL, base::offsetNow());
  earning->IsReward = true;
  ASSERT_TRUE(root->TransactionProcessor->CommitAsync(earning).value()->IsSuccess());
  stage.frames(90);
  ShowBuildTools();
  stage.frames(30);
  root->BuildModeModel->Erase(kHome);
  // A negative cost is a refund; the rest of the test relies on it being exactly the free room in
  // the purse.
  ASSERT_EQ(root->BuildModeModel->GetPlanningCost(), -50);
  find("Tools")->get<BuildModeViewModel>()->OnApplyButton();
  const auto& roofs = player.Cities["0"]->TapToCollect;
  // Waits for both the cleared plot and the removal of its waiting earnings, since the two need
  // not happen in the same frame.
  until([&] { return root->GameboardModel->Get(kHome)->IsEmptyPlot() && !roofs.contains(kHome.index); });
  EXPECT_EQ(player.GetInventoryAmount("EPGreen"), 3);
  // Adds up the coins over every building, because the test does not care which home receives
  // them. Entries without coins count as 0.
  const auto waitingCoins = [&] {
    int32_t sum = 0;
    for (const auto& [tileIndex, waiting] : roofs) sum += waiting->Payload.valueOr("Coin", 0);
    return sum;
  };
  // A total of 26 means that the coins were moved whole, neither lost nor doubled.
  until([&] { return waitingCoins() == 26; });
  // Maximum - 50 + 50 fills the purse exactly, so none of the waiting coins went into it.
  EXPECT_EQ(player.GetInventoryAmount("Coin"), BuffHelper::GetMaxGold(*root->ProtoDB, player));
}

TEST_F(Tools, TheCostOfAPlanPaysForIt) {
  constexpr TileCoordinates kFree(-5, 0);
  openTools();
  const Observable<bool> canConfirm(true);
  auto& bill = find("Tools")->add<CakeToolViewModel>();
  // Before Initialize the bill has neither tools nor a permission to look at, and must refuse.
  EXPECT_FALSE(bill.CanConfirm()) << "nothing is known yet";
  bill.Initialize(find("Tools")->get<BuildModeViewModel>(), &canConfirm);
  EXPECT_FALSE(bill.HasCost());
  root->BuildModeModel->BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ROAD, ZoneType::ROAD});
  root->GameboardInputSystem->OnClick.raise(kFree);
  EXPECT_TRUE(bill.CanConfirm());
  EXPECT_EQ(bill.GetCost(), root->BuildModeModel->GetPlanningCost());
  bool isTold = false;
  // Subscribes only after the tap, so the flag can be set by nothing but the clearing of the plan.
  const auto following = root->BuildModeModel->TilesChanged.on([&] { isTold = true; });
  root->BuildModeModel->ClearPlanning();
  EXPECT_TRUE(isTold) << "the purse must no longer show what it would cost";
  // The plan was just cleared, so the road has to be planned again before it can be paid for.
  root->GameboardInputSystem->OnClick.raise(kFree);
  stage.frames(30);
  bill.ConfirmButton();
  // The condition is evaluated again while the tools close, so the check inside covers their whole
  // way out. The tools may already be gone by then, hence the null checks.
  until([&] {
    const engine::SceneObject* tools = find("Tools");
    const engine::SceneObject* undo = tools ? tools->find("Undo") : nullptr;
    EXPECT_FALSE(undo && undo->find("NoUndo")->active()) << "the tools leave as they were when they were paid";
    return !ToDoList::Busy();
  });
  EXPECT_EQ(root->GameboardModel->ZoneAt(kFree.index), ZoneType::ROAD);
}

// A player who plans one plot after the other must not buy, or miss, with the next tap.
TEST_F(Tools, NothingButTheCityTakesTheNextTapAroundAPlan) {
  openTools();
  root->BuildModeModel->BuildModeTarget.SetValue(BuildModeModel::Target{BuildModeType::ZONE, ZoneType::HOME});
  stage.frames(30);
  root->GameboardInputSystem->OnClick.raise({-5, 0});
  ASSERT_TRUE(root->BuildModeModel->AnyPlanningChanges());
  // Gives everything that appears around a new plan time to arrive before the screen is searched.
  stage.frames(180);
  std::vector<engine::Hit> hits;
  // Covers 5 by 4 plots around the planned home, from {-7, -1} to {-3, 2}. For x = -2 and y = -1
  // the point is (-6.5, 0, -0.5), the centre of plot {-7, -1}.
  for (int x = -2; x <= 2; ++x) {
    for (int y = -1; y <= 2; ++y) {
      const glm::vec3 pixel = UIContext::Instance().CityCamera->worldToScreen({-4.5f + x, 0, 0.5f + y});
      engine::EventSystem::current().findHits(pixel, hits);
    }
  }
  // Things may lie over the plots as long as none of them handles clicks, because then the tap
  // still reaches the city.
  for (const engine::Hit& hit : hits) EXPECT_FALSE(hit.object->get<engine::IClickHandler>()) << hit.object->name();
}

TEST_F(Tools, TheBackKeyDoesNotCloseToolsThatALessonOpened) {
  ShowBuildTools();
  stage.frames(60);
  InputLimits& limits = InputSystem::Instance().Limits;
  const InputLimits::Roots hinted;
  // Stands in for a lesson that limits the input to its hints. The old function is kept, because
  // the input system outlives this test while the lambda refers to a local variable.
  const auto before = std::exchange(limits.HintUI, [&] { return &hinted; });
  for (int press = 0; press < 2; ++press) {  // "Leave the game?", and back
    root->BackButtonStack->OnBackButton();
    stage.frames(60);
  }
  // Has to be put back before the test ends, or the input system would keep a reference to the
  // dead local.
  limits.HintUI = before;
  // The checks below use the controller on top, so they need a screen that is still open.
  ASSERT_TRUE(ToDoList::Busy());
  EXPECT_EQ(top(), "BuildAll");
  EXPECT_FALSE(dynamic_cast<BuildAllController&>(*ToDoList::Instance().Controller()).IsClosing());
}

TEST_F(Tools, ADiscoveredBuildingIsAnnouncedOnce) {
  const ProtoBuilding& found = ProtoBuilding::Find(*root->ProtoDB, "BuildingPark_2");
  // Only a building marked for celebration is announced, so without this mark the count would say
  // nothing.
  ASSERT_TRUE(found.ConstructionData.Celebrate);
  // The same discovery is raised twice in a row, and the second one has to be swallowed.
  for (int time = 0; time < 2; ++time) root->BuildModeModel->Discovered.raise({-5, -1}, found);
  int dialogCount = 0;
  for (int frame = 0; frame < 600; ++frame) {
    // Looks at frames 119, 239, 359, 479 and 599, and closes whatever is open. A second
    // announcement waiting behind the first would be counted at the next look, so 600 frames are
    // enough to catch it.
    if (frame % 120 == 119 && ToDoList::Busy()) {
      ++dialogCount;
      ToDoList::Instance().Controller()->OnBackButton();
    }
    stage.frame();
  }
  EXPECT_EQ(dialogCount, 1);
}

}  // namespace
}  // namespace game
