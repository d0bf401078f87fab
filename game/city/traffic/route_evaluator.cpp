/*
 * Advances an agent through its route in time steps. Update spends the given seconds on waiting,
 * driving or braking, and the result is a distance along the current tile's curve, from which
 * position and heading are sampled at the end. drive moves on to the next tile and reports
 * progress; brake takes over on the tile of the next stop, or on the last tile. Stops and
 * waypoints are handled by counters that only move forward, so both lists must be in route order.
 */
#include "game/city/traffic/route_evaluator.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <utility>

namespace game {

namespace {
constexpr float kMinCurveRadius = 0.05f, kCreepSpeed = 0.001f, kAtStopTiles = 0.001f, kStandingStepSquared = 1e-6f;
constexpr int kPassesPerUpdate = 3;  // any time left after that is lost
}  // namespace

RouteEvaluator::RouteEvaluator(const BoardTiles& board, const RouteShapesAsset& shapes, const Route& route,
                               const Motion& motion)
    : route_(route), motion_(motion), curve_(board, shapes, kMinCurveRadius) {
  current_ = route.data[0];
  next_ = route.data[1];
  // An imaginary tile behind home, so that the first path leads straight through it; the agent
  // starts halfway along, at the centre.
  previous_ = current_ + current_ - next_;
  curve_.Setup(previous_, current_, next_, motion.offset, motion.safelyCrossTraffic);
  curvePos_ = curve_.Length() * 0.5f;
  position = curve_.Sample(curvePos_);
  const TileCoordinates step = next_ - current_;
  headingDir = {static_cast<float>(step.x), static_cast<float>(step.y)};
  lookAhead();
}

void RouteEvaluator::lookAhead() {
  const auto speedThrough = [this](const CurveSegment& curve) {
    const float radius = motion_.maxTurnRate > 0 ? curve.Radius() : 0;
    // Speed is turn rate times radius: 2 radians per second on a radius of 0.5 allow 1 tile per
    // second. Radius 0 means no bend and hence no limit.
    return radius > 0 ? std::min(motion_.maxTurnRate * radius, motion_.MaxSpeed) : motion_.MaxSpeed;
  };
  const auto afterNext = static_cast<size_t>(index_) + 2;
  // Works on a copy, because Update would move the curve being driven on to the next tile.
  CurveSegment nextCurve = curve_;
  nextCurve.Update(current_, next_, afterNext < route_.data.size() ? route_.data[afterNext] : next_ + next_ - current_,
                   motion_.offset);
  topSpeedHere_ = speedThrough(curve_);
  topSpeedAhead_ = speedThrough(nextCurve);
}

// Brake before a bend, so that the agent is slow enough when it gets there.
float RouteEvaluator::topSpeed() const {
  const float left = std::max(curve_.Length() - curvePos_, 0.0f);
  // The highest speed from which the agent can still slow down in time: with 1 allowed ahead,
  // acceleration 2 and 0.75 tiles left, it is 2.
  return std::min(topSpeedHere_, std::sqrt(topSpeedAhead_ * topSpeedAhead_ + 2 * motion_.Acceleration * left));
}

int32_t RouteEvaluator::nextStop() const {
  const auto stop = static_cast<size_t>(stopIndex_);
  // After the last stop the end of the route takes its place, so the agent brakes there too.
  return stop < route_.stops.size() ? route_.stops[stop].routeIndex : static_cast<int32_t>(route_.data.size()) - 1;
}

void RouteEvaluator::Update(float seconds, const Passed& waypointAction, const Passed& routeAction) {
  ++updates_;
  for (int pass = 0; pass < kPassesPerUpdate && seconds > 0 && !Done(); ++pass) {
    if (pauseSeconds_ > 0) {
      const float waitedSeconds = std::min(pauseSeconds_, seconds);
      pauseSeconds_ -= waitedSeconds;
      seconds -= waitedSeconds;
    } else if (index_ == nextStop()) {
      if (brake(seconds)) ++index_;
      // Braking uses up all the remaining time, even if the agent arrives early.
      break;
    } else {
      drive(seconds, waypointAction, routeAction);
    }
  }
  const glm::vec2 now = curve_.Sample(curvePos_), way = now - position;
  position = now;
  // A step shorter than 0.001 tiles keeps the old heading, so a standing agent does not lose its
  // direction.
  if (glm::dot(way, way) >= kStandingStepSquared) headingDir = way;
}

RouteEvaluator::Edge RouteEvaluator::Between() const {
  const float share = curve_.Length() > 0 ? curvePos_ / curve_.Length() : 0.5f;
  // Curves run from edge to edge, but this result from centre to centre: a share of 0.2 is 0.7 of
  // the way from the previous tile, and 0.8 is 0.3 of the way to the next.
  return share < 0.5f ? Edge{previous_.index, current_.index, share + 0.5f}
                      : Edge{current_.index, next_.index, share - 0.5f};
}

// True at the end of the route.
bool RouteEvaluator::brake(float seconds) {
  const float middle = curve_.Length() * 0.5f, acceleration = motion_.Acceleration;
  const float brakingDistance = speed_ * speed_ / (2 * acceleration);
  // Aims to reach, within this step, the point where full braking must begin. At speed 1 and
  // acceleration 2 that is 0.25 before the middle; once it is passed, the wanted speed is negative
  // and the agent brakes fully. Needs seconds and acceleration above 0.
  const float change =
      std::clamp(((middle - brakingDistance - curvePos_) / seconds - speed_) / seconds, -acceleration, acceleration);
  speed_ = std::clamp(speed_ + seconds * change, 0.0f, topSpeed());
  curvePos_ += seconds * speed_;
  // The last steps can become tiny, so being almost at the middle counts as arrived.
  if (curvePos_ < middle - kAtStopTiles) return false;
  const auto stop = static_cast<size_t>(stopIndex_);
  if (stop >= route_.stops.size()) return true;
  pauseSeconds_ = route_.stops[stop].pauseSeconds;
  ++stopIndex_;
  return false;
}

void RouteEvaluator::drive(float& seconds, const Passed& waypointAction, const Passed& routeAction) {
  // The creep speed keeps the agent moving and the division below away from zero.
  speed_ = std::clamp(speed_ + seconds * motion_.Acceleration, kCreepSpeed, std::max(kCreepSpeed, topSpeed()));
  const float length = curve_.Length();
  const auto last = static_cast<int32_t>(route_.data.size()) - 1;
  if (curvePos_ + seconds * speed_ >= length) {
    // Charges only the time to the edge: 0.1 tiles at speed 2 take 0.05 of 0.08 seconds, and the
    // next pass drives on with 0.03.
    seconds -= (length - curvePos_) / speed_;
    curvePos_ = 0;
    previous_ = std::exchange(current_, next_);
    ++index_;
    next_ = index_ < last ? route_.data[static_cast<size_t>(index_) + 1] : current_ + current_ - previous_;
    curve_.Update(previous_, current_, next_, motion_.offset);
    lookAhead();
    const auto& waypoints = route_.waypoints;
    // Waypoints are reported on entering their tile, before any stop in its middle; several on one
    // tile are reported together.
    while (static_cast<size_t>(waypointIndex_) < waypoints.size() &&
           waypoints[static_cast<size_t>(waypointIndex_)].routeIndex <= index_) {
      if (waypointAction) waypointAction(waypointIndex_);
      ++waypointIndex_;
    }
  } else {
    curvePos_ += seconds * speed_;
    seconds = 0;
  }
  // Reports each tile number once, beginning with home on the first drive.
  for (; routepoint_ <= std::min(index_, last); ++routepoint_) {
    if (routeAction) routeAction(routepoint_);
  }
}

}  // namespace game
