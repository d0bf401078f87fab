// Moving trucks: about one for every nine cars, once the player may have them. They belong to no building.
#pragma once

#include <cstdint>

namespace game {

class CitySim;

class Taxis {
 public:
  explicit Taxis(CitySim& sim) : sim_(sim) {}

  void CheckSoon() { checksSoon_ = true; }  // call when more trucks may be needed
  void Update();
  void Reset();
  // Call when a truck has set out, has arrived, or cannot start.
  void Use() { ++spawned_, --queued_; }
  void Return() { --spawned_, CheckSoon(); }
  void GaveUp() { --queued_; }

  int32_t Count() const { return spawned_ + queued_; }
  static constexpr int32_t WantedFor(int32_t cars) { return (2 * cars + 9) / 18; }

 private:
  void spawn();

  CitySim& sim_;
  int32_t spawned_ = 0, queued_ = 0;
  bool checksSoon_ = false;
};

}  // namespace game
