// The layout of a park for the animal that lives there: obstacles, perches for birds, and resting places. Everything is
// written for a park with rotation 1; the tile reaches from -0.5 to 0.5.
#pragma once

#include <glm/vec3.hpp>
#include <vector>

#include "base/data/names.h"
#include "engine/scene/asset.h"
#include "game/shell/bindable.h"

namespace game {

struct CritterState;

struct ParkCollider {
  enum class Shape : int32_t { Cube, Sphere };  // only spheres are in the way
  glm::vec3 Position{0}, Dimensions{0};         // for a sphere, x is the radius
  Shape Form = Shape::Sphere;

  bool Contains(const glm::vec3& point, int32_t rotation) const;
};

class ParkOffset final : public engine::Asset {
 public:
  std::vector<ParkCollider> Colliders;
  std::vector<glm::vec3> FlyToPoints;
  glm::vec3 InspectOffsetGround{0}, InspectOffsetFly{0};

  static glm::vec3 RotatePoint(const glm::vec3& point, int32_t rotation);
  glm::vec3 GetInspectOffset(bool canFly, int32_t rotation) const;
  // Finds where the animal may go next. If there is no such place: false, and its target is unchanged.
  bool GetValidWalkTarget(CritterState& state) const;
  bool GetValidHopTarget(CritterState& state) const;

 private:
  bool isBlocked(const glm::vec3& from, const glm::vec3& to, int32_t rotation) const;
  bool isOccupied(const glm::vec3& point, int32_t rotation) const;
};

}  // namespace game

template <>
struct base::Names<game::ParkCollider::Shape> {
  using enum game::ParkCollider::Shape;
  static constexpr EnumName list[] = {{"Cube", Cube}, {"Sphere", Sphere}};
};
AUTHORED(ParkCollider, Position, Dimensions, Form);
AUTHORED(ParkOffset, Colliders, FlyToPoints, InspectOffsetGround, InspectOffsetFly);
