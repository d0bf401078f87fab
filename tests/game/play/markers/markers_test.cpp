// The bubbles of buildings, over the shipped city.
#include <gtest/gtest.h>

#include <set>

#include "base/tasks/clock.h"
#include "engine/device/input.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"
#include "engine/ui/label.h"
#include "engine/ui/picture.h"
#include "engine/ui/widgets/button.h"
#include "game/city/agents/city_sim.h"
#include "game/city/city_systems.h"
#include "game/city/complaints/complaint_system.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/rates/city_sim_fast.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/save/player_records.h"
#include "game/input/input_system.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/markers/building_markers.h"
#include "game/play/markers/collect_bubble.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/markers/makes_room.h"
#include "game/play/quests/interface_points.h"
#include "game/shell/local_player_info.h"
#include "game/shell/translate.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/free_room.h"
#include "game/ui/context/overlay_place.h"
#include "game/ui/pickups/doober.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/pickups/purse.h"
#include "game/ui/screens/back_button.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/board/frozen_tiles.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "game/view/life/bounce.h"
#include "tests/kit/changed_save.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

// Runs a played city frame by frame and checks the bubbles that hang over its buildings: which
// appear, which give way, and what a tap on them does. A test changes the model or raises a
// system's event, lets frames pass so that the markers can follow, and then looks through the
// world for GuitarPick components by the beginning of their object's name. The helpers here share
// the stage and root of the played city. Looking up or tapping a bubble passes no frames, so
// frames must have passed since the change that calls for it.
struct Markers : testing::Test, kit::PlayedCity {
  std::vector<std::string> shownBubbles(std::string_view kind) {
    // The list is read 30 frames after the call, so each call also moves the game on. Tests that
    // poll with it inside until() rely on this.
    stage.frames(30);
    std::vector<std::string> names;
    // Content is not looked at, so a bubble that exists but is switched off for lack of room is
    // counted as well. Tests about visibility check Content->activeSelf() themselves.
    for (const GuitarPick* bubble : engine::World::current().all<GuitarPick>())
      if (bubble->object().name().starts_with(kind)) names.emplace_back(bubble->object().name());
    return names;
  }
  int32_t firstHome() {
    // The first match in the order of TileDict is taken, so repeated calls agree as long as the
    // homes stay as they are. Without a home the result is 0, which can't be told from a tile with
    // that index.
    for (const auto& [tile, data] : root->GameboardModel->City()->TileDict.Items())
      if (data->Id.value_or("").starts_with("BuildingHome")) return tile;
    return 0;
  }
  // Bubbles are allowed everywhere here; the room between the counters has its own tests.
  void SetUp() override {
    // A FreeRoom that stays active would shrink or hide bubbles near the counters, and tests about
    // something else would then depend on where the camera looks. Tests of the room itself add
    // their own after this.
    for (FreeRoom* room : engine::World::current().all<FreeRoom>()) room->object().setActive(false);
  }
  TileCoordinates plotFarFromRoads() const {
    const GameboardModel& board = *root->GameboardModel;
    const auto found = std::ranges::find_if(board.empty, [&](int32_t tile) {
      // The nine steps cover the plot and its eight neighbours: i = 0 gives (-1, -1), i = 4 the
      // plot itself and i = 8 gives (1, 1). One road among them rules the plot out.
      for (int32_t i = 0; i < 9; ++i) {
        if (board.IsRoad(TileCoordinates(tile) + TileCoordinates(i % 3 - 1, i / 3 - 1))) return false;
      }
      return root->LandSubdivisionSystem->IsUnlocked(tile);
    });
    // Throwing ends the test here with a clear reason, rather than dereferencing the end of the
    // range below.
    if (found == board.empty.end()) throw base::BadOperation("there is a road everywhere");
    return TileCoordinates(*found);
  }
  // Returns the first match and throws if there is none, so a tap on a missing bubble fails the
  // test. The reference is good just until the bubble is destroyed, so look it up again after
  // frames in which it may have gone.
  static GuitarPick& bubble(std::string_view kind) {
    for (GuitarPick* candidate : engine::World::current().all<GuitarPick>())
      if (candidate->object().name().starts_with(kind)) return *candidate;
    throw base::BadOperation("there is no bubble " + std::string(kind));
  }
  // The click handler is called directly, without the input system, so neither the position of the
  // finger nor the length of the press plays a part. ALongHoldOnABubbleMeansTheHouseBehindIt posts
  // real touches instead.
  void tapBubble(std::string_view kind) {
    engine::PointerEvent event;
    bubble(kind).OnPointerClicked(event);
  }
};

// Complaints need their flag in the player's save, which the constructor sets before a test body
// runs. Tests that derive from Markers directly must set it themselves.
struct ComplaintBubbles : Markers {
  ComplaintBubbles() { root->LocalPlayerInfo->Blob.Flags.Set("complaints", 1); }
  size_t shown() { return shownBubbles("Complaint").size(); }
  ComplaintSystem& system = *root->Systems->ComplaintSystemHappiness;
  // Looked up once while the fixture is built, which works because the base class has loaded the
  // city by then. Later changes to the city don't alter it.
  const int32_t home = firstHome();
};

TEST_F(ComplaintBubbles, StayUntilTheHomeIsHappy) {
  EXPECT_EQ(shown(), 0u);
  // Three rounds are one more than the limit of two. If a closed complaint still took up a place,
  // the third round would show no bubble.
  for (int time = 0; time < 3; ++time) {  // only two are heard at a time
    system.SpawnComplaint.raise(home);
    EXPECT_EQ(shownBubbles("Complaint"), std::vector<std::string>{"ComplaintGuitarPickHappiness"});
    system.CloseComplaint.raise(home);
    EXPECT_EQ(shown(), 0u);
  }
}

TEST_F(ComplaintBubbles, ShowTheReasonUntilThePlayerGoesBack) {
  system.SpawnComplaint.raise(home);
  ASSERT_EQ(shown(), 1u);
  tapBubble("Complaint");
  // The bubble is looked up again on each call, so the check holds no reference across the frames
  // in between.
  const auto isOpen = [] { return bubble("Complaint").object().get<MakesRoom>()->Details->activeSelf(); };
  stage.frames(2);
  EXPECT_TRUE(isOpen());
  root->BackButtonStack->OnBackButton();
  stage.frames(2);
  EXPECT_FALSE(isOpen());
  EXPECT_FALSE(ToDoList::Busy()) << "the game must not ask whether to quit";
  system.CloseComplaint.raise(home);
  EXPECT_EQ(shown(), 0u);
}

