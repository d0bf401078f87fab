/*
 * Picks random places within a park's tile for the next walk or hop of its animal, and turns the
 * park's layout to the rotation of the park. Both searches work relative to the middle of the tile
 * at height 0, where the layout's points can be compared directly, and add the middle again for
 * the target. They read Start and ParkRotation from the state and write Target on success.
 */
#include "game/play/critters/park_offset.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

#include "base/data/random.h"
#include "game/city/critters/critter.h"

namespace game {

namespace {
constexpr int kOffsetTries = 4;
// The upper end stays below 0.5 so that the target remains on its tile: 3.5 + 0.4999 still floors
// to 3, while 4.0 would belong to the next one.
float randomOffset() { return base::random().between(-0.5f, 0.4999f); }
glm::vec3 middleOfTile(const glm::vec3& position) {
  return {std::floor(position.x) + 0.5f, 0, std::floor(position.z) + 0.5f};
}
}  // namespace

// Quarter turns about the vertical axis, with the height kept. The point (0.25, 0, 0) becomes (0,
// 0, 0.25) for rotation 0 and (0, 0, -0.25) for 2. An unknown rotation gives the middle of the
// tile.
glm::vec3 ParkOffset::RotatePoint(const glm::vec3& point, int32_t rotation) {
  switch (rotation) {
    case 0:
      return {-point.z, point.y, point.x};
    case 1:
      return point;
    case 2:
      return {point.z, point.y, -point.x};
    case 3:
      return {-point.x, point.y, -point.z};
    default:
      return glm::vec3(0);
  }
}

bool ParkCollider::Contains(const glm::vec3& point, int32_t rotation) const {
  const glm::vec3 away = point - ParkOffset::RotatePoint(Position, rotation);
  return Form == Shape::Sphere && glm::dot(away, away) < Dimensions.x * Dimensions.x;
}

glm::vec3 ParkOffset::GetInspectOffset(bool canFly, int32_t rotation) const {
  return RotatePoint(canFly ? InspectOffsetFly : InspectOffsetGround, rotation);
}

bool ParkOffset::isOccupied(const glm::vec3& point, int32_t rotation) const {
  return std::any_of(Colliders.begin(), Colliders.end(),
                     [&](const auto& collider) { return collider.Contains(point, rotation); });
}

// Whether the infinite line through both points meets a sphere.
bool ParkOffset::isBlocked(const glm::vec3& from, const glm::vec3& to, int32_t rotation) const {
  // A discriminant of 0 or more means that the line touches the sphere. From (-0.4, 0, 0) to (0.4,
  // 0, 0) past a radius of 0.2 at the middle: 0.4096 - 0.3072 = 0.1024, so blocked. Two equal
  // points give 0 and count as blocked too.
  const glm::vec3 direction = to - from;
  return std::any_of(Colliders.begin(), Colliders.end(), [&](const ParkCollider& collider) {
    if (collider.Form != ParkCollider::Shape::Sphere) return false;
    const glm::vec3 fromCentre = from - RotatePoint(collider.Position, rotation);
    const float b = 2 * glm::dot(direction, fromCentre), radius = collider.Dimensions.x;
    return b * b - 4 * glm::dot(direction, direction) * (glm::dot(fromCentre, fromCentre) - radius * radius) >= 0;
  });
}

bool ParkOffset::GetValidWalkTarget(CritterState& state) const {
  const glm::vec3 middle = middleOfTile(state.Start), from = state.Start - middle;
  for (int i = 0; i < kOffsetTries; ++i) {
    // A walk keeps the height it starts from.
    const glm::vec3 to(randomOffset(), state.Start.y, randomOffset());
    if (isOccupied(to, state.ParkRotation) || (!Colliders.empty() && isBlocked(from, to, state.ParkRotation))) continue;
    state.Target = middle + to;
    return true;
  }
  return false;
}

// Once a perch has been chosen, the ground is not tried again.
bool ParkOffset::GetValidHopTarget(CritterState& state) const {
  const glm::vec3 middle = middleOfTile(state.Start), from = state.Start - middle;
  const auto perches = static_cast<int32_t>(FlyToPoints.size());
  bool isGroundAllowed = true;
  glm::vec3 to(0);
  for (int i = 0; i < kOffsetTries; ++i) {
    bool landsOnGround = isGroundAllowed;
    // More perches make a flight likelier: 4 of them give 20, so about one try in five picks a
    // perch.
    if (state.CanFly() && perches > 0 &&
        static_cast<float>(perches) / 20.0f * 100.0f > static_cast<float>(base::random().between(1, 100))) {
      to = RotatePoint(FlyToPoints[static_cast<size_t>(base::random().between(0, perches))], state.ParkRotation);
      const glm::vec3 away = middle + to - state.Start;
      // Within 0.1 tiles of the chosen perch counts as being there, and the try goes to the ground
      // instead.
      landsOnGround = isGroundAllowed && glm::dot(away, away) <= 0.01f;  // already on that perch
      if (!landsOnGround) isGroundAllowed = false;
    }
    if (landsOnGround) {
      to = {randomOffset(), 0, randomOffset()};
      if (isOccupied(to, state.ParkRotation)) continue;
    }
    // The way down from a higher place isn't tested for obstacles, just level and rising ones.
    if (!Colliders.empty() && state.Start.y <= to.y && isBlocked(from, to, state.ParkRotation)) continue;
    state.Target = middle + to;
    return true;
  }
  return false;
}

}  // namespace game
