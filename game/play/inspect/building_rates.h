// What a building earns in an hour, and who comes and goes. The bank pays by the same numbers, so what a player reads
// here is what he gets; only what a screen shows of it is rounded.
//
//   const BuildingRates rates(db, board, player, sim, tile);
//   show(Hourly(rates.guests));
#pragma once

#include "game/city/rates/city_sim_fast.h"

namespace game {

struct BuildingRates {
  struct Earning {
    const ProtoCityItem* item = nullptr;
    float perCar = 0, perHour = 0;
  };

  // `tile`: where the building begins.
  BuildingRates(const IProtoDatabase& db, const GameboardModel& board, const PlayerBlob& player, const CitySimFast& sim,
                TileCoordinates tile);

  float guests = 0;            // cars that come
  float cars = 0, wished = 0;  // cars that leave, and how many would if people were neither happy nor sad
  std::vector<Earning> fromGuests, fromCars;  // of what the player has unlocked, coins first
  int32_t MoreCars() const;                   // an hour, since people are happy; fewer when they are sad
};

// As a screen shows it: less than one is none, and what has begun counts whole.
int32_t Hourly(float amount);

}  // namespace game
