// The path through one tile of a trip, from the middle of the edge where the agent enters to the middle of the edge
// where it leaves: straight on, changing lanes, around a corner, or back. Sampled by distance, so that the agent's
// speed does not depend on the shape. Points are x and z of the board.
#pragma once

#include <glm/vec2.hpp>

#include "game/data/records/tile_coordinates.h"

namespace game {

class BoardTiles;
class RouteShapesAsset;
class UTurn;

class CurveSegment {
 public:
  CurveSegment(const BoardTiles& board, const RouteShapesAsset& shapes, float minRadius)
      : board_(board), shapes_(shapes), minRadius_(minRadius) {}

  // Call it for the first tile of a trip. `offset` is the lane: the distance to the right of the road's centre. With
  // `safelyCrossTraffic` the agent takes tight turns at junctions.
  void Setup(TileCoordinates prev, TileCoordinates curr, TileCoordinates next, float offset, bool safelyCrossTraffic);
  // Call it for each further tile.
  void Update(TileCoordinates prev, TileCoordinates curr, TileCoordinates next, float offset);

  float Length() const { return length_; }
  float Radius() const;  // of its bend; 0 if there is none
  glm::vec2 Sample(float distance) const;

 private:
  enum class Shape : uint8_t { Straight, ZigZag, Turn, UTurn };
  void bend(float radius);

  const BoardTiles& board_;
  const RouteShapesAsset& shapes_;
  const float minRadius_;
  bool safelyCrossTraffic_ = false;
  Shape shape_ = Shape::Straight;
  glm::vec2 startPos_{0}, startHeading_{0}, stopPos_{0}, stopHeading_{0};
  float bendStart_ = 0, bendEnd_ = 0, length_ = 0;  // distances from the start of the path
  glm::vec2 centre_{0}, centreToStart_{0};          // the bend's centre, and the vector from there to its start
  float angle_ = 0;                                 // radians; positive from +z towards +x
  const UTurn* uTurn_ = nullptr;
};

}  // namespace game
