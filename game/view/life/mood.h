// How happy a home is, to be seen at its door: dry tubs, flowers, then balloons too. The things stand in one template,
// each with the levels at which it is there.
#pragma once

#include "engine/scene/component.h"
#include "game/shell/bindable.h"

namespace game {

enum class QualityLevel : int32_t { NONE, ONE, TWO, THREE };
QualityLevel qualityOf(int32_t happiness);  // parks that reach it

class HappinessSettings final : public engine::Component {
 public:
  bool Level1 = false, Level2 = false, Level3 = false;
  bool At(QualityLevel level) const;
};

class Mood final : public engine::Component {
 public:
  static void Furnish(engine::SceneObject& building, int32_t happiness);  // its things come with it
  // Without animation all things are there at once.
  void SetHappiness(int32_t happiness, float delay, bool animate);
  void onEnabled() override { change(); }

 private:
  void change();
  QualityLevel shown_ = QualityLevel::NONE, wanted_ = QualityLevel::NONE;
  float delay_ = 0;
  bool animate_ = false;
};

}  // namespace game

AUTHORED(HappinessSettings, Level1, Level2, Level3);
AUTHORED(Mood);
