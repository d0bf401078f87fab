#include "game/city/agents/agent.h"

#include <glm/geometric.hpp>
#include <optional>

#include "game/city/agents/city_sim.h"
#include "game/city/board/board_tiles.h"
#include "game/city/traffic/crossings.h"
#include "game/city/traffic/route_shapes.h"
#include "game/city/traffic/traffic_settings.h"

namespace game {

static constexpr float kJoins = 0.35f;  // seconds; as long as a jump

Trip::Pose Agent::Sample() const {
  Trip::Pose pose = trip_->Sample(time_);
  if (time_ < kJoins) pose.position += aside_ * (1 - time_ / kJoins);
  return pose;
}

void Agent::plan(const std::string& curves, const Motion& motion) {
  const auto stood = trip_ ? std::optional(Sample().position) : std::nullopt;
  trip_ = std::make_unique<Trip>(sim_.Board, RouteShapesAsset::Find(curves), route_, motion);
  time_ = 0;  // start at the beginning of the new route
  underWay_ = false;
  if (stood) aside_ = *stood - trip_->Sample(0).position;
  // Keep the old tiles: the agent may still have traffic data on the routes it has left.
  for (const TileCoordinates& tile : route_.data) tileMask_.push_back(tile.index);
  std::ranges::sort(tileMask_);
  tileMask_.erase(std::unique(tileMask_.begin(), tileMask_.end()), tileMask_.end());
}

void Agent::schedule() {
  Timeline.Reset();
  time_ = 0;
  fades_ = 0;
  Timeline.Insert(trip_->Seconds() - TrafficSettings::FadeSeconds(), "FadeTraffic", [this] { ++fades_; });
  hiddenFor_.clear(), fadeTimes_.clear();
  underWay_ = true;
  for (const auto& meeting : std::exchange(toSchedule_, {})) meeting();
  scheduleEvents();
}

bool Agent::IsHidden(bool watched) const {
  const auto meetings = watched ? static_cast<int32_t>(hiddenFor_.size()) : 0;
  // The fade must end when the agent arrives, so also look ahead.
  return fades_ > meetings || isIndoors(time_) || isIndoors(time_ + TrafficSettings::FadeSeconds());
}

// A car that leaves a building appears when its rear end is between the kerbs; one that drives in disappears when it
// reaches the wall. A long one that only turns beside a building stays visible.
bool Agent::isIndoors(float time) const {
  constexpr float kKerb = 0.19f, kToWall = 0.15f;  // from the tile's edge, to both sides
  const auto isRoad = [this](const glm::vec2& place) { return sim_.Board.IsRoad(tileUnder(place)); };
  const Trip::Pose pose = trip_->Sample(time);
  const glm::vec2 ahead = glm::normalize(pose.heading);
  if (outdoors_.toDoor > 0) {
    const glm::vec2 way = ahead * outdoors_.toDoor;
    return !isRoad(pose.position) && !isRoad(pose.position + way) && !isRoad(pose.position - way);
  }
  const glm::vec2 half = ahead * (outdoors_.length / 2), tail = pose.position - half;
  const auto isInside = [&](const glm::vec2& place) {
    return !isRoad(place) && std::ranges::binary_search(tileMask_, tileUnder(place).index);
  };
  const glm::vec2 seen[] = {pose.position + half - ahead * kToWall, tail + glm::vec2(kKerb, 0),
                            tail - glm::vec2(kKerb, 0), tail + glm::vec2(0, kKerb), tail - glm::vec2(0, kKerb)};
  return std::ranges::any_of(seen, isInside);
}

// Nothing appears in the middle of a crossing, right before another car.
float Agent::untilOffCrossing(float time) const {
  constexpr float kStep = 0.05f;
  float wait = 0;
  while (time + wait < trip_->Seconds() && isCrossing(sim_.Board, tileUnder(trip_->Sample(time + wait).position)))
    wait += kStep;
  return wait;
}

void Agent::Collide(float time, const Other& other, bool isColliding) {
  if (underWay_) return meet(time, other, isColliding);
  toSchedule_.push_back([this, time, other, isColliding] { meet(time, other, isColliding); });
}

void Agent::meet(float time, const Other& other, bool isColliding) {
  // Do not hide from an agent that has left meanwhile. An agent that did hide must reappear, whatever happened to the
  // other.
  if (isColliding) {
    fadeTimes_.push_back(time_ + time - TrafficSettings::FadeSeconds());
    Timeline.Insert(time - TrafficSettings::FadeSeconds(), "FadeTraffic", [this, other] {
      if (other->dead) return;
      hiddenFor_.push_back(other);
      ++fades_;
    });
  } else {
    const float wait = time + untilOffCrossing(time_ + time);
    Timeline.Insert(wait, "FadeTraffic", [this, other, at = time_ + wait] { reappear(other, at); });
  }
}

// If it would soon hide again or enter a building, it stays hidden until then, so that it does not blink. Use `now`,
// not `time_`: that stands still while a whole trip runs at once.
void Agent::reappear(const Other& other, float now) {
  constexpr float kSoon = 2, kStep = 0.25f, kAfter = 0.05f;  // seconds
  const auto hidden = std::ranges::find(hiddenFor_, other);
  if (hidden == hiddenFor_.end()) return;
  const auto hides = [&](float wait) {
    const auto isThen = [&](float time) { return time > now + wait - kStep && time <= now + wait; };
    return isIndoors(now + wait) || std::ranges::any_of(fadeTimes_, isThen);
  };
  for (float wait = kStep; wait <= kSoon; wait += kStep) {
    if (now + wait >= trip_->Seconds()) return;
    if (hides(wait))
      return Timeline.Insert(wait + kAfter, "FadeTraffic", [=, this] { reappear(other, now + wait + kAfter); });
  }
  hiddenFor_.erase(hidden);
  --fades_;
}

}  // namespace game
