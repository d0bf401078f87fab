// The result of tapping a car: its coins, sometimes multiplied, or the people from a moving truck.
#pragma once

#include "game/city/agents/car.h"

namespace game {

class CitySim;

enum class CarTapOutcome : uint8_t { Inspect, Collected, PeopleOut, Nothing };

struct CarTapResult {
  CarTapOutcome outcome = CarTapOutcome::Nothing;  // Inspect: show what the car is doing
  // Items and amounts to show over the car.
  std::vector<std::pair<const ProtoCityItem*, int32_t>> collected;
};

CarTapResult TapCar(CitySim& sim, Car& car);

}  // namespace game
