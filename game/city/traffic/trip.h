// A complete trip, computed before the agent starts: where it is at each moment, and when it passes each tile. Nothing
// is simulated after that; views ask for the position at a given time.
#pragma once

#include <vector>

#include "game/city/traffic/route_evaluator.h"

namespace game {

TileCoordinates TileUnder(const glm::vec2& position);

class Trip {
 public:
  static constexpr float kStepSeconds = 0.025f;
  static constexpr int32_t kStepsPerPose = 2;

  struct Pose {
    glm::vec2 position{0}, heading{0, 1};  // x and z of the board; the heading is not normalised, but never 0
    RouteEvaluator::Edge edge;
  };
  struct Passage {
    float time = 0;
    int32_t number = 0;  // index of the waypoint, or of the tile in the route
    bool isWaypoint = false;
  };

  Trip(const BoardTiles& board, const RouteShapesAsset& shapes, const Route& route, const Motion& motion);

  const std::vector<Passage>& Passages() const { return passages_; }  // in order
  float Seconds() const { return seconds_; }
  Pose Sample(float time) const;
  glm::vec2 PositionAt(float time) const;    // only the position, which is faster
  void AddPause(float time, float seconds);  // adds a pause at that time, and brakes before it

 private:
  std::vector<Pose> poses_;
  std::vector<Passage> passages_;
  float seconds_ = 0;
};

}  // namespace game
