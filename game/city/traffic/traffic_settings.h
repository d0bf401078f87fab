// What those on the streets have in common, tuned in the scene of the city. Without one the same values hold:
//
//   {"name": "Traffic", "TrafficSettings": {"FadeOutCurve": [[0, 0], [0.5, 1]], "OutingBlipLeadTime": 0.25}}
#pragma once

#include "base/data/field_table.h"
#include "engine/motion/curve.h"
#include "engine/scene/component.h"

namespace game {

class TrafficSettings final : public engine::Component {
 public:
  engine::Curve FadeOutCurve = usualFade();  // by seconds: 0 is to be seen, 1 is gone
  float OutingBlipLeadTime = kUsualLead;     // guests pay so long before their car stands

  static TrafficSettings* Instance();  // of the scene on show
  static float FadeSeconds();
  static float Faded(float seconds);  // after so much of the way out
  static float BlipLead();

  void onCreated() override;

 private:
  static constexpr float kUsualLead = 0.25f;
  static const engine::Curve& usualFade();
  static const engine::Curve& fade();
};

}  // namespace game

CITY_FIELDS_OF(game, TrafficSettings);
