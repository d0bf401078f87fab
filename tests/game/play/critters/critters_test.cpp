/*
 * Plays a whole city frame by frame and checks how its animals and balloons behave, then tests the
 * geometry of park tiles on bare objects. Most city tests plan a building, commit the plan, spawn
 * a critter through the view and run frames until the result can be read from the board or from
 * the critter's transform. The order matters, because bubbles, flights and rewards are worked out
 * over the frames that follow a tap or a change of the board. Tapped animals end up as a critter
 * id and experience on a park's tile, while balloons pay coins for each tap until they pop.
 * Several tests also interrupt that course with a removed park, a visit, a pause or a covering
 * dialog.
 */
#include "game/play/critters/gameboard_view_critters.h"

#include <gtest/gtest.h>

#include <glm/geometric.hpp>

#include "engine/draw/camera.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/scene/assets.h"
#include "game/city/city_systems.h"
#include "game/city/land/land_subdivision_system.h"
#include "game/city/planning/build_mode_model.h"
#include "game/data/definitions/proto_database.h"
#include "game/data/records/agents.h"
#include "game/play/board/city_hand.h"
#include "game/play/markers/guitar_pick.h"
#include "game/shell/city_covered.h"
#include "game/shell/local_player_info.h"
#include "game/shell/statistics.h"
#include "game/ui/context/ui_context.h"
#include "game/ui/pickups/flyoff.h"
#include "game/view/board/gameboard_view_city.h"
#include "game/view/board/shown_board.h"
#include "game/view/camera/gameboard_camera_system.h"
#include "tests/kit/screens/played_city.h"

