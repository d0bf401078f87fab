// How people and cars look while they move.
#include "game/view/life/mover.h"

#include <gtest/gtest.h>

#include <cmath>

#include "engine/draw/camera.h"
#include "engine/draw/mesh_renderer.h"
#include "engine/scene/object.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

// Drives a single Mover by hand, frame by frame. The stage is declared before the mover, so it
// exists when makeObject runs. Tests that set lean, jump or steps do so before ChooseLook.
class MoverTest : public testing::Test {
 protected:
  // Drives on for a moment, and returns the highest position and the last lean.
  std::pair<float, float> driveFrames(int frames, float turning) {
    float highest = 0;
    for (int i = 0; i < frames; ++i) {
      stage.frame();
      // The turning is in radians per 60 frames: 2 for 40 frames turns the heading by 80 / 60 =
      // 1.33 radians. A yaw of 0 gives the heading {0, 1}.
      yaw += turning / 60;
      mover->Place({0, 0}, {std::sin(yaw), std::cos(yaw)});
      highest = std::max(highest, mover->transform().localPosition().y);
    }
    // The Euler angle may come back as 357 for a lean of -3; folding it lets tests compare the
    // sign.
    const float roll = mover->transform().localEuler().z;
    return {highest, roll > 180 ? roll - 360 : roll};
  }
  kit::Stage stage;
  float yaw = 0;
  Mover* mover = &engine::makeObject("Car").add<Mover>();
};

TEST_F(MoverTest, LeansOutOfTheCurveAndStandsUprightAfterIt) {
  mover->lean = 6;
  mover->ChooseLook(1);
  EXPECT_NEAR(driveFrames(10, 0).second, 0, 0.01f);
  EXPECT_GT(driveFrames(40, 2).second, 2);  // to the right: the right side rises
  EXPECT_LT(driveFrames(80, -2).second, -2);
  EXPECT_NEAR(driveFrames(90, 0).second, 0, 0.1f);
}

TEST_F(MoverTest, JumpsWhenTouchedAndComesDownAgain) {
  mover->jump = 0.2f;
  mover->ChooseLook(1);
  EXPECT_LT(driveFrames(10, 0).first, 0.02f);
  mover->Touch();
  EXPECT_NEAR(driveFrames(30, 0).first, 0.215f, 0.02f);
  // The highest of these ten frames, not the last, must be near the ground: the jump has to be
  // over within the 30 frames before.
  EXPECT_LT(driveFrames(10, 0).first, 0.02f);
  EXPECT_EQ(mover->transform().localScale(), glm::vec3(1));
}

TEST_F(MoverTest, ComesOutOfAGateWholeAndIsGoneOnceItHasDrivenIn) {
  mover->object().add<engine::MeshFilter>().setMesh(engine::missingMesh());
  mover->ChooseLook(1);
  // The distance from the middle to the front. A gate further ahead than this hasn't been reached
  // by the front yet.
  const float front = engine::missingMesh()->bounds().high.z, height = mover->Height();
  driveFrames(1, 0);
  // Seen means active and fully opaque. A fade takes many more frames than this, so a mover at a
  // gate has to skip it.
  const auto isSeen = [&](std::optional<Mover::Gate> gate, bool isVisible = true) {
    stage.frame();
    mover->HideBeyondGate(gate);
    mover->Show(isVisible);
    return mover->object().active() && mover->Opacity() == 1;
  };
  EXPECT_FALSE(isSeen({{.ahead = front + 0.1f, .enters = false}}));  // still behind the gate
  EXPECT_FALSE(isSeen({{.ahead = front + 0.05f, .enters = false}}));
  EXPECT_EQ(mover->Height(), height) << "the gate must be high enough before anyone comes out";
  EXPECT_TRUE(isSeen({{.ahead = front - 0.1f, .enters = false}})) << "its front must come out first";
  EXPECT_TRUE(isSeen({}));
  EXPECT_TRUE(isSeen({{.ahead = 0.1f, .enters = true}}));
  EXPECT_FALSE(isSeen({{.ahead = -front - 0.1f, .enters = true}}));
  EXPECT_FALSE(isSeen({}, false));
  EXPECT_FALSE(mover->object().active()) << "it must not fade where everybody sees it";
}

