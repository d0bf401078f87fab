// What a finger on a car brings: its coins, many times over with some luck, or the people that a moving truck holds.
#pragma once

#include "game/city/agents/car.h"

namespace game {

enum class CarTap : uint8_t { Inspect, Collected, PeopleOut, Nothing };

struct CarTapResult {
  CarTap what = CarTap::Nothing;  // Inspect: the player wants to know what it is about
  // Each with its amount, to be shown over the car.
  std::vector<std::pair<const ProtoCityItem*, int32_t>> collected;
};

CarTapResult TapCar(CitySim& sim, Car& car);

}  // namespace game