TEST_F(ComplaintBubbles, AreTooFewToHideTheCity) {
  const auto neighbour = [&](int32_t step) { return (TileCoordinates(home) + TileCoordinates(step, 0)).index; };
  // The home and the two tiles beside it complain, one more than may be shown. The third is turned
  // down rather than kept for later.
  for (const int32_t step : {0, 1, 2}) system.SpawnComplaint.raise(neighbour(step));
  EXPECT_EQ(shown(), 2u);
  // The tile whose complaint was turned down is closed too, which must do no harm and must not
  // bring up a bubble.
  for (const int32_t step : {0, 1, 2}) system.CloseComplaint.raise(neighbour(step));
  EXPECT_EQ(shown(), 0u);
}

// A quest may need what the guests of a landmark leave there.
TEST_F(ComplaintBubbles, OfALandmarkComeHoweverManyHomesComplain) {
  kit::acceptSave(*root->TransactionProcessor);
  place(plotFarFromRoads(), "BuildingPostOffice");
  // Two homes use up both places for ordinary complaints first, so the bubble of the post office
  // can appear only if it isn't held to the same limit.
  for (const int32_t step : {0, 1})
    system.SpawnComplaint.raise((TileCoordinates(home) + TileCoordinates(step, 0)).index);
  // Nothing is spawned by hand for the post office: its complaint has to come out of the
  // simulation's own report about a building without a road.
  root->Systems->CitySimFast->OnReport.raise();
  until([&] { return std::ranges::count(shownBubbles("Complaint"), "ComplaintGuitarPickRoads") == 1; });
}

TEST_F(ComplaintBubbles, ReturnSomeTimeAfterThePlayerHasDismissedThem) {
  // Raises the complaint anew and then counts. The wait at the end needs this, since a complaint
  // that comes too soon after a dismissal is dropped and has to be made again.
  const auto complain = [&] {
    system.SpawnComplaint.raise(home);
    return shown();
  };
  ASSERT_EQ(complain(), 1u);
  tapBubble("Complaint");
  // The tapped bubble gets time to unfold before the button inside its details is pressed.
  stage.frames(30);
  engine::PointerEvent finger;
  bubble("Complaint").object().find("Face/More/Buttons/Done")->get<engine::Button>()->OnPointerClicked(finger);
  EXPECT_EQ(complain(), 0u) << "not at once";
  until([&] { return complain() == 1; });
}

TEST_F(Markers, ABuildingWithoutARoadOffersToLayOne) {
  const GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  // Starting from the farthest zoom makes the check at the end meaningful: a value above 0.3 can
  // then come only from the game moving closer for road building.
  root->GameboardCameraSystem->Zoom.SetValue(0);
  root->LocalPlayerInfo->Blob.Flags.Set("complaints", 1);
  const TileCoordinates tile = plotFarFromRoads();
  kit::acceptSave(*root->TransactionProcessor);
  place(tile, "BuildingHomeBasic_0");
  stage.frames(2);
  // The event is raised on the system for isolated buildings, so the test need not wait until the
  // simulation notices the missing road.
  root->Systems->ComplaintSystemIsolated->SpawnComplaint.raise(tile.index);
  ASSERT_EQ(shownBubbles("Complaint"), std::vector<std::string>{"ComplaintGuitarPickRoads"});
  tapBubble("Complaint");
  stage.frames(30);
  engine::PointerEvent finger;
  bubble("Complaint").object().find("Face/More/Buttons/Done")->get<engine::Button>()->OnPointerClicked(finger);
  // Pressing Done on this complaint leads into road building, unlike the one about happiness,
  // where it dismisses the bubble.
  until([&] { return root->BuildModeModel->BuildMode.Value() == BuildModeType::ROAD; });
  EXPECT_EQ(shownBubbles("Complaint").size(), 0u);
  // Existence is not enough here: IsWanted() is asked too, so a marker that is still in the world
  // but on its way out does not count.
  const auto isMarked = [] {
    return std::ranges::any_of(engine::World::current().all<GuitarPick>(), [](const GuitarPick* bubble) {
      return bubble->object().name() == "MissingRoadGuitarPick" && bubble->IsWanted();
    });
  };
  until(isMarked);
  EXPECT_GT(camera.Zoom.Value() + camera.ExtraZoom.Value(), 0.3f) << "its plots must be large enough for a finger";
  // Leaving road building must take the markers away again, as they make sense just while roads
  // can be laid.
  ToDoList::Instance().Controller()->OnBackButton();
  until([&] { return !isMarked(); });
}

TEST_F(Markers, WhatAComplaintSaysIsShownBelowTheCountersFromAnyDistance) {
  root->LocalPlayerInfo->Blob.Flags.Set("complaints", 1);
  root->Systems->ComplaintSystemHappiness->SpawnComplaint.raise(firstHome());
  // Both ends of the zoom and its middle are tried, because the camera has to travel a different
  // way from each to bring the house to the same point.
  for (const float zoom : {0.0f, 0.5f, 1.0f}) {
    root->GameboardCameraSystem->Zoom.SetValue(zoom);
    ASSERT_EQ(shownBubbles("Complaint").size(), 1u);
    tapBubble("Complaint");
    stage.frames(60);
    const auto& roof = bubble("Complaint").Follow;
    // The roof that the bubble follows is measured, not the bubble. Viewport coordinates run from
    // 0 to 1, so the target is the middle across and slightly below the middle in height, which
    // leaves room above for the text.
    const glm::vec3 point = UIContext::Instance().CityCamera->worldToViewport(roof->transform().position());
    EXPECT_NEAR(point.x, 0.5f, 0.02f) << zoom;
    EXPECT_NEAR(point.y, 0.45f, 0.02f) << zoom;
    root->BackButtonStack->OnBackButton();  // it closes
  }
}

