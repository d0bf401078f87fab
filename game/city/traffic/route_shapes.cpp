/*
 * Turns authored U-turn curves into points to be sampled by distance, and finds the asset that
 * holds them. The points are computed on first use and then kept, so the curves and the spacing
 * must be final before any length or sample is requested.
 */
#include "game/city/traffic/route_shapes.h"

#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <map>

#include "base/data/per_run.h"
#include "engine/scene/assets.h"
#include "engine/scene/faults.h"

namespace game {

static constexpr float kTimeStep = 1 / 60.0f;

const std::vector<glm::vec2>& UTurn::points() const {
  if (!points_.empty()) return points_;
  // Without a Z curve the path moves ahead evenly with time.
  const auto pointAt = [&](float time) { return glm::vec2(X.at(time), Z.empty() ? time : Z.at(time)); };
  const float duration = std::max(X.empty() ? 1 : X.lastTime(), Z.empty() ? 1 : Z.lastTime());
  glm::vec2 last = pointAt(0);
  points_.push_back(last);
  float distance = 0;
  for (float time = 0; time < duration; time += kTimeStep) {
    const glm::vec2 now = pointAt(time);
    distance += glm::distance(now, std::exchange(last, now));
    if (distance <= spacing()) continue;
    points_.push_back(now);
    // The excess carries over to the next point, so rounding to time steps does not add up.
    distance -= spacing();
  }
  return points_;
}

// The start point is stored in any case, so the subtraction cannot go below zero.
float UTurn::Length() const { return spacing() * static_cast<float>(points().size() - 1); }

glm::vec2 UTurn::Sample(float distance) const {
  const auto& line = points();
  const auto last = static_cast<float>(line.size() - 1);
  // At a spacing of 1/60, distance 0.025 gives 1.5, halfway between points 1 and 2. Distances
  // outside the path give its ends.
  const float exactIndex = std::clamp(distance / spacing(), 0.0f, last);
  const auto before = static_cast<size_t>(exactIndex);
  return glm::mix(line[before], line[std::min(before + 1, line.size() - 1)], exactIndex - static_cast<float>(before));
}

const RouteShapesAsset& RouteShapesAsset::Find(const std::string& path) {
  struct CachedShapes {
    engine::Ref<RouteShapesAsset> asset;
    RouteShapesAsset standIn;
  };
  static base::PerRun<std::map<std::string, CachedShapes>> cache;
  const auto [entry, isNew] = cache->try_emplace(path);
  if (!entry->second.asset && !path.empty()) {  // the asset may have been loaded meanwhile
    entry->second.asset = engine::load<RouteShapesAsset>(path);
    if (!entry->second.asset && isNew) engine::reportWarning("There are no route curves \"" + path + "\".");
  }
  return entry->second.asset ? *entry->second.asset : entry->second.standIn;
}

}  // namespace game
