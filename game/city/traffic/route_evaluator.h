// Moves an agent along its route: it accelerates, brakes to stop in the middle of a stop's tile, waits there, and
// continues.
#pragma once

#include <functional>

#include "game/city/traffic/curve_segment.h"
#include "game/city/traffic/route.h"

namespace game {

// How one kind of agent moves.
struct Motion {
  float Acceleration = 1, MaxSpeed = 1;
  float offset = 0;  // lane offset to the right
  bool safelyCrossTraffic = false;
  float maxTurnRate = 0;  // radians per second; faster agents slow down for bends; 0: no limit
};

class RouteEvaluator {
 public:
  // All arguments must outlive this; the route needs at least two tiles.
  RouteEvaluator(const BoardTiles& board, const RouteShapesAsset& shapes, const Route& route, const Motion& motion);

  using Passed = std::function<void(int32_t number)>;
  void Update(float seconds, const Passed& waypointAction, const Passed& routeAction);
  bool Done() const { return index_ >= static_cast<int32_t>(route_.data.size()) || updates_ > kMaxUpdates; }

  glm::vec2 position{0}, headingDir{0, 1};  // `headingDir` is the distance moved in the last update

  // The two tiles between whose centres the agent is, and the fraction of the way from the first to the second.
  struct Edge {
    int32_t start = 0, stop = 0;
    float blend = 0;
  };
  Edge Between() const;

 private:
  static constexpr int32_t kMaxUpdates = 100'000;  // safety limit for agents that never arrive
  bool brake(float seconds);
  void drive(float& seconds, const Passed& waypointAction, const Passed& routeAction);
  int32_t nextStop() const;
  void lookAhead();
  float topSpeed() const;

  const Route& route_;
  const Motion motion_;
  CurveSegment curve_;
  TileCoordinates previous_, current_, next_;
  float pauseSeconds_ = 0, curvePos_ = 0, speed_ = 0;
  float topSpeedHere_ = 0, topSpeedAhead_ = 0;  // highest speed in the bends of this tile and the next
  int32_t index_ = 0, stopIndex_ = 0, waypointIndex_ = 0, routepoint_ = 0, updates_ = 0;
};

}  // namespace game
