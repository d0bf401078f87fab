// The animation of a new building: it springs up in white cardboard, gets its colours from the ground up, and settles.
// A building that comes from elsewhere starts at its old place.
//
//   SpringsUp::Begin(house);
//   SpringsUp::Begin(house, {.from = place, .leap = 0.75f, .delay = 0.28f});
#pragma once

#include <glm/vec3.hpp>
#include <optional>

#include "engine/scene/component.h"
#include "game/shell/bindable.h"

namespace game {

class SpringsUp final : public engine::Component {
 public:
  static constexpr float kFallSeconds = 0.18f;     // seconds to fall after it is released
  static constexpr float kFlightSeconds = 0.3f;    // seconds of a leap
  static constexpr float kUnpaintedShare = 0.99f;  // below 1, as 1 would turn the lawn to cardboard, too
  struct How {
    std::optional<glm::vec3> from = {};  // start position, in the parent's space
    float leap = 0;                      // height of the jump
    float delay = 0;
    bool paints = true;  // false: not a new building, so it stays painted and visible
  };
  static void Begin(engine::SceneObject& object, const How& how);
  static void Begin(engine::SceneObject& object) { Begin(object, How()); }
  void StartSmall();  // for a building that falls from a place where nothing was visible

  bool IsNew() const;  // true while it appears, and for some seconds after that

  void onUpdate() override;

 private:
  void show();
  How settings_;
  bool startsSmall_ = false;
  glm::vec3 restPosition_{0};
  float elapsedSeconds_ = -1;
  double settledAt_ = 0;
};

}  // namespace game

AUTHORED(SpringsUp);
