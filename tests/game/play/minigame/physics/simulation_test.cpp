/*
 * Drives the minigame's physics directly, without a scene: each test fills a Simulation with
 * bodies, calls Update with frame times and reads the ball back. The tests cover a single bounce,
 * the handling of a long frame, and a long fall through pegs whose end must match exactly.
 */
#include "game/play/minigame/physics/simulation.h"

#include <gtest/gtest.h>

namespace game::MinigamePhysics {
namespace {

constexpr float kFrame = 1.0f / 60;

Sphere& addBall(Simulation& sim, const glm::vec3& position, const glm::vec3& velocity) {
  Sphere& ball = sim.points.emplace_back();
  ball.radius = 21;
  // Two fifths of the squared radius is the inertia of a solid ball of mass 1.
  ball.I = ball.radius * ball.radius * 0.4f;
  ball.elastic = 0.5f;
  ball.friction = 0.2f;
  ball.position = position;
  ball.velocity = ball.previousVelocity = velocity;
  ball.maxSpeed = 700;
  ball.maxAvel = 18;
  ball.velocityDamp = {1, 1, 0};
  return ball;
}

TEST(Simulation, ABallBouncesByTheMeanElasticityAndIsNotPushedWhileItLeaves) {
  struct Case {
    float elastic, before, after;
  };
  // The ball's own 0.5 and the plane's 1.3 average 0.9, so -100 becomes 90; with 0 the mean is
  // 0.25, which gives 25. The third ball is already leaving and keeps its 100.
  for (const Case& test : {Case{1.3f, -100, 90}, Case{0, -100, 25}, Case{1.3f, 100, 100}}) {
    Simulation sim;
    sim.worldPlanes.emplace_back().elastic = test.elastic;
    // At height 20.5 with radius 21, the ball starts half a unit inside the plane, so there is
    // contact at once.
    Sphere& ball = addBall(sim, {0, 20.5f, 0}, {0, test.before, 0});
    ball.friction = 0;
    sim.Update(kFrame);
    EXPECT_NEAR(ball.velocity.y, test.after, 0.01f) << test.elastic;
  }
}

TEST(Simulation, CatchesUpAfterALongFrame) {
  Simulation sim;
  const Sphere& ball = addBall(sim, {0, 0, 0}, {60, 0, 0});
  sim.Update(1);
  // The long frame moves the ball by only one step. The next call makes up the other 59 units and
  // adds its own, so no time is lost.
  EXPECT_NEAR(ball.position.x, 1, 0.01f);
  sim.Update(kFrame);
  EXPECT_NEAR(ball.position.x, 61, 0.01f);
  sim.Update(kFrame);
  EXPECT_NEAR(ball.position.x, 62, 0.01f);
}

// The same throw must end in the same pocket on every machine.
TEST(Simulation, GoesTheSameWayToTheLastBitOnEveryMachine) {
  Simulation sim;
  sim.gravity = {0, -1500, 0};
  for (int row = 0; row < 9; ++row) {
    for (int i = -4; i < 5; ++i) {
      WorldSphere& peg = sim.worldSpheres.emplace_back();
      peg.position = {static_cast<float>(i * 88 + (row & 1) * 44), static_cast<float>(-80 * row), 0};
      peg.radius = 14;
      peg.elastic = 0.5f;
    }
  }
  WorldLineSweptSphere& rail = sim.worldLineSweptSpheres.emplace_back();
  rail.a = {-300, -900, 0};
  rail.b = {300, -800, 0};
  rail.radius = 5;
  rail.friction = 0.5f;
  const Sphere& ball = addBall(sim, {10, 100, 0}, {40, 0, 0});
  for (int i = 0; i < 240; ++i) sim.Update(kFrame);
  // Compared without tolerance, hence the hexadecimal floats, which name one exact value each. Any
  // change in the order of the arithmetic can alter them.
  EXPECT_EQ(ball.position.x, 0x1.f0a79p+7f);
  EXPECT_EQ(ball.position.y, -0x1.0bfe8p+9f);
}

}  // namespace
}  // namespace game::MinigamePhysics
