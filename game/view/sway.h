// Makes a lamp or a tree sway once when it is touched.
#pragma once

#include <glm/gtc/quaternion.hpp>

#include "engine/scene/component.h"

namespace game {

class Sway final : public engine::Component {
 public:
  void onCreated() override { tick(false, false); }
  void onUpdate() override;
  void Touch(const glm::vec3& ahead);  // `ahead`: the camera's direction; it sways sideways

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
