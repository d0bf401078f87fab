// A car's way through the city and back, and where it is on it. Cars keep to the right, speed up, and brake where they
// stop.
#pragma once

#include <glm/vec2.hpp>
#include <span>
#include <vector>

#include "game/data/records/tile_coordinates.h"

namespace game {

class CarTrip {
 public:
  static constexpr float kLane = 0.13f;  // right of the middle of the road

  // At least two tiles, each beside the next. `stops` are places in that list, in order; the last tile is one too.
  CarTrip(std::vector<TileCoordinates> tiles, std::vector<size_t> stops, float acceleration, float maxSpeed);

  // Answers the stop that was reached, or -1. `room` limits the way that is free ahead.
  int32_t Update(float seconds, float room = 1e6f);
  bool Done() const { return place_ >= static_cast<float>(tiles_.size() - 1); }

  struct Pose {
    glm::vec2 position{0}, heading{0, 1};  // x and z of the board
  };
  Pose Sample() const { return at(place_); }

 private:
  Pose at(float place) const;

  const std::vector<TileCoordinates> tiles_;
  std::vector<size_t> stops_;
  const float acceleration_, maxSpeed_;
  float place_ = 0, speed_ = 0;  // in tiles from the middle of the first one
  size_t next_ = 0;
};

}  // namespace game