TEST_F(Markers, AHeroBringsSomethingHomeOnce) {
  const auto action = std::make_shared<CitizenActionData>();
  action->ActionNumber = 3, action->Number = 1, action->Id = "PainterSketches", action->Tile = firstHome();
  // The end lies 5 seconds ahead, so the first tap comes too early and the frames further down can
  // carry the clock past it.
  action->EndTime = base::offsetNow().plus(base::TimeSpan::exactSeconds(5));
  root->GameboardModel->CitizenActions.Add(action);
  ASSERT_EQ(shownBubbles("CitizenAction"), std::vector<std::string>{"CitizenActionGuitarPick"});
  // Counts the rising texts by their key, so the refusal, which is a text of the same class, is
  // not mistaken for a collected reward.
  const auto rising = [] {
    return std::ranges::count(engine::World::current().all<FlyoffTextSimple>(), "CitizenActionFlyoff_EPViolet",
                              &Flyoff::GetLocKey);
  };
  tapBubble("CitizenAction");
  EXPECT_EQ(rising(), 0) << "the action has not finished yet";
  stage.frame();
  EXPECT_TRUE(Flyoff::IsShowing("StillBusy"));
  const auto* refusal = engine::World::current().first<FlyoffTextSimple>();
  ASSERT_TRUE(refusal);
  // Some of the 5 seconds have gone by in the 30 frames of shownBubbles(), hence at least 4 and
  // not exactly 5.
  EXPECT_GE(refusal->GetAmount(), 4) << "the seconds that are left";
  // The bar shows the part that is done: 9 of 14 seconds are about 0.64. The tolerance leaves room
  // for the frames that have passed.
  EXPECT_NEAR(bubble("CitizenAction").object().find("Time/Bar/Filled")->get<engine::Picture>()->amount(), 0.65f, 0.1f)
      << "5 of 14 seconds are left";
  // 60 frames of 0.1 seconds make 6 seconds, which is past the end of the action.
  for (int i = 0; i < 60; ++i) stage.frame(0.1);
  tapBubble("CitizenAction");
  // The second tap follows without a frame in between, before any answer could arrive, and must
  // not bring the reward twice.
  tapBubble("CitizenAction");
  EXPECT_EQ(rising(), 1);
  until([&] { return rising() == 0; });
  until([&] {
    tapBubble("CitizenAction");
    return rising() == 1;
  });  // the save does not have this action, so its collection was refused: the player may try again

  // The copy keeps the tile, the reward and the end time, which has passed. Only the number
  // differs, so the marker must tell actions apart by it and not refuse the new one as already
  // collected.
  const auto next = std::make_shared<CitizenActionData>(*action);  // another hero has come to the same house
  next->ActionNumber = 4;
  root->GameboardModel->CitizenActions.Clear();
  root->GameboardModel->CitizenActions.Add(next);
  // Another 6 seconds let the earlier text finish, so the count below starts from zero.
  for (int i = 0; i < 60; ++i) stage.frame(0.1);
  ASSERT_EQ(rising(), 0);
  tapBubble("CitizenAction");
  EXPECT_EQ(rising(), 1);
}

TEST_F(Markers, AHeroIsBusyOverTheMiddleOfALargeBuilding) {
  // The library covers both tiles. The first holds the building, the second just refers back to it
  // through its X offset, and the action is placed on the second.
  const TileCoordinates first(-5, 0), second(-4, 0);
  root->CitySim->Commit(std::make_shared<ModifyCity>(
      root->GameboardModel->CityId.Value(),
      std::vector<ModifyCityAction>{
          {first.x, first.y, std::make_shared<TileData>("BuildingLibrary", 0)},
          {second.x, second.y, std::make_shared<TileData>("BuildingLibrary", TileReference::X)}}));
  const auto action = std::make_shared<CitizenActionData>();
  action->ActionNumber = 3, action->Number = 1, action->Id = "PainterSketches", action->Tile = second.index;
  action->EndTime = base::offsetNow();
  root->GameboardModel->CitizenActions.Add(action);
  ASSERT_EQ(shownBubbles("CitizenAction"), std::vector<std::string>{"CitizenActionGuitarPick"});
  const glm::vec3 middle = root->ShownBoard->buildings.GetBuilding(first)->transform().position(),
                  marked = bubble("CitizenAction").Follow->transform().position();
  // Height is left out, as the bubble hangs at the roof and the building's position is at its
  // foot. What counts is that the bubble is over the building and not over the tile with the
  // action.
  EXPECT_EQ(glm::vec2(marked.x, marked.z), glm::vec2(middle.x, middle.z));
  EXPECT_TRUE(root->ShownBoard->root.below<BuildingMarkers>()->HandleTap(first)) << "a tap on the building counts";
}

TEST_F(Markers, AParkShowsAStarAsSoonAsItHasEnoughAnimals) {
  const TileCoordinates tile(-5, -1);
  // 7 is the last count that is too low and 8 the first that suffices. Each round sets a new
  // TileData, so the change reaches the markers through TileDict.
  for (const int32_t animals : {7, 8}) {
    const auto park = std::make_shared<TileData>("BuildingPark_0", 7);
    park->Xp = animals;
    root->GameboardModel->City()->TileDict.Set(tile.index, park);
    EXPECT_EQ(shownBubbles("LevelUp").size(), animals < 8 ? 0u : 1u) << animals;
  }
  GameboardModel& board = *root->GameboardModel;
  // The same city is shown as if it belonged to another player, so what differs is the visit and
  // not the park.
  board.Visit(sdk::Pid(20000000002), board.Blob(), "0", board.City());
  EXPECT_EQ(shownBubbles("LevelUp").size(), 0u) << "only its owner can do this";
  board.EndVisit();
  until([&] { return shownBubbles("LevelUp").size() == 1; });

  const auto action = std::make_shared<CitizenActionData>();
  action->ActionNumber = 3, action->Number = 1, action->Id = "PainterSketches", action->Tile = tile.index;
  action->EndTime = base::offsetNow();
  board.CitizenActions.Add(action);
  until([&] { return shownBubbles("LevelUp").empty(); });  // a hero has come, whose bubble replaces it
  EXPECT_EQ(shownBubbles("CitizenAction").size(), 1u);
  board.CitizenActions.Clear();
  until([&] { return shownBubbles("LevelUp").size() == 1; });
  EXPECT_EQ(shownBubbles("CitizenAction").size(), 0u);

  // The save must accept the upgrade before the tap, since the park becomes BuildingPark_1 through
  // a transaction.
  kit::acceptSave(*root->TransactionProcessor);
  tapBubble("LevelUp");
  until([&] { return root->GameboardModel->Get(tile)->Id == "BuildingPark_1"; });
}

TEST_F(Markers, ABubbleWaitsForTheRoofThatItBelongsTo) {
  const TileCoordinates tile(-5, -1);
  const auto park = std::make_shared<TileData>("BuildingPark_0", 7);
  park->Xp = 8;
  GameboardViewCity& city = root->ShownBoard->buildings;
  // While the tile is frozen the view keeps showing the old state although the model already has
  // the park. A bubble placed now would hang at the height of the wrong roof.
  base::Hold asBefore = FrozenTiles::Freeze(city.object(), {tile.index});  // as during a merge
  root->GameboardModel->City()->TileDict.Set(tile.index, park);
  stage.frames(30);
  asBefore.release();
  ASSERT_EQ(shownBubbles("LevelUp").size(), 1u);
  // Equal heights show that the bubble took its anchor from the building that appeared after the
  // release.
  EXPECT_EQ(bubble("LevelUp").Follow->transform().position().y,
            city.GetBuilding(tile)->find("CoinAnchor")->transform().position().y);
}

