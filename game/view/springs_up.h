// A new building: it springs up in white card, paint rises on it, and it settles. One that leaps in from elsewhere
// starts where it comes from.
//
//   SpringsUp::Begin(house);
//   SpringsUp::Begin(house, {.from = place, .leap = 0.75f, .delay = 0.28f});
#pragma once

#include <glm/vec3.hpp>
#include <optional>

#include "engine/scene/component.h"

namespace game {

class SpringsUp final : public engine::Component {
 public:
  static constexpr float kFall = 0.18f;  // seconds from where it was let go
  struct How {
    std::optional<glm::vec3> from = {};  // in the space of its parent
    float leap = 0;                      // how high it flies on the way
    float delay = 0;
    bool paints = true;  // false: it has only been put down, and is there all the time
  };
  static void Begin(engine::SceneObject& building, const How& how);
  static void Begin(engine::SceneObject& building) { Begin(building, How()); }

  bool IsNew() const;  // it comes, or has been there for some seconds only

  void onUpdate() override;

 private:
  void show();
  How how_;
  glm::vec3 rest_{0};
  float time_ = -1;
  double settled_ = 0;  // when it stood there
};

}  // namespace game

template <>
struct base::Fields<game::SpringsUp> {
  static constexpr std::span<const Entry> list{};
};
