// The camera over the city: it looks at a place of the ground, from a distance, and glides to where it is sent. The
// nearer it is, the more it sees of the streets.
#pragma once

#include "engine/draw/camera.h"

namespace game {

class CityEye final : public engine::Component {
 public:
  glm::vec3 focus{0};
  float yaw = 60, distance = 34;
  float nearest = 9, farthest = 78;
  float bounds = 14;  // how far from the middle it looks

  std::optional<glm::vec3> groundAt(const glm::vec2& screenPoint) const;
  void drag(const glm::vec2& from, const glm::vec2& to);  // the ground keeps to the finger
  void zoom(float factor);
  void lookAt(const glm::vec3& place) { wished_ = within(place); }

  void onStarted() override;
  void onLateUpdate() override;

 private:
  glm::vec3 within(const glm::vec3& place) const;
  void stand();
  engine::Camera* camera_ = nullptr;
  glm::vec3 wished_{0};
  float wishedDistance_ = 0;
};

}  // namespace game

template <>
struct base::Fields<game::CityEye> {
  using E = game::CityEye;
  static constexpr Entry list[] = {field<&E::focus>("focus"),       field<&E::yaw>("yaw"),
                                   field<&E::distance>("distance"), field<&E::nearest>("nearest"),
                                   field<&E::farthest>("farthest"), field<&E::bounds>("bounds")};
};
