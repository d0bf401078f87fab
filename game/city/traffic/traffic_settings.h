// Settings shared by all agents, authored in the city's scene. Without the component these defaults apply:
//
//   {"name": "Traffic", "TrafficSettings": {"FadeOutCurve": [[0, 0], [0.5, 1]], "OutingBlipLeadTime": 0.25}}
#pragma once

#include "base/data/field_table.h"
#include "engine/motion/curve.h"
#include "engine/scene/component.h"

namespace game {

class TrafficSettings final : public engine::Component {
 public:
  engine::Curve FadeOutCurve = defaultFadeCurve();  // by seconds: 0 is visible, 1 is gone
  float OutingBlipLeadTime = kUsualLead;            // seconds by which guests pay before their car stops

  static TrafficSettings* Instance();  // the current scene's
  static float FadeSeconds();
  static float Faded(float seconds);  // the curve's value after `seconds`
  static float BlipLead();

  void onCreated() override;

 private:
  static constexpr float kUsualLead = 0.25f;
  static const engine::Curve& defaultFadeCurve();
  static const engine::Curve& fadeCurve();
};

}  // namespace game

CITY_FIELDS_OF(game, TrafficSettings);
