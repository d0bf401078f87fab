// The people that a moving truck lets out. They count at once; then they walk to homes nearby, one after the other, and
// each brings his family along.
#pragma once

#include "base/data/event.h"
#include "game/data/records/tile_coordinates.h"

namespace game {

class CitySim;

class Walkers {
 public:
  explicit Walkers(CitySim& sim) : sim_(sim) {}

  void Spawn(int32_t people, float x, float z);       // at a place on the board
  void Return(TileCoordinates home, int32_t people);  // they have arrived

  base::Event<float, float> Burst;                // so many at once, here
  base::Event<TileCoordinates, int32_t> MovedIn;  // so many, there

 private:
  CitySim& sim_;
};

}  // namespace game