TEST_F(Markers, ASignDoesNotHideItsOwnBubbleWhenItHops) {
  const TileCoordinates tile(4, 1);
  // Reaching exactly the score that the plot asks for is enough to make the sign offer it.
  root->GameboardModel->CityScore.SetValue(root->LandSubdivisionSystem->GetSubdivision(tile.index)->UnlockAmount);
  ASSERT_EQ(shownBubbles("Unlock").size(), 1u);
  engine::SceneObject& sign = *root->ShownBoard->land.SignAt(tile);
  Bounce::Begin(sign);
  float top = 0;
  // The highest point over the whole hop is collected, since the sign may be back on the ground
  // when the frames are over.
  for (int frame = 0; frame < 60; ++frame) {
    stage.frame();
    sign.each<engine::MeshFilter>([&](const engine::MeshFilter& part) {
      const engine::Bounds& box = part.mesh()->bounds();
      // The top of each box is measured at its near and its far end, because a sign that leans has
      // one of them higher than the other.
      top =
          std::max({top, part.transform().toWorld(box.high).y, part.transform().toWorld({0, box.high.y, box.low.z}).y});
    });
  }
  // Makes sure that something was measured. If no mesh had been found, top would still be 0 and
  // the next check would mean nothing.
  EXPECT_GT(top, 1);
  EXPECT_GT(bubble("Unlock").Follow->transform().position().y, top);
}

TEST_F(Markers, EachVisitOfANeighbourIsShownAfterTheFirstLessons) {
  const int32_t home = firstHome();
  // A visit that exists before the lessons have reached that point must stay without a bubble.
  root->GameboardModel->City()->VisitData.Set(home, std::make_shared<std::vector<TileVisit>>(1, TileVisit(7, {})));
  EXPECT_EQ(shownBubbles("Visit"), std::vector<std::string>{});
  startAt("Quest004");
  auto& visits = root->GameboardModel->City()->VisitData;
  // Two visits to one home are needed to see that a tap accepts one of them and leaves the other
  // for the next tap.
  visits.Set(home, std::make_shared<std::vector<TileVisit>>(2, TileVisit(7, {})));
  kit::acceptSave(*root->TransactionProcessor);
  for (size_t shown = 1; shown <= 2; ++shown) {
    stage.frames(30);
    tapBubble("VisitGuitarPick");
    stage.frames(3);
    // The count grows from 1 to 2 because the first note is still rising when the second one
    // starts.
    EXPECT_EQ(engine::World::current().all<FlyoffTextVisitor>().size(), shown);
    const auto* left = visits.TryGetValue(home);
    // After the last visit the home has no entry any more, so a null pointer counts as none left:
    // 1 after the first tap, 0 after the second.
    EXPECT_EQ(left ? (*left)->size() : 0, 2 - shown) << "a visit that was seen must not be shown again";
  }
}

TEST_F(Markers, AVisitOnAnyTileOfALargeBuildingCanBeAccepted) {
  startAt("Quest004");
  const TileCoordinates first(-5, 0), second(-4, 0);
  const int32_t part = second.index;
  auto& visits = root->GameboardModel->City()->VisitData;
  root->CitySim->Commit(std::make_shared<ModifyCity>(
      root->GameboardModel->CityId.Value(),
      std::vector<ModifyCityAction>{
          {first.x, first.y, std::make_shared<TileData>("BuildingLibrary", 0)},
          {second.x, second.y, std::make_shared<TileData>("BuildingLibrary", TileReference::X)}}));
  stage.frames(120);
  // The visit is filed under the tile that merely refers to the building. Accepting it must clear
  // this entry, not look for one under the building's first tile.
  visits.Set(part, std::make_shared<std::vector<TileVisit>>(1, TileVisit(7, {})));
  kit::acceptSave(*root->TransactionProcessor);
  stage.frames(30);
  EXPECT_EQ(shownBubbles("Visit").size(), 1u);
  tapBubble("VisitGuitarPick");
  stage.frames(30);
  EXPECT_EQ(visits.TryGetValue(part), nullptr);
  EXPECT_EQ(shownBubbles("Visit").size(), 0u);
}

TEST_F(Markers, TheNoteOfAVisitWaitsForTheBuildingsPanel) {
  const int32_t home = firstHome();
  startAt("Quest004");
  root->GameboardModel->City()->VisitData.Set(home, std::make_shared<std::vector<TileVisit>>(1, TileVisit(7, {})));
  stage.frames(30);
  const auto flyoffCount = [] { return engine::World::current().all<FlyoffTextVisitor>().size(); };
  // The tap accepts the visit and Inspect() opens the panel right after it, so the note becomes
  // due just when the panel covers the city.
  engine::World::current().first<BuildingMarkers>()->HandleTap(TileCoordinates(home));
  root->GameboardInputSystem->Inspect(TileCoordinates(home));
  stage.frames(60);
  ASSERT_TRUE(ToDoList::Busy());
  EXPECT_EQ(flyoffCount(), 0u);
  ToDoList::Instance().Controller()->OnBackButton();
  // Stops at the first note, so that it is counted before it can rise and vanish. 120 frames are
  // the limit if none comes.
  for (int i = 0; i < 120 && flyoffCount() == 0; ++i) stage.frame();
  EXPECT_EQ(flyoffCount(), 1u);
}

TEST_F(Markers, EveryRoofGivesItsCoinsAlsoWithoutABubble) {
  std::vector<int32_t> rich;
  for (const auto& [tile, data] : root->GameboardModel->City()->TileDict.Items()) {
    // Empty zones have no roof, and a tile with an offset is just a further part of a larger
    // building. Either would spoil the count of nine separate roofs.
    if (rich.size() == 9 || data->ZoneType(*root->ProtoDB) == ZoneType::EMPTY || data->Offset != TileReference::O)
      continue;
    rich.push_back(tile);
    // 12 coins are enough for a bubble, so the limit of four below comes from the number of
    // markers and not from the amounts.
    root->GameboardModel->GetTapToCollectObservable(tile).Set("Coin", 12);
  }
  ASSERT_EQ(rich.size(), 9u);
  stage.frames(120);
  EXPECT_EQ(shownBubbles("BuildingCollect").size(), 4u) << "more markers would hide the city";
  auto* markers = engine::World::current().first<BuildingMarkers>();
  for (const int32_t tile : rich) EXPECT_TRUE(markers->HandleTap(TileCoordinates(tile))) << tile;
}

