/*
 * Samples planned trips at short intervals and checks that they move without jumps, keep to their
 * speed and turning limits and report each place on the way in order. A trip is planned once from
 * a board, a route and a motion, and is then only read by time.
 */
#include "game/city/traffic/trip.h"

#include <gtest/gtest.h>

#include <glm/geometric.hpp>

#include "game/city/traffic/route_shapes.h"
#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;

TEST(Trip, ListsWhenItPassesEachPlace) {
  District city({"H###S"});
  Route route;
  for (const int32_t x : {0, 1, 2, 3, 4, 3, 2, 1, 0}) route.data.emplace_back(x, 0);
  route.waypoints = {{4, District::at(4, 0)}};
  route.stops = {{4, 2}};
  const Trip trip(city.board, RouteShapesAsset(), route, {2, 2, 0.1f, false});
  std::string passages;
  float arrived = 0;
  for (const Trip::Passage& moment : trip.Passages()) {
    passages += moment.isWaypoint ? "!" : std::to_string(moment.number);
    if (moment.isWaypoint) arrived = moment.time;
  }
  // The waypoint at index 4 is reported just before tile 4 itself.
  EXPECT_EQ(passages, "0123!45678");
  // It accelerates to 2 within a second, over one tile, and brakes over the same distance.
  EXPECT_NEAR(arrived, 2.25f, 0.1f);
  EXPECT_NEAR(trip.Seconds(), 6, 0.2f);
  Trip::Pose last = trip.Sample(0);
  EXPECT_EQ(last.position, glm::vec2(0.5f, 0.5f));
  for (float time = 0; time <= trip.Seconds(); time += 0.02f) {
    const Trip::Pose now = trip.Sample(time);
    // At a speed of 2, 0.02 seconds cover 0.04, so anything above 0.06 is a jump.
    EXPECT_LT(glm::distance(now.position, last.position), 0.06f) << "the position jumps at " << time;
    EXPECT_GT(glm::length(now.heading), 0);
    last = now;
  }
  EXPECT_LT(glm::distance(last.position, glm::vec2(0.5f, 0.5f)), 0.1f);
}

TEST(Trip, BrakesForABendAndTakesItsTime) {
  District city({"####", "   #", "   #", "   S"});  // a long road, and a corner at its end
  Route route;
  for (const auto& [x, y] : {std::pair{0, 0}, {1, 0}, {2, 0}, {3, 0}, {3, 1}, {3, 2}, {3, 3}})
    route.data.emplace_back(x, y);
  // In radians per second, as the angle between two headings is divided by the time between them
  // below.
  const float turning = 2;
  const Trip trip(city.board, RouteShapesAsset(), route, {1.5f, 1.5f, 0.1f, false, turning});
  constexpr float kPart = 0.1f;
  float fastest = 0, quickest = 0;
  for (float time = kPart; time + kPart < trip.Seconds(); time += kPart) {
    const Trip::Pose before = trip.Sample(time - kPart), now = trip.Sample(time);
    fastest = std::max(fastest, glm::distance(before.position, now.position) / kPart);
    // Rounding can lift the dot product of two equal headings slightly above 1, where acos yields
    // no number.
    quickest = std::max(
        quickest,
        std::acos(std::min(1.0f, glm::dot(glm::normalize(before.heading), glm::normalize(now.heading)))) / kPart);
  }
  EXPECT_NEAR(fastest, 1.5f, 0.05f) << "cars drive at full speed on straight roads";
  EXPECT_NEAR(quickest, turning, 0.3f);
}

}  // namespace
}  // namespace game
