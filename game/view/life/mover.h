// The look of somebody on his way: a car leans in curves, people hop from step to step, and all of them jump when they
// are touched. In a template its children are the looks among which each trip chooses one, and so are the colours of
// a palette for each of the parts that its models let be dyed:
//
//   {"name": "CarVan", "Mover": {"lean": 5, "jump": 0.13, "sound": "Horn", "colors": [{"asset": "Palettes/vans"}]},
//    "children": [{"use": "models/car_van"}, ...]}
#pragma once

#include <glm/vec2.hpp>
#include <vector>

#include "base/data/random.h"
#include "engine/scene/component.h"
#include "game/view/color_profile.h"

namespace game {

class Mover final : public engine::Component {
 public:
  float lean = 0;                           // degrees, outwards, in the narrowest curve
  float steps = 0, stepHeight = 0.03f;      // a second
  float jump = 0.16f;                       // high
  std::string sound;                        // of the answer
  engine::Ref<engine::SceneObject> answer;  // what pops up over it then

  std::vector<engine::Ref<ColorPalette>> colors;

  void Appear(uint64_t luck);  // decides how it looks; it has no place yet
  // Each frame. It comes and goes by TrafficSettings::FadeOutCurve.
  void Show(bool visible);
  float Opacity() const { return 1 - faded_; }
  float Height() const;                                             // of its look
  void Place(const glm::vec2& position, const glm::vec2& heading);  // each frame
  void Touch(const std::string& ownSound = {});                     // none: that of its look
  bool Jumping() const { return touched_ >= 0; }
  void Listen() { greets_ = std::max(greets_, 0.1f); }  // each frame in which the player speaks to him
  static constexpr float kAnswer = 0.65f;               // seconds until it has landed and could be gone

 private:
  float lift(float seconds);
  void dye(engine::SceneObject& look, base::Random& chance) const;
  void setFade(float amount);
  float turned(float yaw, float seconds);

  float yaw_ = 0, leaning_ = 0;
  float stride_ = 0;    // of the present step, 0 to 1
  float touched_ = -1;  // seconds since then
  float greets_ = 0;    // seconds for which he still looks at the player
  float facing_ = 0;    // 1: at the player, 0: ahead
  bool placed_ = false;
  float tall_ = 1;                  // while it jumps
  float fadeTime_ = 0, faded_ = 0;  // while it comes or goes; 1: not to be seen
  engine::Ref<engine::SceneObject> look_;
};

}  // namespace game

template <>
struct base::Fields<game::Mover> {
  using M = game::Mover;
  static constexpr Entry list[] = {
      field<&M::lean>("lean"),    field<&M::steps>("steps"), field<&M::stepHeight>("stepHeight"),
      field<&M::jump>("jump"),    field<&M::sound>("sound"), field<&M::colors>("colors"),
      field<&M::answer>("answer")};
};
