/*
 * Plays in a running city with taps, drags and simulated time, and checks what the player then
 * sees, hears and owns. The tests share a fixture that gives them the game's root, the camera, the
 * fingers and a stage that advances frames. Many wait in a loop until the simulation brings a car,
 * a hero or coins, and then act on it at once, because agents move on with each frame. Where a tap
 * must reach the city, dialogs are often skipped first.
 */
#include "game/play/city/player_city.h"
#include "game/play/city/trouble_notice.h"
#include "game/shell/translate.h"

#include <gtest/gtest.h>

#include "engine/draw/camera.h"
#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "engine/ui/label.h"
#include "game/city/agents/car.h"
#include "game/city/agents/car_tap_reminder.h"
#include "game/city/agents/citizen.h"
#include "game/city/agents/city_sim.h"
#include "game/city/board/gameboard_model.h"
#include "game/city/city_systems.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/city.h"
#include "game/data/records/loot.h"
#include "game/input/input_system.h"
#include "game/input/locks.h"
#include "game/play/board/city_hand.h"
#include "game/play/board/gameboard_input_system.h"
#include "game/play/board/view_clearer.h"
#include "game/play/city/city_life.h"
#include "game/play/city/subdivision_sign.h"
#include "game/play/markers/guitar_pick.h"
#include "game/play/tools/tool_screens.h"
#include "game/shell/local_player_info.h"
#include "game/shell/sound.h"
#include "game/transactions/actions/modify_city.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "game/ui/context/free_room.h"
#include "game/ui/context/overlay_place.h"
#include "game/ui/pickups/doober.h"
#include "game/ui/pickups/flyoff.h"
#include "game/ui/screens/open_screens.h"
#include "game/ui/screens/to_do_list.h"
#include "game/view/animation/sway.h"
#include "game/view/board/board_touch.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_controller.h"
#include "game/view/life/blips.h"
#include "game/view/life/bounce.h"
#include "game/view/life/car_load.h"
#include "game/view/life/mood.h"
#include "game/view/life/mover.h"
#include "tests/game/play/play.h"