TEST_F(Markers, PointsForTheQuestGetTheirBubbleBeforeAnyCoins) {
  root->LocalPlayerInfo->Blob.CompletedQuest.SetValue("Quest006");  // the next one asks for a sun point
  // The list is used up from its end, so the buildings get 40, 20, 50 and 30 coins, then the green
  // points and last the yellow one. Taking the first four in order would miss the point that the
  // quest needs.
  std::vector<std::pair<std::string, int32_t>> earned{{"EPYellow", 1}, {"EPGreen", 2}, {"Coin", 30},
                                                      {"Coin", 50},    {"Coin", 20},   {"Coin", 40}};
  for (const auto& [tile, data] : root->GameboardModel->City()->TileDict.Items()) {
    if (earned.empty() || data->ZoneType(*root->ProtoDB) == ZoneType::EMPTY || data->Offset != TileReference::O)
      continue;
    root->GameboardModel->GetTapToCollectObservable(tile).Set(earned.back().first, earned.back().second);
    earned.pop_back();
  }
  stage.frames(2);  // before they make room for each other
  std::set<std::string> marked;
  for (const GuitarPick* bubble : engine::World::current().all<GuitarPick>()) {
    // The search includes inactive objects, and a bubble of another kind has no such model, so it
    // adds nothing to the set.
    const auto* model = bubble->object().below<BuildingCollectViewModel>(engine::Search::All);
    for (const std::string& item : model ? model->GetItems() : std::vector<std::string>())
      marked.insert(item + " " + std::to_string(model->AmountOf(item)));
  }
  // Four places go to the quest's point and then to the largest sums of coins. The 20 coins and
  // the green points, which the quest does not ask for, are left out.
  EXPECT_EQ(marked, (std::set<std::string>{"EPYellow 1", "Coin 50", "Coin 40", "Coin 30"}));
}

TEST_F(Markers, ATapOnARoofSaysThatThePurseIsFull) {
  const int32_t home = firstHome();
  // Far more than the purse holds, so there is no room left for even one coin.
  root->GameboardModel->AddCurrency("Coin", 1'000'000);
  root->GameboardModel->GetTapToCollectObservable(home).Set("Coin", 12);
  ASSERT_EQ(shownBubbles("BuildingCollect").size(), 1u);
  tapBubble("BuildingCollect");
  stage.frames(10);
  EXPECT_TRUE(Flyoff::IsShowing("PurseFull_Title"));
  // A refused tap must leave the earnings on the house, or the player would lose them.
  EXPECT_EQ(root->GameboardModel->GetTapToCollectObservable(home).Items().valueOr("Coin", 0), 12);
}

TEST_F(Markers, OnlyTheCoinsThatFitIntoThePurseFlyToIt) {
  auto& earnings = root->GameboardModel->GetTapToCollectObservable(firstHome());
  earnings.Set("Coin", 3);
  EXPECT_EQ(shownBubbles("BuildingCollect").size(), 0u) << "they are not worth a tap yet";
  earnings.Set("Coin", 12);
  stage.frames(60);
  ASSERT_EQ(shownBubbles("BuildingCollect").size(), 1u);
  // Filling the purse up to five coins short of its limit means that 5 of the 12 waiting coins
  // fit. The text that rises must name these 5 and not the 12.
  root->GameboardModel->AddCurrency("Coin", root->Purse->Room() - 5);
  tapBubble("BuildingCollect");
  EXPECT_EQ(std::ranges::count(engine::World::current().all<FlyoffTextSimple>(), 5, &FlyoffTextSimple::GetAmount), 1);
}

TEST_F(Markers, ABubbleTellsHowMuchWaitsAndGivesItAwayPieceByPiece) {
  root->GameboardCameraSystem->Zoom.SetValue(1);
  auto& earnings = root->GameboardModel->GetTapToCollectObservable(firstHome());
  earnings.Set("EPPink", 1);  // the player has not discovered it yet
  EXPECT_EQ(shownBubbles("BuildingCollect").size(), 1u) << "points are worth a tap, even without coins";
  earnings.Set("Coin", 12);
  ASSERT_EQ(shownBubbles("BuildingCollect").size(), 1u);
  // Writes the contents of the bubble as one line, with an icon that has begun to fade marked as
  // gone. One comparison thus covers items, amounts, order and fading.
  const auto bubbleText = [] {
    std::string text;
    for (const auto* icon : engine::World::current().all<BuildingCollectIconViewModel>())
      text += icon->Item() + " " + std::to_string(icon->GetAmount()) + (icon->GetIconAlpha() < 1 ? " gone, " : ", ");
    return text;
  };
  // Coins come first although the points were earned before them, so the order does not depend on
  // when something arrived.
  EXPECT_EQ(bubbleText(), "Coin 12, EPPink 1, ");
  earnings.Set("Coin", 15);
  EXPECT_EQ(bubbleText(), "Coin 15, EPPink 1, ");
  tapBubble("BuildingCollect");
  stage.frame(0.1);
  EXPECT_EQ(bubbleText(), "Coin 15 gone, EPPink 1, ");
  std::set<std::string> flying;
  // The pieces leave one after the other and may be gone again within a few frames. Names are
  // therefore gathered over 0.7 seconds instead of at one moment.
  for (int i = 0; i < 7; ++i) {
    stage.frame(0.1);
    for (const UIDoober* icon : engine::World::current().all<UIDoober>()) flying.insert(icon->object().name());
  }
  EXPECT_EQ(flying, std::set<std::string>{"doober(Clone)"})
      << "only coins fly, as the discovery is presented separately";
  EXPECT_EQ(bubbleText(), "Coin 15 gone, EPPink 1 gone, ") << "the text fades without moving";
  // With these the tap is 1.3 seconds ago, by which time the icons must have been removed and not
  // just be transparent.
  for (int i = 0; i < 5; ++i) stage.frame(0.1);
  EXPECT_EQ(bubbleText(), "");
}

