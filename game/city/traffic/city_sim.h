// The living city: buildings send cars, as often as the rates say; each drives to a place that its people like, or
// round its customers, and comes home. What they earn shows at once or waits at a building for a tap, and goes to the
// bank every few seconds.
#pragma once

#include <list>

#include "game/city/rates/city_sim_fast.h"
#include "game/city/traffic/car_trip.h"
#include "game/data/save/subtractive_random.h"

namespace game {

class Transaction;

class CitySim {
 public:
  struct Car {
    int32_t id = 0, home = 0;
    std::string look;  // the template that shows it
    CarTrip trip;
    std::vector<int32_t> targets;  // the building at each stop; home has none
    bool delivers = false;
  };

  CitySim(const CitySession& session, GameboardModel& board, RoutingSystem& routing, const CitySimFast& rates)
      : db_(session.ProtoDB), board_(board), routing_(routing), rates_(rates), session_(session) {}

  void Update(float seconds);  // each frame
  void Reset();                // another city
  void CollectAccumulatedGold();
  int32_t ActiveCars(int32_t building) const;
  const std::list<Car>& Cars() const { return cars_; }

 private:
  using Payload = base::OrderedMap<std::string, int32_t>;
  int32_t random(int32_t range) { return range > 0 ? random_.Next() % range : 0; }
  float delay(float secondsPerTask);
  void sendCars(float seconds);
  void trySend(int32_t source, const CitySimFast::JobData& job);
  bool depart(int32_t source, std::vector<int32_t> targets, bool delivers);
  void move(float seconds);
  void arrive(const Car& car, int32_t stop);
  void earnLoot(int32_t tile, const std::vector<ProtoCityLootDrop>& drops);
  void grant(int32_t tile, const std::string& item, float amount);
  void expand(Payload& into, const std::string& item, float amount, int32_t depth);
  void bank(std::shared_ptr<Transaction> action);

  const IProtoDatabase& db_;
  GameboardModel& board_;
  RoutingSystem& routing_;
  const CitySimFast& rates_;
  const CitySession& session_;
  SubtractiveRandom random_{3};
  std::list<Car> cars_;
  int32_t lastId_ = 0;
  std::unordered_map<int32_t, float> waits_;  // seconds until the next car, by building
  Payload earned_;
  base::OrderedMap<int32_t, Payload> tapToCollect_;
  float sinceBanked_ = 0;
};

}  // namespace game
