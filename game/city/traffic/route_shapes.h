// The authored U-turns for one kind of agent.
#pragma once

#include <glm/vec2.hpp>
#include <string>
#include <vector>

#include "engine/motion/curve.h"
#include "engine/scene/asset.h"

namespace game {

// Starts at the origin, heading along +y, and ends where the way back begins. Sampled by distance.
class UTurn {
 public:
  engine::Curve X, Z;  // over any time range, as only the path matters
  static constexpr float kSampleDist = 1 / 60.0f;
  float sampleDist = kSampleDist;  // distance between stored points

  bool empty() const { return X.empty() && Z.empty(); }
  float Length() const;
  glm::vec2 Sample(float distance) const;

 private:
  float spacing() const { return sampleDist > 0 ? sampleDist : kSampleDist; }
  const std::vector<glm::vec2>& points() const;  // equally spaced
  mutable std::vector<glm::vec2> points_;
};

class RouteShapesAsset final : public engine::Asset {
 public:
  UTurn OnRoadUTurn, OffRoadUTurn;

  // Returns an empty asset if there is none at this path; agents then drive straight across.
  static const RouteShapesAsset& Find(const std::string& path);
};

}  // namespace game

template <>
struct base::Fields<game::UTurn> {
  static constexpr Entry list[] = {field<&game::UTurn::X>("X"), field<&game::UTurn::Z>("Z"),
                                   field<&game::UTurn::sampleDist>("sampleDist")};
};
template <>
struct base::Fields<game::RouteShapesAsset> {
  static constexpr Entry list[] = {field<&game::RouteShapesAsset::OnRoadUTurn>("OnRoadUTurn"),
                                   field<&game::RouteShapesAsset::OffRoadUTurn>("OffRoadUTurn")};
};
