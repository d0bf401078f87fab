// A lamp or a tree sways once when a finger meets it.
#pragma once

#include <glm/gtc/quaternion.hpp>

#include "engine/scene/component.h"

namespace game {

class Sway final : public engine::Component {
 public:
  void onCreated() override { tick(false, false); }
  void onUpdate() override;
  void Touch(const glm::vec3& ahead);  // the eye looks that way: it leans to the side

 private:
  float time_ = -1;
  glm::quat rest_{1, 0, 0, 0};
  glm::vec3 ahead_{0, 0, 1};
};

}  // namespace game

template <>
struct base::Fields<game::Sway> {
  static constexpr std::span<const Entry> list{};
};
