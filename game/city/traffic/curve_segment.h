// The way through one tile of a trip, from the middle of the edge through which the agent comes to the middle of the
// edge through which it leaves: straight on, over to another lane, round a corner, or back. Read by the distance along
// it, so that an agent covers equal ways in equal times whatever the shape. Points are x and z of the board.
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

  // The first tile of a trip. `offset` is the lane: to the right of the middle of a road. Who is to cross traffic
  // safely takes junctions in tight turns.
  void Setup(TileCoordinates prev, TileCoordinates curr, TileCoordinates next, float offset, bool safelyCrossTraffic);
  void Update(TileCoordinates prev, TileCoordinates curr, TileCoordinates next, float offset);  // each further one

  float Length() const { return t3_; }
  float Radius() const;  // of its bend; 0: it has none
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
  float t1_ = 0, t2_ = 0, t3_ = 0;  // where the bend begins, where it ends, and the whole way
  glm::vec2 centre_{0}, arm_{0};    // of the bend: its middle, and from there to where it begins
  float angle_ = 0;                 // radians; positive from +z towards +x
  const UTurn* uTurn_ = nullptr;
};

}  // namespace game
