// What a building earns in an hour, and how many cars come and go. The bank pays by the same numbers, so the player
// gets what is shown here; only the display is rounded.
//
//   const BuildingRates rates(db, board, player, sim, tile);
//   show(RoundRateForDisplay(rates.guests));
#pragma once

#include "game/city/rates/city_sim_fast.h"

namespace game {

struct BuildingRates {
  struct Earning {
    const ProtoCityItem* item = nullptr;
    float perCar = 0, perHour = 0;
  };

  // `tile`: the first tile of the building.
  BuildingRates(const IProtoDatabase& db, const GameboardModel& board, const PlayerBlob& player, const CitySimFast& sim,
                TileCoordinates tile);

  float guests = 0;                           // arriving cars
  float cars = 0, neutralCars = 0;            // leaving cars, and the same with neutral happiness
  std::vector<Earning> fromGuests, fromCars;  // only unlocked items, coins first
  int32_t ExtraCars() const;                  // extra cars per hour thanks to happiness; negative if unhappy
};

// Rounded for display: below one gives 0, anything else is rounded up.
int32_t RoundRateForDisplay(float amount);

}  // namespace game
