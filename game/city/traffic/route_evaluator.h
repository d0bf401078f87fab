// Moves an agent along its route: it speeds up, brakes to a halt in the middle of each tile where it stops, waits
// there, and goes on.
#pragma once

#include <functional>
#include <optional>

#include "game/city/traffic/curve_segment.h"
#include "game/city/traffic/route.h"

namespace game {

// How agents of a kind move.
struct Motion {
  float Acceleration = 1, MaxSpeed = 1;
  float offset = 0;  // of the lane, to the right
  bool safelyCrossTraffic = false;
  float turning = 0;  // radians a second, at most: who is faster slows down for a bend; 0: nobody does
};

class RouteEvaluator {
 public:
  // All that is given outlives this; the route has two tiles at least.
  RouteEvaluator(const BoardTiles& board, const RouteShapesAsset& shapes, const Route& route, const Motion& motion);

  using Passed = std::function<void(int32_t number)>;
  void Update(float dt, const Passed& waypointAction, const Passed& routeAction);
  bool Done() const { return index_ >= static_cast<int32_t>(route_.data.size()) || updates_ > kMostUpdates; }

  glm::vec2 position{0}, headingDir{0, 1};  // the latter as far as it went in the last update

  // Between the middles of which two tiles it is, and how far from the first to the second.
  struct Edge {
    int32_t start = 0, stop = 0;
    float blend = 0;
  };
  Edge Between() const;

 private:
  static constexpr int32_t kMostUpdates = 100'000;  // who has not arrived by then never will
  bool brake(float dt);
  void drive(float& dt, const Passed& waypointAction, const Passed& routeAction);
  int32_t nextStop() const;
  void lookAhead();
  float topSpeed() const;

  const Route& route_;
  const Motion motion_;
  CurveSegment curve_;
  TileCoordinates prev_, curr_, next_;
  float pause_ = 0, curvePos_ = 0, vel_ = 0;
  float topHere_ = 0, topAhead_ = 0;  // as fast as the bends of this tile and of the next allow
  int32_t index_ = 0, stop_ = 0, waypoint_ = 0, routepoint_ = 0, updates_ = 0;
};

}  // namespace game
