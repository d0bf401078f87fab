// Sends a building's cars. It wakes as often as the rates say, sends one, and sleeps again: on an outing, with people
// who spend their money at one place, or on a tour of deliveries.
#pragma once

#include "game/city/rates/city_sim_fast.h"

namespace game {

class CitySim;
struct ProtoBuilding;

class BuildingAction final : public std::enable_shared_from_this<BuildingAction> {
 public:
  // `sendsAtOnce`: the first car leaves at once. Stops when the returned pointer is released.
  static std::shared_ptr<BuildingAction> Start(CitySim& sim, int32_t tileIndex, bool sendsAtOnce);

 private:
  BuildingAction(CitySim& sim, int32_t tileIndex, bool sendsAtOnce);
  void sleep(float seconds);
  void sleepUntilNextCar();
  void sendDueCar();
  const CitySimFast::JobData* findRates() const;  // null until they are known, and if it sends no cars
  bool maySendCar() const;
  void goOnOuting(const CitySimFast::JobData& rates);
  void goOnDelivery();
  void reportIsolated();

  CitySim& sim_;
  const int32_t tileIndex_;
  const ProtoBuilding& building_;
  bool sendsAtOnce_;
  bool hurriesNextCar_ = false;  // the next car answers a tap
  bool hasReportedIsolated_ = false;
  bool needsRandomDelay_ = true;  // if so, the next call draws it and sends no car
};

}  // namespace game
