/*
 * Plays the small scenes between a car and a building, in which a box flies from one to the other
 * and its object is then destroyed. Toss and suck need a ball and Initialize with the car first,
 * then Trigger to start; destroy needs only Trigger. The engine's references turn false once their
 * object is gone, which is how the tests see the end.
 */
#include "game/view/life/car_building_interaction.h"

#include <gtest/gtest.h>

#include "engine/scene/object.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

TEST(CarBuildingInteraction, FliesFromTheCarIntoTheBuildingAndIsGone) {
  kit::Stage stage;
  engine::SceneObject &car = engine::makeObject("Car"), &parcel = engine::makeObject("Parcel");
  const engine::Ref<engine::SceneObject> box(&engine::makeObject("Box", &parcel)), thrown(&parcel);
  car.transform().setPosition({4, 0, 0});
  auto& toss = parcel.add<CarBuildingToss>();
  toss.ball = box;
  toss.Initialize(car);
  stage.frames(5);
  EXPECT_FALSE(box->active()) << "the car is still on its way";
  toss.Trigger();
  stage.frames(15);
  ASSERT_TRUE(box && box->active());
  // After 15 frames the box is about halfway between the car at 4 and the building at 0, and above
  // the straight line, so it flies in an arc.
  EXPECT_NEAR(box->transform().position().x, 2, 0.3f);
  EXPECT_GT(box->transform().position().y, 0.3f);
  stage.frames(20);
  EXPECT_FALSE(thrown);
}

TEST(CarBuildingInteraction, IsFetchedByTheCarOrOnlyWaitsForIt) {
  kit::Stage stage;
  engine::SceneObject &car = engine::makeObject("Car"), &crate = engine::makeObject("Crate");
  const engine::Ref<engine::SceneObject> box(&engine::makeObject("Box", &crate)), left(&engine::makeObject("Left"));
  car.transform().setPosition({4, 0, 0});
  auto& fetched = crate.add<CarBuildingSuck>();
  fetched.ball = box;
  fetched.Initialize(car);
  fetched.Trigger();
  // The way is reversed here: the box starts at 0 and is drawn towards the car at 4.
  stage.frames(25);
  ASSERT_TRUE(box);
  EXPECT_GT(box->transform().position().x, 3) << "the parcel must be almost there";
  // This one has neither a ball nor a car, and must still remove its object.
  left->add<CarBuildingDestroy>().Trigger();
  stage.frames(10);
  EXPECT_FALSE(box || left);
}

TEST(CarBuildingInteraction, ThrowsNoParcelWhileItsBuildingIsHidden) {
  kit::Stage stage;
  engine::SceneObject& car = engine::makeObject("Car");
  for (const bool folded : {true, false}) {  // else lifted off the board
    engine::SceneObject& house = engine::makeObject("House");
    const engine::Ref<engine::SceneObject> parcel(&engine::makeObject("Parcel", &house));
    auto& toss = parcel->add<CarBuildingToss>();
    toss.ball = &engine::makeObject("Box", parcel.get());
    toss.Initialize(car);
    // Two ways to be hidden: a height of zero leaves the house active, so checking for activity
    // alone would miss it.
    folded ? house.transform().setLocalScale({1, 0, 1}) : house.setActive(false);
    toss.Trigger();
    // Two frames are far too few for a flight, so the parcel must be removed without one.
    stage.frames(2);
    EXPECT_FALSE(parcel) << folded;
  }
}

}  // namespace
}  // namespace game
