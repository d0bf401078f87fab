// The people who leave a moving truck. They count towards the population at once, then walk to nearby homes one after
// the other; each walker stands for a family.
#pragma once

#include "base/data/event.h"
#include "game/data/records/tile_coordinates.h"

namespace game {

class CitySim;

class Walkers {
 public:
  explicit Walkers(CitySim& sim) : sim_(sim) {}

  void Spawn(int32_t people, float x, float z);       // at a position on the board
  void Return(TileCoordinates home, int32_t people);  // call when walkers have arrived

  base::Event<float, float> Burst;                // position where they leave the truck
  base::Event<TileCoordinates, int32_t> MovedIn;  // home, people

 private:
  CitySim& sim_;
};

}  // namespace game
