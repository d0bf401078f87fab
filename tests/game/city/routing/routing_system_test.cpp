/*
 * Checks which tiles can be reached from a source over the roads of a small text map, how far away
 * they are, and how a target is drawn among them. Route gives a finished map at once, while
 * FindAllRoutes may return null and has to be asked again, since searches are spread over frames.
 * Weights and draws then work on such a map and a list of targets.
 */
#include "game/city/routing/routing_system.h"

#include <gtest/gtest.h>

#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;

TEST(Routing, ReachesOverRoadsAndAroundCorners) {
  District city({"H#..", "S#.#", "..#S"});
  const RouteMapPtr routes = city.routing.Route(District::at(0, 0));
  const struct { int32_t x, y, distance; } reached[] = {{1, 0, 1}, {1, 1, 2}, {0, 1, 3}};
  for (const auto& tile : reached) {
    const RoutingCoord* step = routes->find(District::at(tile.x, tile.y));
    ASSERT_TRUE(step) << tile.x << ',' << tile.y;
    EXPECT_EQ(step->distance, tile.distance);
  }
  EXPECT_FALSE(routes->contains(District::at(3, 1))) << "roads do not connect diagonally";
  // The walk includes both ends: the home, two road tiles and the shop, one more than the distance
  // of 3.
  const auto route = routes->find(District::at(0, 1))->Walk();
  EXPECT_EQ(route.size(), 4);
  EXPECT_EQ(route.front(), TileCoordinates(0, 0));
}

TEST(Routing, AHomeOnOpenLandHasRoutesAtOnce) {
  District city({".##S"});
  EXPECT_FALSE(city.routing.Route(District::at(0, 0))->contains(District::at(3, 0)));
  city.build(0, 0, 'H');
  EXPECT_TRUE(city.routing.Route(District::at(0, 0))->contains(District::at(3, 0)));
}

TEST(Routing, CarsCannotChangeBetweenParallelRoadsInTheMiddle) {
  District city({"#####", "#####"});
  // Cars that enter a junction from the left can't cross to the junction beside it.
  const RouteMapPtr routes = city.routing.Route(District::at(0, 0));
  EXPECT_EQ(routes->size(), 10);
}

TEST(Routing, GoesRoundThePavementBetweenParallelRoadsIfThatIsNotFar) {
  District city({"#############", "#############"});
  const auto steps = [&](int32_t x) {
    return city.routing.Route(District::at(x, 0))->find(District::at(x, 1))->distance;
  };
  // From (2, 0) the way leads round the left end: two tiles back, one across, two forward. From
  // the middle the same detour would take 6 + 1 + 6 = 13 steps, so the car crosses directly.
  EXPECT_EQ(steps(2), 5);
  EXPECT_EQ(steps(6), 1);
}

TEST(Routing, SearchesOneSourceAFrame) {
  District city({"H#H", ".#H"});
  city.routing.ClearRoutes();
  EXPECT_FALSE(city.routing.FindAllRoutes(District::at(0, 0))) << "the search may take a frame";
  EXPECT_TRUE(city.routing.FindAllRoutes(District::at(0, 0)));
  // The search for the first home has used up this frame, so both others must wait; after the next
  // frame only one of them is served.
  EXPECT_FALSE(city.routing.FindAllRoutes(District::at(2, 0)));
  EXPECT_FALSE(city.routing.FindAllRoutes(District::at(2, 1)));
  city.stage.frame();
  EXPECT_TRUE(city.routing.FindAllRoutes(District::at(2, 0)));
  EXPECT_FALSE(city.routing.FindAllRoutes(District::at(2, 1)));
  const RouteMapPtr routes = city.routing.FindAllRoutes(District::at(0, 0));
  city.build(0, 1, '#');
  EXPECT_TRUE(routes->contains(District::at(2, 1))) << "a route map in use must not change";
  EXPECT_FALSE(city.routing.FindAllRoutes(District::at(0, 0)));
  EXPECT_TRUE(city.routing.FindAllRoutes(District::at(0, 0)));
}

TEST(Routing, ANewRoadDoesNotEndTheSearchForRoutes) {
  District city({"H#H", ".#H"});
  const int32_t homes[] = {District::at(0, 0), District::at(2, 0), District::at(2, 1)};
  for (const int32_t home : homes) city.routing.FindAllRoutes(home);
  city.build(0, 1, '#');
  // Five frames are enough for three homes at one search per frame, even if the new road makes
  // them start over.
  for (int frame = 0; frame < 5; ++frame) {
    for (const int32_t home : homes) city.routing.FindAllRoutes(home);
    city.stage.frame();
  }
  for (const int32_t home : homes) EXPECT_TRUE(city.routing.FindAllRoutes(home)) << home;
}

TEST(Routing, PrefersNearTargets) {
  District city({"H######", " S S S "});
  const RouteMapPtr routes = city.routing.Route(District::at(0, 0));
  const std::vector<int32_t> shops =
      city.routing.FindValidTargets(District::at(0, 0), city.board.OutingTargets(), RoutingSystem::Reachable(routes));
  ASSERT_EQ(shops.size(), 3);
  // The third shop is really 6 steps away, and the 5 given here replaces that. Each weight is
  // 10000 / distance: 5000 + 2500 + 2000 = 9500.
  const ScaledDistances scaled = {{shops[0], 2}, {shops[1], 4}, {shops[2], 5}};
  EXPECT_EQ(RoutingSystem::GetTotalWeight(*routes, shops, &scaled), 9500);
  // The running sums 5000, 7500 and 9500 divide the draws. A draw equal to one of the first two
  // still belongs to the nearer shop, while the total itself comes out at the first shop, as 0
  // does.
  const std::pair<int32_t, int> draws[] = {{0, 0}, {5000, 0}, {5001, 1}, {7500, 1}, {7501, 2}, {9499, 2}, {9500, 0}};
  for (const auto& [random, expected] : draws) {
    EXPECT_EQ(RoutingSystem::SelectTarget(*routes, shops, random, &scaled)->coord, shops[static_cast<size_t>(expected)])
        << random;
  }
}

}  // namespace
}  // namespace game