// Otherwise a house under a bubble could not be moved, nor the city dragged there.
TEST_F(Markers, ALongHoldOnABubbleMeansTheHouseBehindIt) {
  root->GameboardCameraSystem->Zoom.SetValue(1);
  root->GameboardModel->GetTapToCollectObservable(firstHome()).Set("Coin", 12);
  ASSERT_EQ(shownBubbles("BuildingCollect").size(), 1u);
  int felt = 0;
  const auto subscription = root->GameboardInputSystem->OnPressed.on([&] { ++felt; });
  const GuitarPick& tapped = bubble("BuildingCollect");
  const auto* face = tapped.Content->get<engine::Rect>();
  const engine::Box box = face->box();
  const glm::vec3 middle = face->transform().toWorld(glm::vec3((box.low + box.high) / 2.0f, 0));
  // The bubble belongs to the interface, so its own camera turns the middle of its face into a
  // screen position. The point is worked out once, and the later rounds rely on the new bubble
  // standing at the same place.
  const glm::vec2 point = engine::cameraOf(tapped.object())->worldToScreen(middle);
  const auto finger = [&](engine::InputEvent::Kind kind) {
    engine::input().post({.kind = kind, .number = 0, .position = point});
  };
  // One case: how long the finger stays down, whether a lesson allows nothing but the bubble, and
  // how many presses the board has felt in total by then. The last case still expects 1 because
  // the lesson keeps its press away from the board.
  struct Press {
    double seconds;
    bool isLesson;
    int felt;
  };
  // Declared outside the loop because HintUI hands out its address, which must stay valid while
  // frames run.
  InputLimits::Roots onlyBubble;
  for (const Press& press : {Press{0.1, false, 0}, Press{0.6, false, 1}, Press{0.6, true, 1}}) {
    // The short tap of the first round collects the coins, so each round earns them again to have
    // a bubble. It may be a new object, hence the fresh reference below.
    root->GameboardModel->GetTapToCollectObservable(firstHome()).Set("Coin", 12);
    ASSERT_EQ(shownBubbles("BuildingCollect").size(), 1u) << press.seconds;
    onlyBubble = {engine::Ref<engine::SceneObject>(&bubble("BuildingCollect").object())};
    InputLimits& limits = InputSystem::Instance().Limits;
    const auto before = limits.HintUI;
    if (press.isLesson) limits.HintUI = [&] { return &onlyBubble; };
    finger(engine::InputEvent::Kind::TouchDown);
    // Frames of 0.05 seconds give two for the short press and about twelve for the long one, so a
    // hold is noticed while the finger is still down.
    for (double held = 0; held < press.seconds; held += 0.05) stage.frame(0.05);
    finger(engine::InputEvent::Kind::TouchUp);
    stage.frames(2);
    // Put back before the next round, as the replacement refers to variables of this test and must
    // not outlive it.
    limits.HintUI = before;
    EXPECT_EQ(felt, press.felt) << press.seconds << (press.isLesson ? ", in a lesson about the bubble" : "");
    for (int i = 0; i < 60; ++i) stage.frame(0.1);
  }
}

TEST_F(Markers, AHouseThatEarnsWhileItsCoinsFlyCanBeTappedAgain) {
  const int32_t home = firstHome();
  const std::vector<std::string> bubble{"BuildingCollectGuitarPick"};
  root->GameboardModel->GetTapToCollectObservable(home).Set("Coin", 12);
  ASSERT_EQ(shownBubbles("BuildingCollect"), bubble);
  tapBubble("BuildingCollect");
  stage.frame();
  const auto cityData = root->GameboardModel->City();
  const auto earnings = std::make_shared<TapToCollectData>();
  // The new coins are written straight into the city's data and the event is raised by hand, so
  // that they arrive while the first ones are still on their way.
  earnings->Payload.set("Coin", 9);
  cityData->TapToCollect.set(home, earnings);
  cityData->TapToCollectModified.raise(cityData->TapToCollect, TapToCollectModification::SET, home, "Coin", 9);
  // The new earnings must not bring the bubble back during the flight. After the 6 seconds below
  // it has to return without another event.
  EXPECT_EQ(shownBubbles("BuildingCollect").size(), 0u);
  for (int i = 0; i < 60; ++i) stage.frame(0.1);
  ASSERT_EQ(shownBubbles("BuildingCollect"), bubble);
  root->GameboardInputSystem->OnPickedUp.raise(TileCoordinates(home));  // lifting the house collects them, too
  EXPECT_EQ(shownBubbles("BuildingCollect").size(), 0u);
}

// From far above, neighbouring bubbles would overlap: one stands for all, and a complaint has priority.
TEST_F(Markers, BubblesMakeRoomForEachOther) {
  GameboardModel& board = *root->GameboardModel;
  const TileCoordinates home(firstHome());
  const TileCoordinates neighbours[] = {home, home + TileCoordinates(1, 0), home + TileCoordinates(0, 1)};
  for (const TileCoordinates tile : neighbours) board.GetTapToCollectObservable(tile.index).Set("Coin", 12);
  // Counts what can be seen, by Content, and not what exists. Each call passes 60 frames, so that
  // the camera and the choice of bubbles have settled before it looks.
  const auto bubblesAt = [&](float zoom) {
    root->GameboardCameraSystem->Zoom.SetValue(zoom);
    stage.frames(60);
    std::vector<GuitarPick*> visible;
    for (GuitarPick* bubble : engine::World::current().all<GuitarPick>()) {
      const std::string& name = bubble->object().name();
      if (bubble->Content->activeSelf() && (name.starts_with("BuildingCollect") || name.starts_with("Complaint")))
        visible.push_back(bubble);
    }
    return visible;
  };
  EXPECT_EQ(bubblesAt(1).size(), 3u);
  ASSERT_EQ(bubblesAt(0).size(), 1u);
  const engine::SceneObject* number = bubblesAt(0).front()->object().find("Face/Others");
  ASSERT_TRUE(number && number->activeSelf());
  // The number includes the bubble that carries it: three houses, one bubble, "3".
  EXPECT_EQ(number->below<engine::Label>()->text(), "3");

  root->LocalPlayerInfo->Blob.Flags.Set("complaints", 1);
  // Diagonally beside the home, on a tile that has no coins, so the complaint competes with the
  // three others without replacing one of them.
  const TileCoordinates sad = home + TileCoordinates(1, 1);
  root->Systems->ComplaintSystemHappiness->SpawnComplaint.raise(sad.index);
  ASSERT_EQ(bubblesAt(0).size(), 1u);
  EXPECT_EQ(bubblesAt(0).front()->object().name(), "ComplaintGuitarPickHappiness");
  root->Systems->ComplaintSystemHappiness->CloseComplaint.raise(sad.index);

  // With the complaint closed, the bubble of the coins has to come back by itself, as the tap
  // below needs it.
  ASSERT_EQ(bubblesAt(0).size(), 1u);
  engine::PointerEvent event;
  bubblesAt(0).front()->OnPointerClicked(event);
  stage.frames(2);
  EXPECT_EQ(bubblesAt(0).size(), 0u) << "one tap must collect them all";
}

TEST_F(Markers, NothingIsLeftOfABubbleUnderTheCounters) {
  engine::SceneObject& free = engine::makeObject("Free");
  // A square of 200 around the origin reaches from -100 to 100, and the boxes below are measured
  // against these borders.
  free.add<engine::Rect>().setSizeDelta({200, 200});
  free.add<FreeRoom>();
  // The upper border of the box lies exactly on that of the area, which still counts as fully
  // inside.
  EXPECT_EQ(FreeRoom::VisibleShare({{-50, -50}, {50, 100}}), 1);
  // Here 10 of 50 units stick out. That is a fifth, yet the result is already a half: the value
  // falls faster than the part that remains inside.
  EXPECT_EQ(FreeRoom::VisibleShare({{60, 0}, {110, 50}}), 0.5f) << "it shrinks as it leaves the area";
  EXPECT_EQ(FreeRoom::VisibleShare({{80, 0}, {180, 50}}), 0);
  // The second argument is half the size of the box: a half width of 30 keeps its centre at 100 -
  // 30 = 70.
  EXPECT_EQ(FreeRoom::NearestCentre({300, 0}, {30, 20}), glm::vec2(70, 0));
}