namespace game {
namespace {

TEST_F(Play, ThePlayerLaysRoadsMergesHomesAndCollectsCoins) {
  tapButton("Build");
  tapButton("Tools/Road");
  fingers.tap(at(-1, 0));
  fingers.tap(at(-1, -1));
  EXPECT_EQ(buildingAt(-1, 0), "BuildingEmpty");  // only planned
  tapButton("Tools/Apply");
  stage.frames(30);
  EXPECT_EQ(buildingAt(-1, 0), "BuildingRoad_0");
  EXPECT_EQ(root->LocalPlayerInfo->Blob.CompletedQuest.Value(), "Quest001");

  tapButton("Build");
  tapButton("Tools/Home");
  fingers.tap(at(-5, 0));
  fingers.tap(at(-4, 0));
  tapButton("Tools/Apply");
  EXPECT_EQ(buildingAt(-5, 0), "BuildingHomeBasic_0");

  // A long press lifts it; where the touch ends it is placed, or merged with a matching building.
  stage.frames(600, 0.1);  // while they are built
  // The object is looked up after the building time, and its mood may sit on a child that is not
  // active yet, hence the search through all.
  auto* home = root->ShownBoard->buildings.GetBuilding({-5, 0});
  ASSERT_TRUE(home);
  EXPECT_TRUE(home->below<Mood>(engine::Search::All)) << "new residents must show their mood";
  bool isWarned = false;
  // Must live as long as the drag below, whose warning it records.
  const auto subscription = AudioRaised().on([&](const AudioRequest& sound) { isWarned |= sound.id == "No"; });
  dragBuilding({-5, 0}, {-5, -1});
  EXPECT_TRUE(isWarned) << "no road leads there";
  EXPECT_EQ(buildingAt(-5, 0), "BuildingEmpty");
  EXPECT_EQ(buildingAt(-5, -1), "BuildingHomeBasic_0");
  // The target holds a home of the same level, so two of level 0 become one of level 1 and the
  // first plot is left empty.
  dragBuilding({-5, -1}, {-4, 0});
  EXPECT_EQ(buildingAt(-5, -1), "BuildingEmpty");
  EXPECT_EQ(buildingAt(-4, 0), "BuildingHomeBasic_1");

  // People drive to the shop; the coins they leave there wait for a tap.
  const TileCoordinates shop(-8, -2);
  // A single coin is not enough: the tap is tried once at least 8 wait there. Without an entry for
  // coins the count is 0.
  const auto waiting = [&] {
    constexpr int32_t kWorthATap = 8;
    return root->GameboardModel->GetTapToCollectObservable(shop.index).Items().valueOr("Coin", 0) >= kWorthATap;
  };
  start.skipDialogs();
  // At most ten minutes of city time, so that a city without customers fails below instead of
  // running for ever.
  for (int i = 0; i < 6000 && !waiting(); ++i) stage.frame(0.1);
  ASSERT_TRUE(waiting());
  start.skipDialogs();  // the next quest may have been told meanwhile
  stage.frames(90);
  // Read directly before the tap, since quests may have paid coins until now.
  const int32_t coins = root->LocalPlayerInfo->Blob.GetInventoryAmount("Coin");
  stage.app->world().first<CityHand>()->AgentTapHandler = nullptr;  // a guest at the door would get the tap
  fingers.tap(at(shop.x, shop.y));
  stage.frame();
  EXPECT_GT(root->LocalPlayerInfo->Blob.GetInventoryAmount("Coin"), coins);
  EXPECT_FALSE(root->GameboardModel->City()->TapToCollect.contains(shop.index));
}

// With 3 coins the shop answers with its own sound and keeps them; with 12 the sound of collecting
// takes its place.
TEST_F(Play, ABuildingIsHeardUnlessItGivesItsCoins) {
  const TileCoordinates shop(-8, -2);
  std::vector<std::string> sounds;
  const auto subscription = AudioRaised().on([&](const AudioRequest& sound) { sounds.emplace_back(sound.id); });
  for (const auto& [coins, sound] : {std::pair{3, "TapShop"}, {12, "BuildingCoinTap"}}) {
    // Set directly, so that the amount does not depend on who went shopping.
    root->GameboardModel->GetTapToCollectObservable(shop.index).Set("Coin", coins);
    stage.frames(90);
    // Whatever was heard during the frames before does not belong to the tap.
    sounds.clear();
    const glm::vec2 place = at(shop.x, shop.y);
    fingers.tap(place), fingers.tap(place);  // a double click is no tap on the shop without its coins
    // The comparison is a bool and so stands for a count: the expected sound is heard once in
    // spite of two taps, the other not at all.
    for (const char* id : {"TapShop", "BuildingCoinTap"})
      EXPECT_EQ(std::ranges::count(sounds, id), std::string_view(id) == sound) << coins << " " << id;
    // The tap may have opened a screen, which would catch the taps of the next round.
    if (GameController* controller = ToDoList::Instance().Controller()) controller->OnBackButton();
    stage.frames(90);
  }
}

TEST_F(Play, HammersAreHeardOnlyAtSitesThatAreSoonDone) {
  int soundCount = 0;
  const auto subscription =
      AudioRaised().on([&](const AudioRequest& sound) { soundCount += sound.id == "ConstructionWork"; });
  // Listens for 20 seconds of city time. The counter is reset after the placing, whose own sounds
  // do not count.
  const auto heardAt = [&](int32_t x, int secondsToGo) {
    start.place({x, 0}, "BuildingHomeBasic_0", secondsToGo);
    soundCount = 0;
    stage.frames(200, 0.1);
    return soundCount;
  };
  // This site still has almost 20 hours to go when the next one is tested, so it adds nothing to
  // the second count.
  EXPECT_EQ(heardAt(-5, 72000), 0);
  EXPECT_GE(heardAt(-4, 60), 3);
}

// A lorry that stopped somewhere before it became visible has nothing left to drop there.
TEST_F(Play, ALorryThatIsUnderWayKeepsToItsTimes) {
  PlayerBlob& blob = root->LocalPlayerInfo->Blob;
  for (const char* flag : {"cars", "recalculating"}) blob.Flags.Set(flag, 1);
  // A factory needs a road beside it for its lorry, so the first unlocked plot with a road at y +
  // 1 is taken.
  for (const int32_t plot : root->GameboardModel->empty) {
    const TileCoordinates tile(plot);
    if (!root->LandSubdivisionSystem->IsUnlocked(plot) || !root->GameboardModel->IsRoad(tile + TileCoordinates(0, 1)))
      continue;
    root->GameboardModel->City()->TileDict.Set(plot, std::make_shared<TileData>("BuildingFactory_0", 5));
    break;
  }
  const Car* lorry = nullptr;
  // Looks for a car whose last stop is more than a second past. It leaves that car in lorry, a
  // plain pointer, so the test may use it just as long as the agent is in the simulation.
  const auto hasCalled = [&] {
    for (const CitySim::AgentPtr& agent : root->CitySim->Agents()) {
      lorry = dynamic_cast<const Car*>(&*agent);
      if (lorry && !lorry->Interactions().empty() && lorry->SecondsUnderWay() > lorry->Interactions().back().time + 1)
        return true;
    }
    return false;
  };
  for (int i = 0; i < 9000 && !hasCalled(); ++i) stage.frame(0.05);
  ASSERT_TRUE(hasCalled());
  // Counted before the second view exists, to show whether that view adds anything.
  const size_t events = lorry->Timeline.Count();
  // A second CityLife meets the lorry in the middle of its trip, as if it had just become visible.
  // The count may fall, because events that are due can be played in this frame, but it must not
  // grow.
  engine::makeObject("Late", &root->ShownBoard->root).add<CityLife>().Initialize(*root);
  stage.frame();
  EXPECT_LE(lorry->Timeline.Count(), events);
}

// For each kind of ground, and also where a lesson points elsewhere: the tile moves, and there is a sound.
TEST_F(Play, EveryTapIsAnsweredWithinAFrame) {
  const TileCoordinates shop(-8, -2);
  const TileSet onlyShop{shop.index};
  const InputLimits::Roots onlyButton{engine::Ref<engine::SceneObject>(&engine::makeObject("Button"))};
  InputLimits& limits = InputSystem::Instance().Limits;
  // Without tiles or buttons nothing is restricted; with them, a lesson points at those alone and
  // the tap goes elsewhere.
  struct Case {
    const char* what;
    glm::vec3 camera, turned;
    std::optional<TileSet> tiles;
    const InputLimits::Roots* buttons;
    const char* effect;
  };
  // At 89 degrees the camera looks almost straight down, so the middle of the screen shows what
  // lies under it.
  const glm::vec3 overStreet{-3.02f, 9, 1.5f}, overSea{-40, 9, 0}, down{89, 0, 0};
  for (const Case& test :
       {Case{"street", overStreet, down, {}, nullptr, "TapLand(Clone)"},
        Case{"sea", overSea, down, {}, nullptr, "TapWater(Clone)"},
        Case{"sky", overStreet, {-60, 0, 0}, {}, nullptr, "TapSky(Clone)"},
        Case{"beside the place that is shown", overStreet, down, onlyShop, nullptr, "TapLand(Clone)"},
        Case{"beside the button that is shown", overStreet, down, {}, &onlyButton, "TapLand(Clone)"}}) {
    start.skipDialogs();
    root->BuildModeModel->EnabledTiles = test.tiles;
    // The callback refers to the case of this round, so it must be replaced in the next and
    // emptied after the loop.
    limits.HintUI = [&] { return test.buttons; };
    camera->transform().setPosition(test.camera);
    camera->transform().setEuler(test.turned);
    fingers.tap(glm::vec2(engine::screenSize()) / 2.0f);
    // Looked for without advancing a frame, since the answer must come with the tap itself.
    engine::SceneObject* answer = stage.app->world().find(test.effect);
    EXPECT_TRUE(answer) << test.what;
    if (!answer) continue;
    // The effect has to appear under the finger, within 5 pixels, and not merely somewhere in the
    // city.
    const glm::vec2 seenAt(camera->worldToScreen(answer->transform().position()));
    EXPECT_LT(glm::distance(seenAt, glm::vec2(engine::screenSize()) / 2.0f), 5) << test.what;
    // Three cases expect the same effect, so one left from an earlier round would be mistaken for
    // a new answer.
    engine::destroyNow(answer);
  }
  limits.HintUI = {};
}

TEST_F(Play, ABirdOnAPondTurnsToThePlayerAndHops) {
  engine::SceneObject* land = nullptr;
  // Any free plot with a view will do; the last one visited is kept.
  root->ShownBoard->land.ForEach([&](TileCoordinates tile, const GameboardView::Data& tileView) {
    if (tileView.object && root->GameboardModel->empty.contains(tile.index)) land = tileView.object.get();
  });
  ASSERT_TRUE(land);
  const auto pond = engine::load<engine::SceneObject>("board/pond");
  engine::Transform& duck = engine::copy(*pond, land).child("Duck").transform();
  const glm::vec3 swims = duck.position();
  start.skipDialogs();
  // Three above and three towards -z, looking down at 45 degrees, the camera has the bird in the
  // middle of its view.
  camera->transform().setPosition(swims + glm::vec3(0, 3, -3));
  camera->transform().setEuler({45, 0, 0});
  fingers.tap(camera->worldToScreen(swims + glm::vec3(0, 0.05f, 0)));
  // Ten frames later the bird is in the air. The camera is on the side of -z, so a bird that faces
  // the player looks along -z.
  stage.frames(10);
  EXPECT_GT(duck.position().y, swims.y + 0.05f);
  EXPECT_LT(duck.forward().z, -0.9f);
  stage.frames(90);
  // Compared exactly: the hop must end in the very place where it began, or many taps would shift
  // the bird.
  EXPECT_EQ(duck.position(), swims);
}

TEST_F(Play, ATreeInFrontOfAShopSwaysWhenTheShopIsTapped) {
  const GameboardView::Data* land = nullptr;
  root->ShownBoard->land.ForEach([&](TileCoordinates tile, const GameboardView::Data& tileView) {
    if (tileView.object && root->LandSubdivisionSystem->IsUnlocked(tile.index)) land = &tileView;
  });
  ASSERT_TRUE(land);
  start.skipDialogs();
  // The middle of tile (-8, -2), a little above the ground: -8 + 0.5 = -7.5 and -2 + 0.5 = -1.5.
  const glm::vec3 shop(-7.5f, 0.3f, -1.5f), toPlayer = glm::normalize(camera->transform().position() - shop);
  // Puts a tree on the line from the shop to the camera, 1 in front of the shop or 2 behind it. It
  // is lowered by 0.1, so that the line meets the tree above its foot.
  const auto plant = [&](float distance) -> engine::Transform& {
    engine::SceneObject& tree =
        engine::copy(*engine::load<engine::SceneObject>("models/tree_street"), land->object.get());
    tree.getOrAdd<Sway>();
    tree.transform().setPosition(shop + toPlayer * distance - glm::vec3(0, 0.1f, 0));
    return tree.transform();
  };
  const engine::Transform &before = plant(1), &behind = plant(-2);
  const glm::quat rests = before.rotation();
  // This point lies on the line of sight to the shop, so one tap meets both the tree in front and
  // the shop.
  fingers.tap(camera->worldToScreen(shop + toPlayer));
  stage.frames(5);
  // The tree must not swallow the tap, which still opens the shop's card.
  EXPECT_TRUE(root->GameboardInputSystem->IsInspecting());
  EXPECT_NE(before.rotation(), rests);
  EXPECT_EQ(behind.rotation(), rests);
}

TEST_F(Play, TheFirstRichCarCarriesABubbleAndATruckJumps) {
  PlayerBlob& blob = root->LocalPlayerInfo->Blob;
  blob.CompletedQuest.SetValue("Quest012");  // from then on they can be tapped
  for (const char* flag : {"camera", "cars", "recalculating"}) blob.Flags.Set(flag, 1);
  const auto& life = *stage.app->world().first<CityLife>();
  // Compares the owner of each bubble, because other agents may carry one at the same time.
  const auto bubbleOver = [&](const engine::SceneObject& car) {
    const auto bubbles = stage.app->world().all<GuitarPick>();
    return std::ranges::any_of(bubbles, [&](const GuitarPick* bubble) { return bubble->Owner.get() == &car; });
  };
  const auto& hint = *root->Systems->CarTapReminder;
  for (int i = 0; i < 9000 && !hint.TaggedCar(); ++i) stage.frame(0.05);
  ASSERT_TRUE(hint.TaggedCar());
  stage.frames(2);
  // A reference instead of a pointer, since the view may go while the frames below run.
  const engine::Ref<engine::SceneObject> car(life.ViewOf(*hint.TaggedCar()));
  ASSERT_TRUE(car);
  EXPECT_TRUE(bubbleOver(*car));
  stage.app->world().first<CityLife>()->Tap(*hint.TaggedCar());
  stage.frames(2);
  EXPECT_FALSE(bubbleOver(*car));
  EXPECT_TRUE(stage.app->world().first<UIDoober>()) << "its coins fly to the purse";

  for (int cars = 0; cars < 9; ++cars)
    root->CitySim->UseCar(TileCoordinates(-5, 2).index);  // after many cars, a truck comes
  // Shares ownership, so the truck outlives its place in the list of agents.
  CitySim::AgentPtr truck;
  const auto onRoad = [&] {
    for (const CitySim::AgentPtr& agent : root->CitySim->Agents())
      if (agent->Kind() == AgentKind::MovingTruck && !agent->IsHidden()) truck = agent;
    return truck != nullptr;
  };
  for (int i = 0; i < 9000 && !onRoad(); ++i) stage.frame(0.05);
  ASSERT_TRUE(truck);
  stage.frames(40);  // until it is fully visible
  const engine::SceneObject& view = *life.ViewOf(*truck);
  const float restingHeight = view.transform().position().y;
  // Loads with coins belong to cars and are left out, so that a passing car is not taken for the
  // truck.
  const auto sparkles = [&] {
    return std::ranges::any_of(stage.app->world().all<CarLoad>(),
                               [](const CarLoad* load) { return !load->coins && load->GetSparkleEmissionRate() > 0; });
  };
  EXPECT_TRUE(sparkles());
  stage.app->world().first<CityLife>()->Tap(*truck);
  stage.frame();
  EXPECT_FALSE(sparkles()) << "there is nothing left to collect";
  // The jump is judged by its highest point in 30 frames, as the exact frame of the peak does not
  // matter.
  float highest = 0;
  for (int i = 0; i < 30; ++i) {
    stage.frame();
    EXPECT_TRUE(view.active()) << "its passengers are out, but it must stay visible";
    highest = std::max(highest, view.transform().position().y);
  }
  EXPECT_GT(highest, restingHeight + 0.05f);
}

TEST_F(Play, ABubbleOverAHeroDoesNotBlink) {
  CitySim& sim = *root->CitySim;
  const auto data = std::make_shared<CitizenData>();
  data->Id = "CitizenGardener", data->Number = 7;
  // An offer from elsewhere would show a bubble that the expected changes do not contain.
  data->Level = 99;  // too high for any offer but those made here
  const int32_t home = TileCoordinates(-5, 2).index, shop = TileCoordinates(-8, -2).index;
  const auto walk = [&](int32_t from, int32_t to) { return sim.Trips.Routing.Route(from)->find(to)->Walk(); };
  // Describes a trip from home to the shop and back, and the changes of the bubble that are seen
  // on the way.
  struct Case {
    const char* what;
    float inShop, offered;  // seconds there; seconds before the end of the trip
    std::string changes;    // '+': the bubble appears, '-': it disappears
  };
  // With 60, a trip shorter than a minute has its errand from the first frame. A look of 1.25
  // seconds into the shop must not interrupt the bubble, a stay of 3 seconds hides it once, and an
  // offer 1.5 seconds before the end comes too late to show one.
  for (const Case& test : {Case{"only looks into the shop", 1.25f, 60, "+-"}, Case{"stays in the shop", 3, 60, "+-+-"},
                           Case{"is almost home when the offer comes", 0, 1.5f, ""}}) {
    start.skipDialogs();
    Route route{walk(home, shop), {}, {}};
    // The stop belongs to the last point of the way there: if that has 12 points, its index is 11.
    route.stops.push_back({static_cast<int32_t>(route.data.size()) - 1, test.inShop});
    const auto walkBack = walk(shop, home);
    // The way back begins at the point where the way there ends, so its first point is dropped: 12
    // and 12 points make 23.
    route.data.insert(route.data.end(), walkBack.begin() + 1, walkBack.end());
    const auto hero = Citizen::Make(sim, sim.Heroes, data, route, 0);
    const auto isOut = [&] { return sim.Heroes.IsWandering(data->Number); };
    for (int i = 0; i < 600 && !isOut(); ++i) stage.frame(0.05);
    ASSERT_TRUE(isOut());
    std::string changes;
    // Samples the bubble every 0.05 seconds while the hero is out. The last '-' is recorded just
    // if the bubble goes before the trip ends.
    for (bool isShown = false; isOut(); stage.frame(0.05)) {
      // Once the errand is set the hero offers it, so this happens once in a trip.
      if (!hero->OffersErrands() && hero->SecondsUnderWay() > hero->PlannedTrip().Seconds() - test.offered)
        hero->SetErrands({"GardenerWaters"});
      const engine::SceneObject* view = stage.app->world().first<CityLife>()->ViewOf(*hero);
      // While the hero has no view, for instance inside the shop, no bubble counts as shown.
      const bool isNow = view && std::ranges::any_of(GuitarPick::OwnedBy(*view), &GuitarPick::IsWanted);
      // Stores the new state and compares it with the one before, so an unchanged bubble adds no
      // sign.
      if (std::exchange(isShown, isNow) != isNow) changes += isNow ? '+' : '-';
    }
    EXPECT_EQ(changes, test.changes) << "the hero " << test.what;
  }

  const auto hero = Citizen::Make(sim, sim.Heroes, data, {walk(home, shop), {}, {}}, 0);
  start.until([&] { return sim.Heroes.IsWandering(data->Number); });
  auto& life = *stage.app->world().first<CityLife>();
  // An errand that is withdrawn must take its bubble along, although the hero is still walking.
  hero->SetErrands({"GardenerWaters"});
  stage.frames(2);
  hero->SetErrands({});
  stage.frames(2);
  EXPECT_TRUE(GuitarPick::OwnedBy(*life.ViewOf(*hero)).empty());
  // The hop has to be over, and the hero needs a view, before the tap can be judged.
  start.until([&] {
    const engine::SceneObject* view = life.ViewOf(*hero);
    return view && !view->get<Mover>()->IsJumping();
  });  // one hop is enough
  life.Tap(*hero);
  EXPECT_TRUE(root->GameboardInputSystem->inspectCitizen.Value()) << "without an errand, the card tells the name";
}

// The guests of a park use a neighbour's gate, so that nothing rises from its lawn.
TEST_F(Play, OnlyWallsHaveGates) {
  const GameboardModel& board = *root->GameboardModel;
  const TileCoordinates plot(board.GetTilesById("BuildingHomeBasic_0")->items().front());
  // A step to the neighbouring road; added to the plot, it gives the tile from which guests
  // arrive.
  const auto road = std::ranges::find_if(TileCoordinates::CardinalNeighbors,
                                         [&](TileCoordinates step) { return board.IsRoad(plot + step); });
  ASSERT_NE(road, TileCoordinates::CardinalNeighbors.end());
  // Asks for the same pair of tiles before and after the park replaces the home, for guests who
  // drive and for those who walk.
  const auto hasGate = [&](bool drives) { return root->CitySim->HasGate(plot + *road, plot, drives); };
  EXPECT_TRUE(hasGate(true) && hasGate(false));
  start.place(plot, "BuildingPark_0");
  stage.frames(5);
  EXPECT_FALSE(hasGate(true) || hasGate(false));
}

TEST_F(Play, AGateOpensForACarAndClosesBehindIt) {
  for (const char* flag : {"cars", "recalculating"}) root->LocalPlayerInfo->Blob.Flags.Set(flag, 1);
  engine::Ref<engine::SceneObject> gate;
  start.until([&] {
    // Searched anew in each frame, because a gate exists just while it is used. More than 0.6 of
    // its height means that it has risen.
    gate = engine::Ref<engine::SceneObject>(stage.app->world().find("Gate(Clone)"));
    return gate && gate->transform().localScale().y > 0.6f;
  });
  // The reference becomes empty when the gate is destroyed, which is how closing ends.
  start.until([&] { return !gate; });
}

TEST_F(Play, WhatGuestsBringRisesOverALandmarkFromEachOfItsTiles) {
  const TileCoordinates first(-5, 0), second(-4, 0);
  // The first tile holds the landmark, the second a reference along x to it.
  const auto library = std::make_shared<TileData>("BuildingLibrary", 0),
             rest = std::make_shared<TileData>("BuildingLibrary", TileReference::X);
  // Both tiles change in one transaction, so the board does not show half a landmark.
  root->CitySim->Commit(std::make_shared<ModifyCity>(
      root->GameboardModel->CityId.Value(),
      std::vector<ModifyCityAction>{{first.x, first.y, library}, {second.x, second.y, rest}}));
  stage.frames(5);
  engine::SceneObject* object = root->ShownBoard->buildings.GetBuilding(first);
  ASSERT_TRUE(object);
  const auto& coin = *root->ProtoDB->GetDataByTypeAndId<ProtoCityItem>("Coin");
  // Earnings at either tile must find the one object that stands for both. No frame runs before
  // the count, so nothing has risen from the queue yet.
  for (const TileCoordinates tile : {first, second})
    root->CitySim->Earnings.Earned.raise({.index = tile.index, .shownAt = tile.index}, coin, 1);
  EXPECT_EQ(BlipQueue::Of(*object).WaitingCount(), 2u);
}

TEST_F(Play, ThePlayerIsToldIfTheSaveCannotBeStored) {
  auto* notice = stage.app->world().first<TroubleNotice>();
  ASSERT_TRUE(notice);
  root->TransactionProcessor->TroubleReported.raise(SaveTrouble::Disk);
  EXPECT_TRUE(notice->object().find("Toast")->active());
  EXPECT_EQ(notice->object().child<engine::Label>("Toast/Label").text(), T("Dialogs", "SaveTroubleDisk"));
  // After 5 seconds the message is still there; with the 7 seconds below, 12 have passed and it
  // must be gone.
  stage.frames(50, 0.1);
  EXPECT_TRUE(notice->object().find("Toast")->active()) << "there must be time to read it";
  stage.frames(70, 0.1);
  EXPECT_FALSE(notice->object().find("Toast")->active()) << "it must not cover the city for ever";
}

TEST_F(Play, TheCameraShowsAnUnwrappedLandmarkAndComesBackToTheTown) {
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.IsHeldByTutorial = {};
  // The unlocked plot with the greatest x is taken, so that the way back to the town is long
  // enough to be noticed.
  TileCoordinates site;  // as far from the town as possible
  for (const int32_t plot : root->GameboardModel->empty)
    if (root->LandSubdivisionSystem->IsUnlocked(plot) && TileCoordinates(plot).x > site.x) site = TileCoordinates(plot);
  start.place(site, "BuildingLighthouse", 1);
  stage.frames(90);
  ASSERT_TRUE(root->ShownBoard->buildings.HandlePop(site));
  // Focus points are measured in tiles, and the middle of a tile is half a tile from its
  // coordinates.
  const glm::vec2 middle = glm::vec2(site.x, site.y) + 0.5f;
  EXPECT_LT(glm::distance(camera.FocusTarget(), middle), 0.1f);
  start.skipDialogs();
  // More than one tile away from the landmark, the camera has plainly left it by itself.
  start.until([&] { return glm::distance(camera.FocusTarget(), middle) > 1; });
}

TEST_F(Play, TheCameraStaysAtAnUnwrappedBuildingIfThePlayerHasZoomedThere) {
  constexpr TileCoordinates kSite(-9, 0);
  GameboardCameraSystem& view = *root->GameboardCameraSystem;
  view.IsHeldByTutorial = {};
  // The first round repeats the zoom that was set before, which is no act of the player, so the
  // camera must leave. The second changes it to 0.9, and the camera must stay.
  for (const float zoom : {0.95f, 0.9f}) {
    start.skipDialogs();
    view.Zoom.SetValue(0.95f);
    start.place(kSite, "BuildingPostOffice", 1);
    stage.frames(90);
    ASSERT_TRUE(root->ShownBoard->buildings.HandlePop(kSite));
    // Time for the camera to reach the building, so that the zoom below happens there.
    stage.frames(70);
    view.Zoom.SetValue(zoom);
    const glm::vec2 before = view.FocusPoint.Value();
    stage.frames(360);
    EXPECT_EQ(view.FocusPoint.Value() == before, zoom < 0.95f);
  }
}

// Their texts would cover each other.
TEST_F(Play, NeighboursThatAreUnwrappedTogetherShowTheSumOfTheirScores) {
  // Collects the amounts of the score texts alone; the name of a new building may fly up as well.
  const auto scores = [] {
    std::vector<int32_t> shown;
    for (const FlyoffTextSimple* text : engine::World::current().all<FlyoffTextSimple>())
      if (text->GetLocKey() == "CityScoreFlyoff") shown.push_back(text->GetAmount());
    return shown;
  };
  for (const int32_t x : {-5, -4, -3}) start.place({x, 0}, "BuildingPostOffice", 1);
  stage.frames(90);
  const auto unwrap = [&](int32_t x) { ASSERT_TRUE(root->ShownBoard->buildings.HandlePop({x, 0})) << x; };
  unwrap(-5);  // the first of its kind is also named
  start.until([&] { return !scores().empty(); });
  // The score of one building is read from the screen, so the test holds whatever the definitions
  // say.
  const int32_t each = scores()[0];
  // The first text must be gone, or it would be counted among those of the neighbours.
  start.until([&] { return scores().empty(); });
  unwrap(-4), unwrap(-3);
  start.until([&] { return !scores().empty(); });
  // A second text that came a little later would be seen by now. One entry with twice the score is
  // expected, not two entries.
  stage.frames(20);
  EXPECT_EQ(scores(), std::vector{2 * each});
}

TEST_F(Play, TheCameraFollowsACarUntilTheToolsOpen) {
  for (const char* flag : {"camera", "cars", "recalculating"}) root->LocalPlayerInfo->Blob.Flags.Set(flag, 1);
  const auto& life = *stage.app->world().first<CityLife>();
  CitySim::AgentPtr car;
  const auto drives = [&] {
    for (const CitySim::AgentPtr& agent : root->CitySim->Agents())
      if (agent->Kind() == AgentKind::Car && agent->SecondsUnderWay() < 2) car = agent;
    return car != nullptr;
  };
  for (int i = 0; i < 9000 && !drives(); ++i) stage.frame(0.05);
  ASSERT_TRUE(car);
  start.skipDialogs();
  GameboardCameraSystem& camera = *root->GameboardCameraSystem;
  camera.followTransform = engine::Ref<engine::SceneObject>(life.ViewOf(*car));
  stage.frames(60);
  EXPECT_TRUE(camera.followTransform);
  // The focus is kept within limits, so it is compared with the car's position after the same
  // clamping.
  EXPECT_LT(glm::distance(camera.FocusPoint.Value(), camera.ClampFocusPoint(car->Sample().position)), 0.1f);
  ShowBuildTools();
  stage.frames(10);
  EXPECT_TRUE(life.ViewOf(*car)) << "the car keeps driving";
  EXPECT_FALSE(camera.followTransform);
}

TEST_F(Play, ACarTakesOnlyTapsWhereItIsSeen) {
  for (const char* flag : {"camera", "cars", "recalculating"}) root->LocalPlayerInfo->Blob.Flags.Set(flag, 1);
  auto& life = *stage.app->world().first<CityLife>();
  // Returns whether an agent took the tap, which lets the test ask about a point without touching
  // the buildings.
  const auto& isTapped = stage.app->world().first<CityHand>()->AgentTapHandler;
  const auto middleOf = [](const engine::SceneObject& car) {
    return car.transform().position() + glm::vec3(0, 0.08f, 0);
  };
  const engine::SceneObject* car = nullptr;
  // A car that is hidden by a house on the way from the camera to its middle does not count as
  // seen.
  const auto isSeen = [&](const engine::SceneObject* object) {
    return object && object->active() &&
           IsFrontmost(camera->ray(glm::vec2(camera->worldToScreen(middleOf(*object)))), *object, *root->ShownBoard);
  };
  for (int i = 0; i < 9000 && !car; ++i) {
    stage.frame(0.05);
    for (const CitySim::AgentPtr& agent : root->CitySim->Agents())
      if (agent->Kind() == AgentKind::Car && isSeen(life.ViewOf(*agent))) car = life.ViewOf(*agent);
  }
  ASSERT_TRUE(car);
  const glm::vec3 position = middleOf(*car), toPlayer = glm::normalize(camera->transform().position() - position);
  const glm::vec2 finger(camera->worldToScreen(position));
  // The tree becomes a child of a shown building, as what belongs to the board can hide a car.
  engine::SceneObject& tree = engine::copy(*engine::load<engine::SceneObject>("models/tree_street"),
                                           root->ShownBoard->buildings.GetBuilding(TileCoordinates(-5, 2)));
  tree.transform().setPosition(position + toPlayer - glm::vec3(0, 0.12f, 0));
  // The two checks differ in the tree alone: no frame runs between them, so the car has not moved.
  EXPECT_FALSE(isTapped(*camera, finger));
  engine::destroyNow(&tree);
  EXPECT_TRUE(isTapped(*camera, finger));
  std::string tapped;
  // Something near the finger is listed before the car, yet the car lies exactly under the finger
  // and must win over the order of the list.
  engine::SceneObject& beside = engine::makeObject("Animal");
  beside.transform().setPosition(car->transform().position() + camera->transform().right() * 0.05f);
  EXPECT_TRUE(TapOneOf({{beside, [&] { tapped = "what is only near"; }}, {*car, [&] { tapped = "the car"; }}}, *camera,
                       finger, *root->ShownBoard, *root->Systems));
  EXPECT_EQ(tapped, "the car");

  // Near the ground it is large, and all of it takes taps.
  camera->transform().setPosition(position + toPlayer * 1.0f);
  // A point 0.1 ahead of the middle; from a distance of 1 this is well away from the middle on the
  // screen.
  const glm::vec3 bonnet = car->transform().position() + car->transform().forward() * 0.1f + glm::vec3(0, 0.05f, 0);
  EXPECT_TRUE(isTapped(*camera, glm::vec2(camera->worldToScreen(bonnet))));

  // Seen from far away, houses begin a few pixels beside it.
  camera->transform().setPosition(position + toPlayer * 150.0f);
  // A point beside the car, measured in tiles. From 150 away, the car still takes a tap 0.3 tiles
  // beside it, but 0.4 belongs to the houses.
  const auto pointBeside = [&](float tiles) {
    return glm::vec2(camera->worldToScreen(position + camera->transform().right() * tiles));
  };
  EXPECT_TRUE(isTapped(*camera, pointBeside(0.3f)));
  EXPECT_FALSE(isTapped(*camera, pointBeside(0.4f)));
}

TEST_F(Play, ASignThatHopsWhileItMakesWayComesBackWhole) {
  start.skipDialogs();
  root->LocalPlayerInfo->Blob.Flags.Set("camera", 1);
  // The middle of tile (4, 1), where the sign stands.
  root->GameboardCameraSystem->SetCameraFocus({4.5f, 1.5f});
  // Other overlays could make the sign shrink, too, so they are switched off and speech alone
  // decides.
  for (FreeRoom* room : engine::World::current().all<FreeRoom>()) room->object().setActive(false);
  stage.frames(60);
  engine::SceneObject& sign = *root->ShownBoard->land.SignAt({4, 1});
  const auto size = [&sign] { return sign.transform().localScale().x; };
  const float fullSize = size();
  ASSERT_GE(fullSize, 1);
  OverlayPlace speech;
  for (int frame = 0; frame < 90; ++frame) {
    // An area of 100000 in each direction covers any screen, so the sign has to make way. It is
    // claimed again in each frame, and the sign returns after the last claim.
    speech.Take(OverlayKind::Opened, {glm::vec2(-1e5f), glm::vec2(1e5f)});
    // By now the sign has shrunk to almost nothing. A hop that took this for the resting size
    // would leave it tiny for good.
    if (frame == 30) Bounce::Begin(sign);
    stage.frame();
    // The sign has 20 frames to shrink and must then stay small, also while it hops.
    ASSERT_TRUE(frame < 20 || size() < 0.01f) << frame;
  }
  stage.frames(60);
  EXPECT_FLOAT_EQ(size(), fullSize);
}

TEST_F(Play, LandThatBecameReadyWhileTheToolsWereOpenShinesOnceTheyClose) {
  const SubdivisionSign* sign = nullptr;
  for (const SubdivisionSign* candidate : engine::World::current().all<SubdivisionSign>())
    if (candidate->GetState() == SubdivisionSign::SignState::Locked && candidate->ReadyVFX) sign = candidate;
  ASSERT_TRUE(sign);
  const LandSubdivisionSystem& lands = *root->LandSubdivisionSystem;
  // The sign's land is found through the tile under it.
  const ProtoSubdivision* land =
      lands.GetSubdivision(TileAt(root->ShownBoard->root.transform(), sign->transform().position()).index);
  // Unlocking the other lands must leave this sign alone, which the check below confirms.
  for (const ProtoSubdivision* other : lands.GetActiveSignSubdivisions())
    if (other != land) lands.SubdivisionUnlock.raise(other->SubdivisionId);
  EXPECT_EQ(sign->GetState(), SubdivisionSign::SignState::Locked);
  ShowBuildTools();
  start.until(AreToolsOnTop);
  // Exactly the required score is enough to make the land ready.
  root->GameboardModel->CityScore.SetValue(land->UnlockAmount);
  EXPECT_FALSE(sign->ReadyVFX->playing());
  // Closing the tools is the only thing that happens between the silent effect and the playing
  // one.
  ToDoList::Instance().Controller()->OnBackButton();
  start.until([&] { return sign->ReadyVFX->playing(); });
}

}  // namespace
}  // namespace game
