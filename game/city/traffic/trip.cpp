/*
 * Drives a route once in fixed time steps and stores poses at even intervals, so that a position
 * at any later moment is only a blend of two neighbours. A pause is worked into the stored poses
 * without driving again. Poses, passages and total duration share one clock that starts at 0, so a
 * pause has to move all three.
 */
#include "game/city/traffic/trip.h"

#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>

#include "game/city/board/board_tiles.h"

namespace game {

TileCoordinates TileUnder(const glm::vec2& position) {
  // The cast rounds towards zero, so negative fractions need one less: -0.5 becomes 0, then -1,
  // while -2.0 stays -2.
  const auto down = [](float value) {  // faster than std::floor
    const auto whole = static_cast<int32_t>(value);
    return whole - (value < static_cast<float>(whole) ? 1 : 0);
  };
  return {down(position.x), down(position.y)};
}

Trip::Trip(const BoardTiles& board, const RouteShapesAsset& shapes, const Route& route, const Motion& motion) {
  RouteEvaluator agent(board, shapes, route, motion);
  // Both callbacks run inside `Update`, before `seconds_` grows, so a passage carries the time at
  // which its step began.
  const RouteEvaluator::Passed onWaypoint = [&](int32_t number) { passages_.push_back({seconds_, number, true}); };
  const RouteEvaluator::Passed onTile = [&](int32_t number) { passages_.push_back({seconds_, number, false}); };
  for (int32_t step = 0; !agent.Done(); ++step) {
    if (step % kStepsPerPose == 0) poses_.push_back({agent.position, agent.headingDir, agent.Between()});
    agent.Update(kStepSeconds, onWaypoint, onTile);
    seconds_ += kStepSeconds;
  }
  // The end is always stored, even between two regular poses. So `poses_` is never empty, and
  // lookups may use `size() - 1`.
  poses_.push_back({agent.position, agent.headingDir, agent.Between()});
}

void Trip::AddPause(float time, float seconds) {
  constexpr float kSecondsPerPose = kStepSeconds * kStepsPerPose,
                  kEaseSeconds = 0.3f;  // before and after each change of speed
  const Trip before = *this;
  // Takes the average of a sudden stop over the time around each moment.
  const auto onOldTrip = [&](float now) {
    // An antiderivative of the old trip's time, relative to `time`. For a 2 s pause at 10, the
    // moment 10 gives 10 + (0 - 0.045) / 0.6 = 9.925, so it is already braking; 9.7 stays 9.7, and
    // 12.3 gives 10.3.
    const auto sum = [&](float moment) {
      const float distance = moment < time ? moment - time : std::max(moment - time - seconds, 0.0f);
      return distance * distance / 2;
    };
    return time + (sum(now + kEaseSeconds) - sum(now - kEaseSeconds)) / (2 * kEaseSeconds);
  };
  const auto indexAt = [](float moment) {
    return static_cast<size_t>(std::lround(std::max(moment, 0.0f) / kSecondsPerPose));
  };
  const size_t index = std::min(indexAt(time), poses_.size() - 1);
  // Copies the pose first, as `insert` must not be given a reference into its own vector.
  poses_.insert(poses_.begin() + static_cast<std::ptrdiff_t>(index), indexAt(seconds), Pose(poses_[index]));
  const size_t end = std::min(indexAt(time + seconds + kEaseSeconds), poses_.size() - 1);
  // The first and last pose keep their values.
  for (size_t i = std::max<size_t>(indexAt(time - kEaseSeconds), 1); i < end; ++i)
    poses_[i] = before.Sample(onOldTrip(static_cast<float>(i) * kSecondsPerPose));
  for (Passage& passage : passages_) {
    if (passage.time > time) passage.time += seconds;
  }
  seconds_ += seconds;
}

glm::vec2 Trip::PositionAt(float time) const {
  const float exactIndex =
      std::clamp(time / (kStepSeconds * kStepsPerPose), 0.0f, static_cast<float>(poses_.size() - 1));
  const auto before = static_cast<size_t>(exactIndex);
  return glm::mix(poses_[before].position, poses_[std::min(before + 1, poses_.size() - 1)].position,
                  exactIndex - static_cast<float>(before));
}

Trip::Pose Trip::Sample(float time) const {
  const auto last = static_cast<float>(poses_.size() - 1);
  const float exactIndex = std::clamp(time / (kStepSeconds * kStepsPerPose), 0.0f, last);
  const auto before = static_cast<size_t>(exactIndex);
  const Pose &from = poses_[before], &to = poses_[std::min(before + 1, poses_.size() - 1)];
  const float part = exactIndex - static_cast<float>(before);
  // Opposite headings cancel out halfway; then the later one is used. The blend is not normalized:
  // midway through a right angle its length is about 0.71.
  const glm::vec2 heading = glm::mix(glm::normalize(from.heading), glm::normalize(to.heading), part);
  return {glm::mix(from.position, to.position, part), glm::dot(heading, heading) > 0.01f ? heading : to.heading,
          from.edge};
}

}  // namespace game