// A hero who walks along the border of the free room hops over it with each step.
TEST_F(Markers, ABubbleAtTheBorderIsHiddenOnceAndDoesNotFlicker) {
  root->LocalPlayerInfo->Blob.Flags.Set("complaints", 1);
  root->Systems->ComplaintSystemHappiness->SpawnComplaint.raise(firstHome());
  ASSERT_EQ(shownBubbles("Complaint").size(), 1u);
  const GuitarPick& complaint = bubble("Complaint");
  float right = -1e9f;
  // The right edge of the bubble is measured before there is any free room that could shrink it.
  for (const glm::vec3& corner : complaint.object().need<engine::Rect>().corners()) right = std::max(right, corner.x);
  engine::SceneObject& free = engine::makeObject("Free");
  free.add<engine::Rect>().setSizeDelta({2000, 4000});
  free.add<FreeRoom>();
  int changes = 0;
  for (int step = 0; step < 12; ++step) {
    const bool wasShown = complaint.RoomScale > 0;
    // The area is 2000 wide, so its right border is 1000 from its centre. It therefore lies 15
    // units inside the bubble's edge on even steps and 5 units beyond it on odd ones.
    free.transform().setPosition({right - 1000 + (step % 2 ? 5.0f : -15.0f), 0, 0});
    stage.frames(15);
    changes += wasShown != (complaint.RoomScale > 0);
  }
  // The first step hides the bubble. The 5 units to spare on the odd steps must not be enough to
  // bring it back, or it would change with every step.
  EXPECT_EQ(changes, 1);
}

// Below the counters a label is beside its house, and at the side of the screen it can't be above it.
TEST_F(Markers, ABubbleThatHadToMovePointsAtItsHouse) {
  const engine::Camera& camera = *UIContext::Instance().CityCamera;
  for (const glm::vec2 seenAt :
       {glm::vec2(0.3f, 0.8f), glm::vec2(0.7f, 0.8f), glm::vec2(0.1f, 0.4f), glm::vec2(0.5f, 0.4f)}) {
    engine::SceneObject& house = engine::makeObject("House");
    // The houses are placed by where they are seen: two high up under the counters, one at the
    // left side and one in the middle, each 12 units away from the camera.
    house.transform().setPosition(camera.viewportToWorld({seenAt, 12}));
    const engine::Ref<GuitarPick> plate(&GuitarPick::Spawn("MergingGuitarPick"));
    plate->Follow = engine::Ref<engine::SceneObject>(&house);
    stage.frames(60);
    const engine::Transform& tail = plate->Tail->transform();
    const glm::vec2 toHouse = glm::vec2(CityToInterface(house.transform().position()) - tail.position());
    // The tail's tip lies against its own up direction, so the negated vector is where it points.
    const glm::vec2 points(-tail.up());
    EXPECT_EQ(std::abs(points.x) > 0.5f, seenAt.y > 0.5f) << "only under the counters is it beside its house";
    // Above 0.7 the tail is off by less than about 45 degrees. Within 12 units the house is so
    // close to the tail that the direction says little, so it is not checked.
    EXPECT_TRUE(glm::length(toHouse) < 12 || glm::dot(glm::normalize(toHouse), points) > 0.7f)
        << seenAt.x << " " << seenAt.y << ": " << toHouse.x << " " << toHouse.y;
    engine::destroyNow(engine::Ref<engine::SceneObject>(&house));
    stage.frame();
    EXPECT_FALSE(plate) << "it must not outlive its house";
  }
}

TEST_F(Markers, SixBubblesAreShownAtMostAndTheOthersWait) {
  root->GameboardCameraSystem->Zoom.SetValue(0.5f);
  std::vector<engine::Ref<GuitarPick>> bubbles;
  for (int i = 0; i < 9; ++i) {
    engine::SceneObject& post = engine::makeObject("Post");
    // A grid of three by three, 4 units apart: x is -7, -3 or 1 and z is -4, 0 or 4. The posts are
    // spread out so that the limit decides and not a lack of space between neighbours.
    post.transform().setPosition({4.0f * static_cast<float>(i % 3) - 7, 0, 4.0f * static_cast<float>(i / 3) - 4});
    bubbles.emplace_back(&GuitarPick::Spawn("WrappedGuitarPick"));
    bubbles.back()->Follow = bubbles.back()->Owner = engine::Ref<engine::SceneObject>(&post);
  }
  const auto visibleCount = [&] {
    stage.frames(60);
    return std::ranges::count_if(bubbles, [](const auto& bubble) { return bubble->Content->activeSelf(); });
  };
  EXPECT_EQ(visibleCount(), 6);
  const auto first = std::ranges::find_if(bubbles, [](const auto& bubble) { return bubble->Content->activeSelf(); });
  // Taking away a visible bubble frees a place, which one of the three waiting must fill to make
  // six again.
  engine::destroy(engine::Ref<engine::SceneObject>(&(*first)->object()));
  bubbles.erase(first);
  EXPECT_EQ(visibleCount(), 6);
  root->GameboardInputSystem->Inspect(TileCoordinates(firstHome()));
  EXPECT_EQ(visibleCount(), 0) << "the building's panel needs the room";
}

TEST_F(Markers, ABubbleLeavesItsPlaceToTheNameOfANewHouse) {
  engine::SceneObject& post = engine::makeObject("Post");
  GuitarPick& bubble = GuitarPick::Spawn("BuildingCollectGuitarPick");
  bubble.Follow = bubble.Owner = engine::Ref<engine::SceneObject>(&post);
  until([&] { return bubble.Content->activeSelf(); });
  auto& name = SpawnFlyoff<FlyoffTextLocToken>("ui/flyoff_found", post);
  name.riseCurve = engine::Curve::linear(60, 60);  // as over a roof that is a little lower
  name.Initialize("DiscoveryFlyoff", TK("Dialogs", "BuildingHomeBasic_0_name"));
  for (int i = 0; i < 60; ++i) {
    // Checked after every frame, because a single frame with both of them visible would already be
    // an overlap.
    stage.frame();
    EXPECT_FALSE(name.transform().localScale().x > 0 && bubble.Content->activeSelf()) << i;
  }
  // Without this the loop above would also pass if the name had never appeared.
  EXPECT_GT(name.transform().localScale().x, 0);
  until([&] { return bubble.Content->activeSelf(); });
}

