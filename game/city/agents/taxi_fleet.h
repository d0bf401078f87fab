// Moving trucks: about one for every nine cars, once the player may have them. They belong to no building.
#pragma once

#include <cstdint>

namespace game {

class AgentContext;

class TaxiFleet {
 public:
  void CheckSoon() { checksSoon_ = true; }  // call when more trucks may be needed
  void Update(AgentContext& context);
  void Reset();
  void OnSetOut() {
    ++drivingCount_;
    --queuedCount_;
  }
  void OnArrived() {
    --drivingCount_;
    CheckSoon();
  }
  void OnGaveUp() { --queuedCount_; }  // call when a truck cannot start

  int32_t Count() const { return drivingCount_ + queuedCount_; }
  static constexpr int32_t WantedFor(int32_t cars) { return (2 * cars + 9) / 18; }

 private:
  void spawn(AgentContext& context);

  int32_t drivingCount_ = 0, queuedCount_ = 0;
  bool checksSoon_ = false;
};

}  // namespace game
