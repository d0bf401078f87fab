// A trip over the board, tile by tile.
#pragma once

#include <vector>

#include "game/data/records/tile_coordinates.h"

namespace game {

struct Route {
  struct Waypoint {
    int32_t place = 0;          // in `data`
    int32_t buildingIndex = 0;  // the tile that the agent wants to reach
  };
  struct Stop {
    int32_t place = 0;
    float pauseSeconds = 0;
  };

  std::vector<TileCoordinates> data;  // home first, each beside the next; two at least
  std::vector<Waypoint> waypoints;    // in the order in which they are reached
  std::vector<Stop> stops;
};

}  // namespace game
