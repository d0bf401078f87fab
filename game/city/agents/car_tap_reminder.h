// Tags a car for players who have never tapped one: the first that carries money, until it has none left.
#pragma once

#include "game/city/agents/car.h"

namespace game {

class CarTapReminder {
 public:
  explicit CarTapReminder(AgentContext& context);

  const Car* TaggedCar() const { return taggedCar_; }
  void ConsumeCarTapReminder();  // call when the player has tapped a car
  base::Event<> Changed;         // `TaggedCar` has changed

 private:
  void watch(Car& car);
  void updateTag(const Car& car);
  void setTaggedCar(const Car* car);

  AgentContext& context_;
  const Car* taggedCar_ = nullptr;
  bool isConsumed_ = false;
  std::unordered_map<const Agent*, base::Subscription> carSubscriptions_;
  base::Subscriptions subscriptions_;
};

}  // namespace game
