// For the files of `CitySimFast`, which compute its rates in several steps.
#pragma once

#include "base/tasks/clock.h"
#include "game/city/rates/city_sim_fast.h"

namespace game {

// State of a running calculation.
struct CitySimFast::Run {
  static constexpr double kWaitSeconds = 1, kMinSeconds = 3;  // minimum times, so that the progress bar does not jump

  std::vector<int32_t> outingSources, deliverySources;  // buildings that send cars
  // By building: the seconds that cars spend on trips there, per hour; the share of cars that still come in spite of
  // the crowd, 1 without one; and the cars that arrive per hour.
  std::unordered_map<int32_t, float> tripSeconds, comingShare, arrivingCars;
  int32_t steps = 0, totalSteps = 0;
  base::TimeSpan startedAt = base::steadyNow();
  double Seconds() const { return (base::steadyNow() - startedAt).totalSeconds(); }
};

}  // namespace game