TEST_F(Markers, ASumRisesBesideABubbleAndABubbleKeepsAwayFromASign) {
  engine::SceneObject& post = engine::makeObject("Post");
  GuitarPick& bubble = GuitarPick::Spawn("BuildingCollectGuitarPick");
  bubble.Follow = bubble.Owner = engine::Ref<engine::SceneObject>(&post);
  stage.frames(60);
  const glm::vec2 tip(bubble.transform().position());
  // Roughly the area of the bubble's face: 60 wide and 50 high, beginning 20 above the tip of its
  // tail.
  const engine::Box face{tip + glm::vec2(-30, 20), tip + glm::vec2(30, 70)};
  auto& sum = SpawnFlyoff<FlyoffTextSimple>("ui/flyoff", post);
  // A flat curve keeps the sum 45 above the post, in the middle of the face's height. It can avoid
  // the face only by moving sideways.
  sum.riseCurve = engine::Curve::linear(45, 45);
  sum.Initialize("CarTapFlyoff_Coin", 12);
  stage.frames(20);
  const glm::vec2 words(sum.transform().position());
  EXPECT_FALSE(Overlap({words - 20.0f, words + 20.0f}, face)) << words.x << " " << words.y;
  EXPECT_TRUE(bubble.Content->activeSelf());

  OverlayPlace sign;
  for (int i = 0; i < 30; ++i) {
    // The place is claimed again in each frame. Once the loop ends the claim lapses although the
    // object still exists, and the bubble may return.
    sign.Take(OverlayKind::Sign, face);
    stage.frame();
  }
  EXPECT_FALSE(bubble.Content->activeSelf());
  until([&] { return bubble.Content->activeSelf(); });
}

TEST_F(Markers, AVisibleBubbleStaysForASecondAfterATouch) {
  engine::SceneObject& post = engine::makeObject("Post");
  const auto spawn = [&](const char* id) -> GuitarPick& {
    GuitarPick& bubble = GuitarPick::Spawn(id);
    bubble.Owner = bubble.Follow = engine::Ref<engine::SceneObject>(&post);
    return bubble;
  };
  const GuitarPick& coins = spawn("BuildingCollectGuitarPick");
  until([&] { return coins.Content->activeSelf(); });
  // A second finger touches a corner far from the bubble and is cancelled, so the touch counts
  // without tapping anything.
  for (const auto kind : {engine::InputEvent::Kind::TouchDown, engine::InputEvent::Kind::TouchCancel})
    engine::input().post({.kind = kind, .number = 1, .position = {5, 5}}), stage.frame();
  const GuitarPick& parcel = spawn("WrappedGuitarPick");  // more important
  // Both bubbles want the same post. After 40 frames the touch is less than a second ago, and the
  // 60 frames that follow take it past that.
  stage.frames(40);
  EXPECT_TRUE(coins.Content->activeSelf() && !parcel.Content->activeSelf()) << "the next tap may be meant for it";
  stage.frames(60);
  EXPECT_TRUE(parcel.Content->activeSelf() && !coins.Content->activeSelf());
}

TEST_F(Markers, ABubbleDoesNotHideAHouseThatIsBeingBuilt) {
  const TileCoordinates site(-1, -1);
  engine::SceneObject& post = engine::makeObject("Post");  // at the site's corner
  GuitarPick& bubble = GuitarPick::Spawn("BuildingCollectGuitarPick");
  bubble.Owner = bubble.Follow = engine::Ref<engine::SceneObject>(&post);
  until([&] { return bubble.Content->activeSelf(); });
  // The bubble stands at a corner of this site and so covers the building work, although it
  // belongs to something else.
  root->GameboardModel->constructing.add(site.index);
  stage.frames(60);
  EXPECT_FALSE(bubble.Content->activeSelf());
  root->GameboardModel->constructing.remove(site.index);
  until([&] { return bubble.Content->activeSelf(); });
}

TEST_F(Markers, ADismissedBubbleTakesNoTapsWhileItShrinks) {
  engine::SceneObject& post = engine::makeObject("Post");
  GuitarPick& bubble = GuitarPick::Spawn("BuildingCollectGuitarPick");
  bubble.Follow = bubble.Owner = engine::Ref<engine::SceneObject>(&post);
  stage.frames(60);
  // Three references, as the parts end at different times: the component that takes taps goes
  // first, while its object and the face stay to be seen shrinking.
  const engine::Ref<GuitarPick> takesTaps(&bubble);
  const engine::Ref<engine::SceneObject> picture(&bubble.object());
  const engine::Ref<engine::SceneObject> face(bubble.Content);
  const float fullSize = picture->transform().localScale().x;
  const glm::vec3 position = picture->transform().position();
  GuitarPick::Kill(post);
  // The post goes as well, so the bubble has nothing left to follow and must keep its last
  // position by itself.
  engine::destroy(engine::Ref<engine::SceneObject>(&post));
  stage.frames(3);
  EXPECT_FALSE(takesTaps);
  ASSERT_TRUE(picture && face->active());
  EXPECT_GT(picture->transform().localScale().x, 0);
  EXPECT_LT(picture->transform().localScale().x, fullSize);
  EXPECT_LT(glm::distance(picture->transform().position(), position), 1) << "it shrinks where it was";
  // 15 frames after the dismissal the object itself must be gone, too.
  stage.frames(12);
  EXPECT_FALSE(picture);
}

// The choice must not change between two starts of the game.
TEST_F(Markers, TheOldestOfSeveralBubblesAtOnePlaceStays) {
  engine::SceneObject& post = engine::makeObject("Post");
  std::vector<engine::Ref<GuitarPick>> bubbles;
  const auto spawn = [&] {
    GuitarPick& bubble = GuitarPick::Spawn("BuildingCollectGuitarPick");
    bubble.Follow = bubble.Owner = engine::Ref<engine::SceneObject>(&post);
    bubbles.emplace_back(&bubble);
  };
  for (int i = 0; i < 4; ++i) spawn();
  for (int i = 0; i < 4; ++i) {
    stage.frames(60);
    // The list stays in order of age, since new bubbles are added at its end and the oldest is
    // removed from its front. Index 0 is therefore the one that must be visible.
    for (size_t index = 0; index < bubbles.size(); ++index)
      EXPECT_EQ(bubbles[index]->Content->activeSelf(), index == 0) << i;
    engine::destroy(engine::Ref<engine::SceneObject>(&bubbles.front()->object()));
    bubbles.erase(bubbles.begin());
    stage.frames(2);
    spawn();  // perhaps at the memory address of the destroyed one
  }
}

}  // namespace
}  // namespace game
