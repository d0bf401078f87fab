// The visible load of a car with money: coins, and sparks as long as the player can still take them.
//
//   {"CarLoad": {"coins": {"node": "Coins"}, "sparkle": {"node": "Sparks"}}, "children": [...]}
#pragma once

#include "engine/motion/particles.h"
#include "engine/scene/object.h"
#include "game/shell/bindable.h"

namespace game {

class CarLoad final : public engine::Component {
 public:
  static constexpr float kSparks = 18;            // per second
  static constexpr float kFadeOnceTaken = 0.75f;  // how far the coins fade once taken
  engine::Ref<engine::SceneObject> coins;
  engine::Ref<engine::ParticleSystem> sparkle;

  void Show(bool isTaken, float opacityOfCar);  // call each frame
  float GetSparkleEmissionRate() const { return isTaken_ || fadeAmount_ > 0 ? 0 : kSparks; }

 private:
  bool isTaken_ = false;
  float fadeAmount_ = 0;
};

}  // namespace game

AUTHORED(CarLoad, coins, sparkle, GetSparkleEmissionRate);
