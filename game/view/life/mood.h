// Shows at its door how happy a home is: empty tubs, then flowers, then also balloons. All objects are in one template,
// each with the levels at which it is visible.
#pragma once

#include "engine/scene/component.h"
#include "game/shell/bindable.h"

namespace game {

enum class QualityLevel : int32_t { NONE, ONE, TWO, THREE };
QualityLevel QualityOf(int32_t happiness);  // `happiness`: number of parks that reach it

class HappinessSettings final : public engine::Component {
 public:
  bool Level1 = false, Level2 = false, Level3 = false;
  bool At(QualityLevel level) const;
};

class Mood final : public engine::Component {
 public:
  static void ShowOn(engine::SceneObject& object, int32_t happiness);  // adds the template if necessary
  // Without animation, all objects appear at once.
  void SetHappiness(int32_t happiness, float delay, bool isAnimated);
  void onEnabled() override { showWantedMood(); }

 private:
  void showWantedMood();
  QualityLevel shown_ = QualityLevel::NONE, wanted_ = QualityLevel::NONE;
  float delaySeconds_ = 0;
  bool isAnimated_ = false;
};

}  // namespace game

AUTHORED(HappinessSettings, Level1, Level2, Level3);
AUTHORED(Mood);
