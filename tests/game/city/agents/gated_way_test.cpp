/*
 * Checks that a route to or from a park is redirected to a nearby house or shop along the same
 * road. Each case is written as a string of tiles, turned into a Route, led through the gates of
 * one small map, then turned back into text and compared. The stops must keep the index of the
 * waypoint, because the way can become shorter.
 */
#include "game/city/agents/gated_way.h"

#include <gtest/gtest.h>

#include "tests/kit/district/district.h"

namespace game {
namespace {

using kit::District;

// A tile takes three characters, two digits and a space: "21" is x 2, y 1. Coordinates therefore
// end at 9.
Route routeOf(std::string_view tiles, std::optional<int32_t> target) {
  Route route;
  for (size_t i = 0; i < tiles.size(); i += 3) route.data.emplace_back(tiles[i] - '0', tiles[i + 1] - '0');
  if (target) route.waypoints = {{*target, 0}}, route.stops = {{*target, 0}};
  return route;
}

std::string textOf(const Route& route) {
  std::string text;
  for (const TileCoordinates& tile : route.data) text += std::to_string(tile.x) + std::to_string(tile.y) + ' ';
  for (const Route::Waypoint& waypoint : route.waypoints) text += "to " + std::to_string(waypoint.routeIndex);
  return text;
}

TEST(GatedWay, LeadsToTheNearestWall) {
  District city({"HPPPP",  //
                 "#####",  //
                 "SPSPP"});
  const GateCheck isHouse = [&](TileCoordinates, TileCoordinates plot, bool) {
    const TilePtr tile = city.board.Get(plot);
    return tile && (tile->ZoneType(city.db) == ZoneType::HOME || tile->ZoneType(city.db) == ZoneType::SHOP);
  };
  struct Case {
    const char *what, *way;
    std::optional<int32_t> target;
    const char* led;
  };
  // In the third case the detour over 31 and 41 is cut from both halves and 22 replaces 40, so the
  // target moves from index 6 to 4.
  for (const Case& test : {
           Case{"a visit to a shop", "00 01 11 21 22 21 11 01 00", 4, "00 01 11 21 22 21 11 01 00 to 4"},
           Case{"to a park opposite the shop", "00 01 11 21 20 21 11 01 00", 4, "00 01 11 21 22 21 11 01 00 to 4"},
           Case{"to a park behind it", "00 01 11 21 31 41 40 41 31 21 11 01 00", 6, "00 01 11 21 22 21 11 01 00 to 4"},
           Case{"from a park, with a stop on the road", "40 41 31 21 11 01 11 21 31 41 40", 5,
                "22 21 11 01 11 21 22 to 3"},
           Case{"on foot from a truck to a park", "01 11 21 31 30", {}, "01 11 21 22 "},
           Case{"to a park without a house beside it", "00 01 11 10 11 01 00", 3, "00 01 02 01 00 to 2"},
       }) {
    Route route = routeOf(test.way, test.target);
    LeadThroughGates(city.board, isHouse, true, route);
    EXPECT_EQ(textOf(route), test.led) << test.what;
    for (const Route::Stop& stop : route.stops) EXPECT_EQ(stop.routeIndex, route.waypoints[0].routeIndex) << test.what;
  }
}

}  // namespace
}  // namespace game
