// The people who leave a moving truck. They move into nearby homes at once; walkers, each of whom stands for a family,
// only show it.
#pragma once

#include "base/data/event.h"
#include "game/data/records/tile_coordinates.h"

namespace game {

class CitySim;

class Walkers {
 public:
  explicit Walkers(CitySim& sim) : sim_(sim) {}

  void Spawn(int32_t people, float x, float z);  // at a position on the board
  void OnArrived(TileCoordinates home, int32_t people);

  base::Event<float, float> Burst;                // position where they leave the truck
  base::Event<TileCoordinates, int32_t> MovedIn;  // a walker has arrived: home, people

 private:
  CitySim& sim_;
};

}  // namespace game
