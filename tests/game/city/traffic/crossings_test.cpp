/*
 * Checks two passes that change a route in place, on small maps drawn as text where # is a road
 * and H a house. Straighten takes needless turns out of a route while keeping its length and its
 * stops, and StopBeforeCrossings moves a stop back off a crossing. Stops and waypoints point into
 * the route by index, so they have to follow when tiles are dropped.
 */
#include "game/city/traffic/crossings.h"

#include <gtest/gtest.h>

#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;

int turnsOf(const std::vector<TileCoordinates>& route) {
  int turns = 0;
  // Compares the step into each inner tile with the step out of it. Routes of fewer than three
  // tiles have no inner tile and give 0.
  for (size_t i = 1; i + 1 < route.size(); ++i) turns += route[i] - route[i - 1] != route[i + 1] - route[i];
  return turns;
}

std::vector<TileCoordinates> tilesAt(std::initializer_list<std::pair<int, int>> places) {
  std::vector<TileCoordinates> coordinates;
  for (const auto& [x, y] : places) coordinates.emplace_back(x, y);
  return coordinates;
}

// Two streets side by side cross two others.
TEST(Crossings, AreCrossedInOneCurve) {
  District city({" ##  ",  //
                 " ##  ",  //
                 "#####",  //
                 "#####",  //
                 " ##  "});
  Route route;
  for (const auto& [x, y] : {std::pair{1, 0}, {1, 1}, {1, 2}, {2, 2}, {2, 3}, {3, 3}, {4, 3}})
    route.data.emplace_back(x, y);
  // Copied before Straighten changes the route, so that the second half starts from the same three
  // turns.
  Route withStop = route;
  ASSERT_EQ(turnsOf(route.data), 3);
  Straighten(city.board, route);
  EXPECT_EQ(turnsOf(route.data), 1);
  ASSERT_EQ(route.data.size(), withStop.data.size());
  for (size_t i = 1; i < route.data.size(); ++i) {
    EXPECT_TRUE(city.board.IsRoad(route.data[i]));
    // A squared distance of 1 allows only direct neighbours; a diagonal step would give 2.
    EXPECT_EQ((route.data[i] - route.data[i - 1]).sqrMagnitude(), 1);
  }
  withStop.stops = {{3, 2}};  // somebody waits there
  const TileCoordinates stop = withStop.data[3];
  Straighten(city.board, withStop);
  EXPECT_EQ(withStop.data[3], stop);
  EXPECT_TRUE(IsCrossing(city.board, {1, 2}));
  EXPECT_FALSE(IsCrossing(city.board, {1, 0}));
}

// A truck visits the house above the crossing, turns back, and goes on to the house on the right.
TEST(Crossings, CarsDoNotStopOnACrossing) {
  District city({"  H  ",  //
                 "#####",  //
                 "  #  "});
  ASSERT_TRUE(IsCrossing(city.board, {2, 1}));
  // Index 3 is the crossing. Once the car stops at index 2 instead, the step onto the crossing and
  // back is needless, so two tiles go and the last index falls from 5 to 3.
  Route routeBack{tilesAt({{0, 2}, {0, 1}, {1, 1}, {2, 1}, {1, 1}, {0, 1}}), {{3, 7}, {5, 8}}, {{3, 1}, {5, 1}}};
  StopBeforeCrossings(city.board, routeBack);
  EXPECT_EQ(routeBack.data, tilesAt({{0, 2}, {0, 1}, {1, 1}, {0, 1}}));
  EXPECT_EQ(routeBack.waypoints[0].routeIndex, 2);
  EXPECT_EQ(routeBack.stops[0].routeIndex, 2);
  EXPECT_EQ(routeBack.stops[1].routeIndex, 3);
  // Here the way leads on over the crossing, so the tiles stay and only the stop moves.
  Route routeAhead{tilesAt({{0, 2}, {0, 1}, {1, 1}, {2, 1}, {3, 1}}), {{3, 7}}, {{3, 1}}};
  StopBeforeCrossings(city.board, routeAhead);
  EXPECT_EQ(routeAhead.data.size(), 5u);
  EXPECT_EQ(routeAhead.stops[0].routeIndex, 2);
}

TEST(Crossings, CarsDoNotStopWhereStreetsRunSideBySide) {
  District city({" ##  ",  //
                 " ##  ",  //
                 "#####",  //
                 "#####",  //
                 " ##  "});
  // The stop at {1, 3} moves back past {1, 2}, which is a crossing too, to {1, 1}.
  Route route{tilesAt({{0, 1}, {1, 1}, {1, 2}, {1, 3}, {1, 2}, {0, 2}}), {{3, 7}}, {{3, 1}}};
  StopBeforeCrossings(city.board, route);
  EXPECT_EQ(route.data, tilesAt({{0, 1}, {1, 1}, {1, 2}, {0, 2}}));
  EXPECT_EQ(route.stops[0].routeIndex, 1);
}

TEST(Crossings, AHouseWithStreetsOnThreeSidesIsStillEntered) {
  District corner({"#H#",  //
                   "###"});
  // The stop is on the house's own tile, not on a road, and must stay there.
  const Route visit{tilesAt({{3, 1}, {2, 1}, {1, 1}, {1, 0}, {1, 1}, {2, 1}}), {{3, 7}}, {{3, 0}}};
  Route route = visit;
  StopBeforeCrossings(corner.board, route);
  EXPECT_EQ(route.data, visit.data);
  EXPECT_EQ(route.stops[0].routeIndex, 3);
}

}  // namespace
}  // namespace game
