// The animation of a new building: it springs up in white cardboard, gets its colours from the ground up, and settles.
// Further results of a merge leap to their places. A building that was moved or just planned falls, already painted.
//
//   PlacementAnimation::Begin(house);
//   PlacementAnimation::Begin(house, {.motion = PlacementAnimation::Motion::Leap, .from = place, .leapHeight = 0.75f});
#pragma once

#include <glm/vec3.hpp>
#include <optional>

#include "engine/scene/component.h"
#include "game/shell/bindable.h"

namespace game {

class PlacementAnimation final : public engine::Component {
 public:
  static constexpr float kFallSeconds = 0.18f;     // seconds to fall after it is released
  static constexpr float kFlightSeconds = 0.3f;    // seconds of a leap
  static constexpr float kUnpaintedShare = 0.99f;  // below 1, as 1 would turn the lawn to cardboard, too
  enum class Motion { Grow, Leap, Fall };
  struct Options {
    Motion motion = Motion::Grow;
    glm::vec3 from{0};     // start position, in the parent's space; unused by `Grow`
    float leapHeight = 0;  // only for `Leap`
    float delaySeconds = 0;
  };
  static void Begin(engine::SceneObject& object, const Options& options);
  static void Begin(engine::SceneObject& object) { Begin(object, Options()); }
  void StartSmall();  // for a building that falls from a place where nothing was visible

  bool IsNew() const;  // true while it appears, and for some seconds after that

  void onUpdate() override;

 private:
  void show();
  Options options_;
  bool startsSmall_ = false;
  glm::vec3 restPosition_{0};
  std::optional<float> elapsedSeconds_;  // since `Begin`; empty once it has settled
  double settledAt_ = 0;
};

}  // namespace game

AUTHORED(PlacementAnimation);
