// How agents of a kind turn round, as drawn by a designer.
#pragma once

#include <glm/vec2.hpp>
#include <string>
#include <vector>

#include "engine/motion/curve.h"
#include "engine/scene/asset.h"

namespace game {

// Begins at the origin, heading along +y, and leads to where the way back begins. Read by the distance along it.
class UTurn {
 public:
  engine::Curve X, Z;  // over any time: only the line counts
  static constexpr float kSampleDist = 1 / 60.0f;
  float sampleDist = kSampleDist;  // between the points that are kept of it

  bool empty() const { return X.empty() && Z.empty(); }
  float Length() const;
  glm::vec2 Sample(float distance) const;

 private:
  float spacing() const { return sampleDist > 0 ? sampleDist : kSampleDist; }
  const std::vector<glm::vec2>& points() const;  // equally far apart
  mutable std::vector<glm::vec2> points_;
};

class RouteShapesAsset final : public engine::Asset {
 public:
  UTurn OnRoadUTurn, OffRoadUTurn;

  // Of a path without such an asset it is empty; agents then drive straight to the way back.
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