namespace game {
namespace {

// The base class is built before the members, so the city already exists when they look up its
// view and its hand. The cast to a reference throws if the city runs with another kind of view,
// which stops the test at once.
struct Animals : kit::PlayedCity {
  GameboardViewCritters& view = dynamic_cast<GameboardViewCritters&>(*root->Systems->CritterSystem->View());
  // This is a reference and not a copy, so a call goes through whatever handler the hand holds at
  // that moment.
  const std::function<bool(const engine::Camera&, glm::vec2)>& isTapped =
      engine::World::current().first<CityHand>()->AgentTapHandler;
  // The result refers to the database's own entry. A test that wants other numbers has to change a
  // copy of it, as the balloon tests do.
  const ProtoCritter& kind(const char* id) const { return *root->ProtoDB->GetDataByTypeAndId<ProtoCritter>(id); }
  void runFrames(int count, double seconds) {
    for (int i = 0; i < count; ++i) stage.frame(seconds);
  }
};

TEST(Critters, ATappedAnimalMovesIntoTheParkAndLetsItGrow) {
  Animals city;
  GameboardModel& board = *city.root->GameboardModel;
  const TileCoordinates park(board.empty.items().front());
  city.root->BuildModeModel->Set(park, std::make_shared<TileData>("BuildingPark_0", 1));
  city.root->BuildModeModel->ApplyPlanning({});
  city.runFrames(10, 0.1);
  // The park took the first free tile and the duck gets the last one, so it has some way to go.
  city.view.SpawnWildernessCritter(city.kind("critter_duck"), TileCoordinates(board.empty.items().back()));
  const auto ducks = engine::World::current().all<Animal>();
  ASSERT_EQ(ducks.size(), 1u);
  const engine::Ref<Animal> duck(ducks[0]);
  duck->transform().setPosition(duck->transform().position() + glm::vec3(0, 0.15f, 0));  // in the middle of a hop
  duck->OnPointerClicked();
  city.runFrames(3, 0.1);
  EXPECT_EQ(duck->transform().position().y, 0) << "it must not greet the player from the air";
  bool isCelebrated = false;
  // The flyoff is looked for after each of the 42 frames, since it may come and go within these
  // 4.2 seconds.
  for (int frame = 0; frame < 42; ++frame) {
    city.runFrames(1, 0.1);
    isCelebrated |= Flyoff::IsShowing("CritterXpFlyoff");
  }
  EXPECT_TRUE(isCelebrated);
  EXPECT_EQ(board.Get(park)->CritterId, "critter_duck");
  EXPECT_EQ(board.Get(park)->Xp, 1);
  ASSERT_TRUE(duck);
  EXPECT_TRUE(duck->State().IsInPark);
  const glm::vec3 position = duck->transform().position();
  // Rounding down matters on negative coordinates: -2.5 lies in tile -3, but a plain cast would
  // give -2.
  EXPECT_EQ(TileCoordinates(static_cast<int32_t>(std::floor(position.x)), static_cast<int32_t>(std::floor(position.z))),
            park);
}

TEST(Critters, ATapOnAHouseDoesNotReachAnAnimalBehindIt) {
  Animals city;
  const engine::Camera& camera = *city.root->UIContext->CityCamera;
  city.view.SpawnWildernessCritter(city.kind("critter_duck"),
                                   TileCoordinates(city.root->GameboardModel->empty.items().front()));
  const auto& duck = *engine::World::current().first<Animal>();
  const glm::vec3 middle = duck.transform().position() + glm::vec3(0, 0.08f, 0);
  // The finger is worked out once and used for both taps. No frame runs in between, so the duck
  // cannot walk out from under it.
  const glm::vec2 finger(camera.worldToScreen(middle));
  engine::SceneObject* house = city.root->ShownBoard->buildings.GetBuilding(TileCoordinates(-5, 2));
  ASSERT_TRUE(house);
  const glm::vec3 home = house->transform().position(),
                  toPlayer = glm::normalize(camera.transform().position() - middle);
  // The direction has length 1, so the house ends up one unit nearer to the camera on the line of
  // sight. Lowering it by 0.2 lets that line meet the house a little above its foot.
  house->transform().setPosition(middle + toPlayer - glm::vec3(0, 0.2f, 0));
  EXPECT_FALSE(city.isTapped(camera, finger));
  // With the house back home the same finger reaches the duck, which proves that the house alone
  // had blocked the first tap.
  house->transform().setPosition(home);
  EXPECT_TRUE(city.isTapped(camera, finger));
}

// At the edge, land signs and counters cover its bubble.
TEST(Critters, AnAnimalThatAsksForAParkStaysAwayFromTheEdge) {
  Animals city;
  GameboardModel& board = *city.root->GameboardModel;
  const CritterSystem& animals = *city.root->Systems->CritterSystem;
  std::optional<TileCoordinates> edge, inland;
  for (const int32_t free : board.empty.items()) {
    // Each match overwrites the one before, so the last free tile of either sort is kept.
    const TileCoordinates tile(free);
    (animals.IsInland(tile) ? inland : edge) = tile;
  }
  ASSERT_TRUE(edge && inland);
  const auto isMarked = [](const Animal* animal) { return !GuitarPick::OwnedBy(animal->object()).empty(); };
  const TileCoordinates park(board.empty.items().front());
  // Setting a tile only plans the building; applying the plan puts it on the board.
  const auto build = [&](const char* buildingId) {
    city.root->BuildModeModel->Set(park, std::make_shared<TileData>(buildingId, 1));
    city.root->BuildModeModel->ApplyPlanning({});
  };
  build("BuildingPark_0");
  city.view.SpawnWildernessCritter(city.kind("critter_duck"), *edge);
  city.runFrames(1, 0.02);
  // The park is already there, so only the place of this duck can be the reason for the missing
  // bubble.
  EXPECT_FALSE(isMarked(engine::World::current().first<Animal>()));
  city.view.SpawnWildernessCritter(city.kind("critter_duck"), *inland);
  city.runFrames(1, 0.02);
  const auto ducks = engine::World::current().all<Animal>();
  ASSERT_EQ(ducks.size(), 2u);
  // The second entry is taken to be the inland duck, which was spawned after the one at the edge.
  ASSERT_TRUE(isMarked(ducks[1]));
  std::set<float> places;
  for (int i = 0; i < 600; ++i) {
    city.runFrames(1, 0.1);
    const glm::vec3 position = ducks[1]->transform().position();
    // Only the last 30 of the 60 seconds count, so a duck that walks at first and then stops for
    // good is noticed. A set keeps equal values once, so a resting duck adds no more than one
    // place.
    if (i >= 300) places.insert(position.x);
    // This is checked after each frame, because a short trip to the edge would not show in the
    // final position.
    ASSERT_TRUE(
        animals.IsInland({static_cast<int32_t>(std::floor(position.x)), static_cast<int32_t>(std::floor(position.z))}));
  }
  EXPECT_GT(places.size(), 20u) << "it must not stop walking about";
  build("BuildingEmpty");
  city.runFrames(3, 0.1);
  EXPECT_FALSE(isMarked(ducks[1])) << "there is no park to take it to";
}

TEST(Critters, ATapOnItsBubbleTakesAnAnimalToThePark) {
  Animals city;
  GameboardModel& board = *city.root->GameboardModel;
  const TileCoordinates park(board.empty.items().front());
  city.root->BuildModeModel->Set(park, std::make_shared<TileData>("BuildingPark_0", 1));
  city.root->BuildModeModel->ApplyPlanning({});
  const auto inland = std::ranges::find_if(
      board.empty, [&](int32_t free) { return city.root->Systems->CritterSystem->IsInland(TileCoordinates(free)); });
  // The iterator is read just below, so the test has to end here if no free tile lies inland.
  ASSERT_NE(inland, board.empty.end());
  city.view.SpawnWildernessCritter(city.kind("critter_duck"), TileCoordinates(*inland));
  // The bubble is not asked for until frames have run, as it appears during an update and not in
  // the spawn call.
  city.runFrames(2, 0.02);
  const auto bubbles = GuitarPick::OwnedBy(engine::World::current().first<Animal>()->object());
  ASSERT_EQ(bubbles.size(), 1u);
  engine::PointerEvent tap;
  // The tap goes to the bubble itself and not to the duck, so this covers the second way of
  // sending an animal off.
  bubbles[0]->OnPointerClicked(tap);
  city.runFrames(60, 0.1);
  EXPECT_EQ(board.Get(park)->CritterId, "critter_duck");
  EXPECT_TRUE(GuitarPick::OwnedBy(engine::World::current().first<Animal>()->object()).empty());
}

TEST(Critters, AnAnimalIsNotLostWhenItsParkGoesWhileItFliesThere) {
  Animals city;
  GameboardModel& board = *city.root->GameboardModel;
  // The list is a copy taken before anything is built. The tiles picked from it stay the same
  // while the plans below change which ones are empty.
  const std::vector<int32_t> free = city.root->GameboardModel->empty.items();
  const TileCoordinates first(free[0]), second(free[1]);
  const auto plan = [&](TileCoordinates tile, const char* buildingId) {
    city.root->BuildModeModel->Set(tile, std::make_shared<TileData>(buildingId, 1));
  };
  const auto apply = [&] {
    city.root->BuildModeModel->ApplyPlanning({});
    city.runFrames(3, 0.1);
  };
  plan(first, "BuildingPark_0");
  apply();
  // In the first round the park simply disappears and the duck must stay in the wilderness. In the
  // second round another park appears in the same plan, and the duck must end up there.
  for (const bool isMoved : {false, true}) {
    SCOPED_TRACE(isMoved);
    city.view.SpawnWildernessCritter(city.kind("critter_duck"), TileCoordinates(free.back()));
    const engine::Ref<Animal> duck(engine::World::current().first<Animal>());
    ASSERT_TRUE(duck);
    // Each tap is followed by half a second of play, so the park goes while the duck is still
    // under way.
    for (int tap = 0; tap < 2; ++tap) {
      duck->OnPointerClicked();
      city.runFrames(10, 0.05);
    }
    plan(first, "BuildingEmpty");
    if (isMoved) plan(second, "BuildingPark_0");
    apply();
    city.runFrames(60, 0.1);
    ASSERT_TRUE(duck);
    EXPECT_EQ(duck->State().IsInPark, isMoved);
    if (isMoved) {
      EXPECT_EQ(board.Get(second)->Xp, 1);
      EXPECT_EQ(board.Get(second)->CritterId, "critter_duck");
    }
    // The tile that lost its park must get nothing, whether or not the duck found another home.
    EXPECT_EQ(board.Get(first)->Xp, 0);
    // The next round fetches the first animal in the world, so this duck has to go before a new
    // one is spawned. The park is then put back for the same reason: each round starts from the
    // same board.
    engine::destroy(duck->object());
    plan(first, "BuildingPark_0");
    apply();
  }
}

TEST(Critters, AnAnimalIsNotLostWhenThePlayerTravelsOrLeavesWhileItFliesToItsPark) {
  // Each round builds its own city, so a reward from one cannot show up in the other.
  for (const bool travels : {true, false}) {
    SCOPED_TRACE(travels);
    Animals city;
    GameboardModel& board = *city.root->GameboardModel;
    const std::vector<int32_t> free = board.empty.items();
    const TileCoordinates park(free.front());
    city.root->BuildModeModel->Set(park, std::make_shared<TileData>("BuildingPark_0", 1));
    city.root->BuildModeModel->ApplyPlanning({});
    city.runFrames(3, 0.1);
    city.view.SpawnWildernessCritter(city.kind("critter_duck"), TileCoordinates(free.back()));
    for (int tap = 0; tap < 2; ++tap) {
      engine::World::current().first<Animal>()->OnPointerClicked();
      city.runFrames(10, 0.05);
    }
    if (travels) {
      // The neighbour's city is empty. The player's own board is back after the visit ends, and
      // only then are its tiles read.
      board.Visit(sdk::Pid(int64_t{42}), std::make_shared<PlayerBlob>(0, city.root->ProtoDB), "0",
                  std::make_shared<CityData>());
      city.runFrames(2, 0.1);
      board.EndVisit();
    } else {
      city.stage.app->setPaused(true);
    }
    // After the pause no frame has run yet, so the reward must have been booked by the pause
    // itself and cannot come from the duck's landing.
    EXPECT_EQ(board.Get(park)->Xp, 1);
    EXPECT_EQ(board.Get(park)->CritterId, "critter_duck");
    city.stage.app->setPaused(false);
    // Six more seconds give a flight that was still pending the time to land and to pay a second
    // time.
    city.runFrames(60, 0.1);
    EXPECT_EQ(board.Get(park)->Xp, 1) << "it must not arrive twice";
    // Exactly one animal rules out both a lost duck and a second one made for the park's tile.
    EXPECT_EQ(engine::World::current().all<Animal>().size(), 1u);
  }
}

TEST(Critters, AnAnimalThatWasWonBeforeThereWasAParkGoesToTheFirstOne) {
  Animals city;
  const std::vector<int32_t> free = city.root->GameboardModel->empty.items();
  city.view.SpawnWildernessCritter(city.kind("critter_duck"), TileCoordinates(free.back()));
  const engine::Ref<Animal> duck(engine::World::current().first<Animal>());
  ASSERT_TRUE(duck);
  const auto tap = [&] {
    duck->OnPointerClicked();
    city.runFrames(10, 0.05);
  };
  // There is no park yet, so even three taps leave the duck outside. They do win it for the
  // player, which the next steps rely on.
  for (int i = 0; i < 3; ++i) tap();
  EXPECT_FALSE(duck->State().IsInPark);
  const glm::ivec3 tile(glm::floor(duck->transform().position()));
  // The view is told directly that the tile under the duck was filled, without planning a building
  // there. The tile comes from the duck's present position, because it may have wandered since it
  // was spawned.
  city.view.OnEmptyTileFilled({tile.x, tile.z});
  city.runFrames(1, 0.1);
  ASSERT_TRUE(duck) << "a new building must not frighten away an animal that the player has won";
  city.root->BuildModeModel->Set(TileCoordinates(free.front()), std::make_shared<TileData>("BuildingPark_0", 1));
  city.root->BuildModeModel->ApplyPlanning({});
  city.runFrames(10, 0.1);
  ASSERT_TRUE(duck);
  tap();
  tap();  // it is on its way
  city.runFrames(40, 0.1);
  EXPECT_TRUE(duck->State().IsInPark);
}

TEST(Critters, LiveInTheirParkWhereverItIsShown) {
  Animals city;
  GameboardModel& board = *city.root->GameboardModel;
  const TileCoordinates first(board.empty.items().front()), second(board.empty.items().back());
  // This writes the tile straight into the city's data, past the planner, with the critter already
  // living in the park.
  const auto put = [&](TileCoordinates tile, const char* buildingId, const char* animal) {
    const auto data = std::make_shared<TileData>(buildingId, 1);
    data->CritterId = animal;
    board.City()->TileDict.Set(tile.index, data);
  };
  // The frames come first so that the view can catch up with the board. The result has one tile
  // for each animal, so comparing it with a list of one tile also proves that there is no second
  // animal.
  const auto homes = [&] {
    city.runFrames(3, 0.02);
    std::vector<TileCoordinates> found;
    for (const Animal* animal : engine::World::current().all<Animal>()) {
      const glm::vec3 position = animal->transform().position();
      found.emplace_back(static_cast<int32_t>(std::floor(position.x)), static_cast<int32_t>(std::floor(position.z)));
    }
    return found;
  };
  put(first, "BuildingPark_2", "critter_duck");
  EXPECT_EQ(homes(), std::vector{first});
  put(first, "BuildingEmpty", "");
  put(second, "BuildingPark_2", "critter_duck");
  EXPECT_EQ(homes(), std::vector{second}) << "the critter moves with its park";
  // The two events are raised by hand, in place of a real visit. A rebuild that kept the old duck
  // and added a new one would give two homes.
  board.TilesReset.raise();
  board.OnGameboardInitialized.raise();
  EXPECT_EQ(homes(), std::vector{second}) << "the city is rebuilt after a visit";
}

TEST(Critters, AnAnimalFacesThePlayerWhoLooksAtItsPark) {
  Animals city;
  GameboardModel& board = *city.root->GameboardModel;
  const TileCoordinates park(board.empty.items().front());
  const auto data = std::make_shared<TileData>("BuildingPark_0", 1);
  data->CritterId = "critter_duck";
  // Rotations count quarter turns, so 5 is a full turn and one more quarter and should look the
  // same as 1.
  data->Rotation = 5;  // it was turned more than once
  board.City()->TileDict.Set(park.index, data);
  city.runFrames(60, 0.02);
  const Animal* duck = engine::World::current().first<Animal>();
  ASSERT_TRUE(duck);
  const engine::Transform& duckTransform = duck->transform();
  // Both directions have length 1, so the result is the cosine of the angle between them. The
  // limit of 0.99 used below allows about 8 degrees.
  const auto looksAtMe = [&] {
    return glm::dot(duckTransform.forward(), glm::normalize(UIContext::Instance().CityCamera->transform().position() -
                                                            duckTransform.position()));
  };
  float largestStep = 0;  // tiles from one frame to the next
  for (int look = 0; look < 2; ++look) {
    city.view.OnInspect(park);
    // The first look lasts 2.5 seconds and is broken off; the second gets 7 seconds, enough to
    // arrive and turn to the camera.
    for (int frame = 0; frame < (look == 0 ? 150 : 420); ++frame) {
      const glm::vec3 before = duckTransform.position();
      city.runFrames(1, 1 / 60.0);
      largestStep = std::max(largestStep, glm::distance(duckTransform.position(), before));
    }
    if (look == 0) city.view.OnInspect({});  // the first time the player looks away while it is still moving
  }
  EXPECT_GT(largestStep, 0.01f) << "it must hop";
  // The upper limit catches a duck that is put at its goal at once, also when a look is broken off
  // and started again.
  EXPECT_LT(largestStep, 0.1f);
  EXPECT_GT(looksAtMe(), 0.99f);
  const glm::vec3 position = duckTransform.position();
  city.runFrames(30, 1 / 60.0);
  // Once it faces the player it must stand still, so the positions are compared exactly over
  // another half second.
  EXPECT_EQ(duckTransform.position(), position);
  city.view.OnInspect({});
  city.runFrames(1, 1 / 60.0);
  // The camera looks down on the city, so facing it tilts the duck upwards. A value below 0.2
  // means a tilt of less than about 12 degrees.
  EXPECT_LT(duckTransform.forward().y, 0.2f) << "the critter looks ahead again";
}

TEST(Critters, AnAnimalLeapsWhileTheLandTurnsOverUnderIt) {
  Animals city;
  city.view.SpawnWildernessCritter(city.kind("critter_duck"), {-3, 6});
  const Animal* duck = engine::World::current().first<Animal>();
  ASSERT_TRUE(duck);
  const engine::Transform& model = duck->object().find("Model")->transform();
  const float restingHeight = model.position().y;
  city.root->LandSubdivisionSystem->OnSubdivisionUnlocked("meadow");
  float highest = 0;
  for (int i = 0; i < 300; ++i) {
    city.stage.frame(1.0 / 60);
    // The world height is used here, so a lift of the whole animal counts as well as one of its
    // model. The local height at the end shows that the model itself has come back to rest.
    highest = std::max(highest, model.position().y);
  }
  EXPECT_GT(highest, restingHeight + 1);
  EXPECT_NEAR(model.localPosition().y, restingHeight, 1e-3f);
}

TEST(Critters, AnAnimalTurnsInsteadOfFacingAnotherWayAtOnce) {
  Animals city;
  city.view.SpawnWildernessCritter(city.kind("critter_duck"),
                                   TileCoordinates(city.root->GameboardModel->empty.items().front()));
  const engine::Ref<Animal> duck(engine::World::current().first<Animal>());
  ASSERT_TRUE(duck);
  const engine::Transform& model = duck->object().find("Model")->transform();
  // One frame passes before measuring, so that the first placement of the duck is not taken for a
  // turn.
  city.runFrames(1, 0.016);
  float largestTurn = 0, largestStep = 0;  // degrees and tiles from one frame to the next
  for (int i = 0; i < 1200; ++i) {
    const glm::quat before = model.rotation();
    const glm::vec3 position = duck->transform().position();
    city.runFrames(1, 0.016);
    largestStep = std::max(largestStep, glm::distance(position, duck->transform().position()));
    // The angle between two rotations is twice the arc cosine of their dot product; 0.966 gives
    // about 30 degrees. The absolute value is needed because a quaternion and its negative are the
    // same rotation. Rounding can push the product just above 1, where the arc cosine is not a
    // number, hence the cap.
    largestTurn = std::max(largestTurn,
                           glm::degrees(2 * std::acos(std::min(std::abs(glm::dot(before, model.rotation())), 1.0f))));
  }
  // Without a lower limit a duck that never turned would pass the test.
  EXPECT_GT(largestTurn, 1);
  EXPECT_LT(largestTurn, 35);
  EXPECT_LT(largestStep, 0.04f);
}

TEST(Critters, ABalloonPaysForEachTapAndTheGliderALittleMore) {
  Animals city;
  // This is a copy, so the changed taps and rewards do not reach the database or the other
  // balloons.
  ProtoCritter kind = city.kind("hotairballoon_medium");
  kind.NumTaps = 3;
  kind.Rewards = {{"Coin", 100, 100}};
  city.view.SpawnHotAirBalloon(kind, {0, 0}, true);
  auto& balloon = dynamic_cast<HotAirBalloon&>(*city.view.ActiveBalloon());
  // The 100 coins are not split evenly: the first tap gives 20 and the third, which pops the
  // balloon, gives 60. That leaves 20 for the second.
  EXPECT_EQ(balloon.GetGoldForTap(1), 20);
  EXPECT_EQ(balloon.GetGoldForTap(3), 60);
  balloon.tapReactSpinDuration = 1;  // longer than it takes to pop: it can be tapped again before that
  int32_t paid = 0, glides = 0;
  const base::Subscription subscription = CountTracked().on([&](const CountStat& stat) {
    if (stat.kingdom == "balloon") paid += static_cast<int32_t>(stat.value);
    // Balloon payments are added up by amount, but the glider's are only counted, as the
    // comparison adds 0 or 1.
    glides += stat.kingdom == "glider";
  });
  // The balloon is tapped before each frame until it has popped, far more often than the three
  // taps that pay. The total must still be exactly 100.
  for (int frame = 0; frame < 200 && !balloon.HasPopped(); ++frame) {
    balloon.OnPointerClicked();  // also while it is still turning, and while it pops
    if (frame == 0) {
      EXPECT_TRUE(balloon.object().find("Coins(Clone)"));
    }
    city.runFrames(1, 0.02);
  }
  EXPECT_TRUE(balloon.HasPopped());
  EXPECT_EQ(paid, 100);
  // Tap 4 is the first one after the balloon's three. The glider pays far less, 2 coins at first
  // and 20 by tap 40.
  EXPECT_EQ(balloon.GetGoldForTap(4), 2);
  EXPECT_EQ(balloon.GetGoldForTap(40), 20);
  // No frame runs between these three taps, so only the first can find the glider at rest.
  for (int tap = 0; tap < 3; ++tap) balloon.OnPointerClicked();
  EXPECT_EQ(glides, 1) << "it must come to rest before it pays again";
  city.runFrames(20, 0.02);
  balloon.OnPointerClicked();
  EXPECT_EQ(glides, 2);
  city.runFrames(600, 0.1);
  EXPECT_FALSE(city.view.ActiveBalloon()) << "the balloon has flown away";
}

TEST(Critters, ABalloonTakesTapsWhereverItIsDrawn) {
  Animals city;
  const engine::Camera& camera = *city.root->UIContext->CityCamera;
  ProtoCritter kind = city.kind("hotairballoon_medium");
  // The loops below probe the balloon 30 times, 10 for each zoom, so it cannot pop before they are
  // done.
  kind.NumTaps = 1000;
  city.view.SpawnHotAirBalloon(kind, {-4, 0}, true);
  const Critter& balloon = *city.view.ActiveBalloon();
  for (const float zoom : {0.0f, 0.5f, 1.0f}) {
    city.root->GameboardCameraSystem->Zoom.SetValue(zoom);
    city.runFrames(30, 0.02);
    // The sideways offset follows the camera's right and not a world axis, so it is a shift across
    // the picture from whatever side the camera looks.
    const auto isHit = [&](float aside, float height) {
      const glm::vec3 point = balloon.transform().position() + camera.transform().right() * aside;
      return city.isTapped(camera, camera.worldToScreen(point + glm::vec3(0, height, 0)));
    };
    for (const float height : {0.15f, 0.6f, 1.2f, 1.7f}) EXPECT_TRUE(isHit(0, height)) << zoom << " " << height;
    for (const float aside : {-0.45f, 0.45f}) EXPECT_TRUE(isHit(aside, 1.25f)) << zoom;
    // At height 1.25 a point 0.45 aside still hits and one 0.6 aside misses, so the edge of the
    // tap area has to lie between them at each zoom.
    for (const float aside : {-0.6f, 0.6f}) {
      EXPECT_FALSE(isHit(aside, 0.4f)) << zoom << ": this is meant for the house behind it";
      EXPECT_FALSE(isHit(aside, 1.25f)) << zoom;
    }
  }
}

TEST(Critters, ABalloonThatWaitsForThePlannerIsNotReplaced) {
  Animals city;
  // The finished quest sets the stage for balloons to come by themselves. The next line makes sure
  // of it, or the later checks for a missing balloon would prove nothing.
  city.root->LocalPlayerInfo->Blob.CompletedQuest.SetValue("Quest060");
  ASSERT_TRUE(city.view.CanSpawnHotAirBalloon());
  const int32_t outside = city.root->GameboardModel->CityDimensions.MinX - 1;  // inside, it would leave at once
  city.view.SpawnHotAirBalloon(city.kind("hotairballoon_medium"), {outside, 0}, true);
  const engine::Ref<Critter> waitingBalloon(city.view.ActiveBalloon());
  city.root->BuildModeModel->IsBuildPanel.SetValue(true);
  // These are 400 seconds of play, ample time for another balloon to come if the waiting one did
  // not hold it back.
  city.runFrames(4000, 0.1);
  ASSERT_TRUE(waitingBalloon);
  EXPECT_EQ(city.view.ActiveBalloon(), waitingBalloon.get()) << "no other one may come meanwhile";
  const auto size = [&] { return dynamic_cast<HotAirBalloon&>(*waitingBalloon).Balloon->transform().localScale().x; };
  EXPECT_LT(size(), 0.01f) << "it would cover the plots";
  city.root->Systems->CritterSystem->SpawnHotAirBalloon(true);
  EXPECT_NE(city.view.ActiveBalloon(), waitingBalloon.get()) << "a gift does not wait";
  EXPECT_TRUE(engine::World::current().first<BalloonCompassViewModel>());
  city.runFrames(2, 0.1);
  // The gift takes over as the active balloon, but the waiting one must not be destroyed by that.
  EXPECT_TRUE(waitingBalloon);
  city.root->BuildModeModel->IsBuildPanel.SetValue(false);
  // The list is filled before the loop starts, so both balloons are known even if destroying the
  // first changes which one is active.
  for (Critter* balloon : {city.view.ActiveBalloon(), waitingBalloon.get()}) engine::destroy(balloon->object());
  city.runFrames(3, 0.1);
  EXPECT_FALSE(city.view.ActiveBalloon()) << "the next one comes only some minutes after the last has left";
}

TEST(Critters, AnArrowLeadsToABalloonOutsideThePictureUntilItHasPopped) {
  Animals city;
  const CityDimensions& land = city.root->GameboardModel->CityDimensions;
  city.view.SpawnHotAirBalloon(city.kind("hotairballoon_medium"), {land.MinX - 1, 0}, true);
  // The balloon was made through the view and not through the system, so the test raises the event
  // itself.
  city.root->Systems->CritterSystem->BalloonSpawned.raise(*city.view.ActiveBalloon());
  GameboardCameraSystem& camera = *city.root->GameboardCameraSystem;
  const auto lookAway = [&] {
    // The camera goes to the side opposite the balloon, which puts it outside the picture. The 0.6
    // seconds that follow are more than the 0.1 asked for.
    camera.LookAtMe({land.MaxX, 0}, 0.1f);
    city.runFrames(30, 0.02);
    return camera.FocusTarget();
  };
  const glm::vec2 away = lookAway();
  auto& arrow = *engine::World::current().first<BalloonCompassViewModel>();
  ASSERT_TRUE(arrow.ShouldShowCompass());
  arrow.OnClick();
  // No frame has run since the click, so this reads where the camera is heading and not where it
  // already is.
  EXPECT_LT(camera.FocusTarget().x, away.x - 3);
  // The arrow must be visible again before the balloon pops. Otherwise it could be hidden at the
  // end just because the balloon is in the picture.
  lookAway();
  ASSERT_TRUE(arrow.ShouldShowCompass());
  auto& balloon = dynamic_cast<HotAirBalloon&>(*city.view.ActiveBalloon());
  for (int frame = 0; frame < 400 && !balloon.HasPopped(); ++frame) {
    balloon.OnPointerClicked();
    city.runFrames(1, 0.02);
  }
  ASSERT_TRUE(balloon.HasPopped());
  city.runFrames(1, 0.02);
  EXPECT_FALSE(arrow.ShouldShowCompass());
}

// It is folded away then, and would leave before the player could tap it.
TEST(Critters, ABalloonWaitsWhileADialogCoversTheCity) {
  Animals city;
  city.view.SpawnHotAirBalloon(city.kind("hotairballoon_medium"),
                               {city.root->GameboardModel->CityDimensions.MinX - 1, 0}, true);
  city.runFrames(20, 0.1);
  const engine::Ref<Critter> balloon(city.view.ActiveBalloon());
  // The balloon has flown for two seconds by now, so this is a place on its way and not its start.
  const glm::vec3 position = balloon->transform().position();
  // The city counts as covered for as long as this hold is kept, here until the end of the test.
  const auto covered = CityCoverHolds().take();
  city.runFrames(600, 0.1);
  ASSERT_TRUE(balloon);
  EXPECT_EQ(balloon->transform().position(), position);
}

TEST(Critters, ABalloonStaysBehindWhenThePlayerVisitsANeighbour) {
  Animals city;
  GameboardModel& board = *city.root->GameboardModel;
  city.view.SpawnHotAirBalloon(city.kind("hotairballoon_medium"), {0, 0}, true);
  // The visit shows the player's own data again, so the balloon cannot have vanished because of a
  // different city.
  board.Visit(sdk::Pid(int64_t{42}), board.Blob(), "0", board.City());
  city.runFrames(2, 0.02);
  EXPECT_FALSE(city.view.ActiveBalloon()) << "taps there would show coins that nobody gets";
}

TEST(Critters, OverAFullPurseABalloonSaysWhereItsCoinsWait) {
  Animals city;
  city.root->GameboardModel->AddCurrency("Coin", 1'000'000'000);
  city.view.SpawnHotAirBalloon(city.kind("hotairballoon_medium"), {0, 0}, true);
  dynamic_cast<HotAirBalloon&>(*city.view.ActiveBalloon()).OnPointerClicked();
  const auto* words = engine::World::current().first<FlyoffTextSimple>();
  ASSERT_TRUE(words);
  EXPECT_EQ(words->GetLocKey(), "PurseFull_OnARoof");
}

TEST(Critters, ABalloonOnACardHasItsUsualColours) {
  Animals city;
  const auto original = engine::load<engine::SceneObject>(city.kind("hotairballoon_medium").Prefab);
  ASSERT_TRUE(original);
  // Several copies are compared, since a single one could have the right values by luck if they
  // were picked anew for each balloon.
  for (int card = 0; card < 3; ++card) {
    const auto& balloon = *engine::copy(*original).get<HotAirBalloon>();
    city.runFrames(1, 0.02);
    engine::ValueBlock values;
    // The values are read from the renderer and not from the balloon's fields, so this checks what
    // is really drawn.
    balloon.Balloon->below<engine::MeshRenderer>()->read(values);
    EXPECT_EQ(values.getVector(engine::propertyId("_BalloonProperties")), glm::vec4(8, 16, 1, 0));
    EXPECT_EQ(values.getVector(engine::propertyId("_ColorProperties")), glm::vec4(8, 0, 0, 0));
  }
}

TEST(ParkOffset, OffersItsPerchesToBirds) {
  ParkOffset park;
  park.FlyToPoints.assign(20, {0.3f, 0.4f, 0.1f});  // so many that every bird takes one
  ProtoCritter bird;
  bird.CritterAbilities = static_cast<int32_t>(CritterAbility::CanFly);
  CritterState state(bird, nullptr);
  state.Start = {4.1f, 0, -2.9f};
  state.ParkRotation = 1;
  ASSERT_TRUE(park.GetValidHopTarget(state));
  // The start lies in the tile whose middle is (4.5, 0, -2.5). Rotation 1 leaves a point as it is,
  // so adding the perch (0.3, 0.4, 0.1) gives this target, including its height.
  EXPECT_EQ(state.Target, glm::vec3(4.8f, 0.4f, -2.4f));
}

TEST(ParkOffset, KeepsAnimalsOffWhatStandsThere) {
  const glm::vec3 point(0.2f, 0, -0.3f);
  // Each step is a quarter turn around the tile's middle: x and z trade places with a change of
  // sign, and the height stays. Rotations 0 and 2 are therefore exact opposites.
  EXPECT_EQ(ParkOffset::RotatePoint(point, 0), glm::vec3(0.3f, 0, 0.2f));
  EXPECT_EQ(ParkOffset::RotatePoint(point, 2), glm::vec3(-0.3f, 0, -0.2f));
  EXPECT_EQ(ParkOffset::RotatePoint(point, 3), glm::vec3(-0.2f, 0, 0.3f));
  ParkOffset park;
  park.Colliders = {{{0, 0, 0}, {0.2f, 0, 0}}};
  const ProtoCritter duck;
  for (int i = 0; i < 200; ++i) {
    CritterState state(duck, nullptr);
    state.Start = {4.1f, 0, -2.9f};
    // A try may find no valid target, and then there is nothing to measure. Many tries are made so
    // that different targets get checked.
    if (!park.GetValidWalkTarget(state)) continue;
    // Taking away the tile's middle, where the obstacle stands, leaves the distance to be compared
    // with its radius of 0.2.
    const glm::vec3 end = state.Target - glm::vec3(4.5f, 0, -2.5f);
    ASSERT_GT(glm::length(end), 0.2f);
    const glm::vec3 path = state.Target - state.Start, middle = glm::vec3(4.5f, 0, -2.5f) - state.Start;
    // The cross product divided by the path's length is the distance from the obstacle's middle to
    // the line walked. For a path of (0.8, 0, 0) and a middle at (0.4, 0, 0.4) from the start,
    // that is 0.32 / 0.8 = 0.4, well clear. The limit is a hair below the radius to allow for
    // rounding.
    ASSERT_GT(glm::length(glm::cross(path, middle)) / glm::length(path), 0.199f)
        << "the critter would walk through the pond";
  }
}

}  // namespace
}  // namespace game
