// A trip over the board, tile by tile.
#pragma once

#include <vector>

#include "game/data/records/tile_coordinates.h"

namespace game {

struct Route {
  struct Waypoint {
    int32_t routeIndex = 0;     // index in `data`
    int32_t buildingIndex = 0;  // the target tile
  };
  struct Stop {
    int32_t routeIndex = 0;
    float pauseSeconds = 0;
  };

  std::vector<TileCoordinates> data;  // starts at home; each tile adjoins the next; at least two
  std::vector<Waypoint> waypoints;    // in the order in which they are visited
  std::vector<Stop> stops;
};

}  // namespace game
