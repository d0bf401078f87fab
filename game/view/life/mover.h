// The look of a moving agent: cars lean in curves, people hop from step to step, and all of them jump when touched. The
// template's children are alternative looks, one of which is chosen for each trip; the same goes for the colours of
// those parts that the model allows to be dyed:
//
//   {"name": "CarVan", "Mover": {"lean": 5, "jump": 0.13, "sound": "Horn", "colors": [{"asset": "Palettes/vans"}]},
//    "children": [{"use": "models/car_van"}, ...]}
#pragma once

#include <glm/vec2.hpp>
#include <optional>
#include <vector>

#include "base/data/random.h"
#include "engine/scene/component.h"
#include "game/view/colors/color_profile.h"

namespace game {

class Mover final : public engine::Component {
 public:
  float lean = 0;                           // degrees, outwards, in the narrowest curve
  float steps = 0, stepHeight = 0.03f;      // steps per second
  float jump = 0.16f;                       // height
  std::string sound;                        // played when touched
  engine::Ref<engine::SceneObject> answer;  // effect shown above it when touched

  std::vector<engine::Ref<ColorPalette>> colors;

  void ChooseLook(uint64_t seed);  // call `Place` next
  // Call each frame. Fades by TrafficSettings::FadeOutCurve.
  void Show(bool isVisible);
  struct Gate {
    float ahead;  // distance from the mover's centre
    bool enters;
  };
  void HideBeyondGate(std::optional<Gate> gate);  // call before `Show`, every frame, also without a gate
  void Fold(float height);                        // instead of `HideBeyondGate`: lowers it; it is invisible at 0
  float Opacity() const { return isFullyHidden_ ? 0 : 1 - fadeAmount_; }
  float Height() const;                                                  // the model's height
  void Place(const glm::vec2& routePosition, const glm::vec2& heading);  // call each frame
  // `ownSound`: empty for the template's sound. With `stops` a pedestrian stands still for the greeting and then
  // catches up with their own way.
  void Touch(const std::string& ownSound = {}, bool stops = false);
  bool IsJumping() const { return touchedSeconds_ >= 0; }
  // Call in each frame of a conversation with the player.
  void FacePlayer() { greetSeconds_ = std::max(greetSeconds_, 0.1f); }
  static constexpr float kAnswerSeconds = 0.65f;  // seconds until it has landed and may be removed

 private:
  float liftHeight(float seconds, bool walks);
  void chooseColors(engine::SceneObject& look, base::Random& random) const;
  void setFade(float amount);
  float yawTowardsPlayer(float yaw, float seconds);
  glm::vec2 updateRouteOffset(const glm::vec2& routePosition, float seconds);
  void keepAnswerOverHead() const;

  float yaw_ = 0, leaning_ = 0;
  float stride_ = 0;                                 // progress of the current step, 0 to 1
  float touchedSeconds_ = -1;                        // since the touch; negative: none
  float greetSeconds_ = 0;                           // left to look at the player
  float facingShare_ = 0;                            // 1: at the player, 0: ahead
  float standSeconds_ = 0;                           // left to stand still
  glm::vec2 lastRoutePosition_{0}, routeOffset_{0};  // in the last frame; how far it is shown from there
  engine::Ref<engine::SceneObject> answerEffect_;
  bool isPlaced_ = false;
  float jumpScale_ = 1;                     // vertical scale during a jump
  float foldScale_ = 1;                     // another vertical scale
  float fadeSeconds_ = 0, fadeAmount_ = 0;  // fade progress; `fadeAmount_` of 1 is invisible
  float shaderGate_ = 0;                    // as the shader reads it
  bool isFullyHidden_ = false;              // completely behind a gate, or folded
  bool wasFullyHidden_ = false;             // in the previous frame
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