TEST_F(MoverTest, APersonTurnsToThePlayerForAMoment) {
  // Apart from its height, this camera lies towards positive x, at a right angle to the heading,
  // so forward().x goes from 0 to nearly 1 as the person turns.
  engine::makeObject("Eye").add<engine::Camera>().transform().setPosition({5, 3, 0});
  mover->steps = 4;
  mover->ChooseLook(1);
  driveFrames(5, 0);
  const auto looksTo = [&] { return mover->transform().forward().x; };
  EXPECT_NEAR(looksTo(), 0, 0.01f);
  mover->Touch();
  driveFrames(25, 0);
  EXPECT_GT(looksTo(), 0.95f);
  driveFrames(60, 0);
  EXPECT_NEAR(looksTo(), 0, 0.05f);
}

TEST_F(MoverTest, AGreetedPersonStandsStillUnderTheHeartAndThenCatchesUp) {
  engine::makeObject("Eye").add<engine::Camera>().transform().setPosition({0, 3, -5});
  engine::SceneObject& heart = engine::makeObject("Heart");
  mover->answer = engine::Ref<engine::SceneObject>(&heart);
  mover->steps = 4;
  mover->ChooseLook(1);
  constexpr float kSpeed = 0.6f / 60;  // tiles per frame
  float distance = 0;
  const auto walk = [&](int frames) {  // where it then is
    for (int i = 0; i < frames; ++i) {
      stage.frame();
      // The path goes on while the person stands: 0.1 after 10 frames, 0.5 after the next 40, 1.2
      // after 70 more. By then the person must have made up the 0.4 tiles that were lost.
      mover->Place({distance += kSpeed, 0}, {1, 0});
    }
    return mover->transform().position().x;
  };
  const float touched = walk(10);
  mover->Touch("", true);
  EXPECT_NEAR(walk(40), touched, 0.001f);
  // The mover shows a copy, which has (Clone) in its name, not the heart itself.
  const engine::SceneObject* shownHeart = stage.app->world().find("Heart(Clone)");
  ASSERT_TRUE(shownHeart);
  EXPECT_NEAR(shownHeart->transform().position().x, touched, 0.001f);
  const float later = walk(70);
  EXPECT_NEAR(later, distance, 0.001f);
  mover->Touch();
  const float walksOn = walk(20);
  EXPECT_NEAR(walksOn, distance, 0.001f) << "this person is about to enter a house";
}

TEST_F(MoverTest, FadesInsteadOfShrinking) {
  auto& body = mover->object().add<engine::MeshRenderer>();
  body.setMaterials({std::make_shared<engine::Material>()});
  const auto show = [&](int frames, bool isVisible) {
    for (int i = 0; i < frames; ++i) {
      stage.frame();
      mover->Show(isVisible);
      mover->Place({0, 0}, {0, 1});
    }
    EXPECT_EQ(mover->transform().localScale(), glm::vec3(1));
    return mover->Opacity();
  };
  // Looks the material up anew each time, since the mover may have put another in its place.
  const auto isFaded = [&] { return body.materials()[0]->enabled("_VARIANT_FADE"); };
  mover->ChooseLook(1);
  EXPECT_EQ(show(1, true), 0) << "it has not been visible yet";
  const float half = show(16, true);
  EXPECT_GT(half, 0.2f);
  EXPECT_LT(half, 0.8f);
  EXPECT_TRUE(isFaded());
  EXPECT_EQ(show(20, true), 1);
  EXPECT_FALSE(isFaded()) << "it must have its own material again";
  EXPECT_EQ(show(40, false), 0);
  EXPECT_FALSE(mover->object().active());
  mover->ChooseLook(1);  // another car
  EXPECT_FALSE(isFaded());
  EXPECT_EQ(show(1, true), 0) << "it must not appear suddenly";
}

TEST_F(MoverTest, ShowsOneOfItsLooksWithoutAShadow) {
  for (int i = 0; i < 4; ++i) engine::makeObject("Look", &mover->object()).add<engine::MeshRenderer>();
  mover->ChooseLook(1);
  int visibleCount = 0;
  // Which look is chosen doesn't matter here, only that three of the four are inactive; the hidden
  // ones must not throw shadows either.
  for (const engine::SceneObject* look : mover->object().children()) {
    visibleCount += look->active();
    EXPECT_FALSE(look->get<engine::MeshRenderer>()->throwsShadow);
  }
  EXPECT_EQ(visibleCount, 1);
}

}  // namespace
}  // namespace game
