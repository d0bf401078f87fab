/*
 * Builds the path through one tile as a straight line, a lane change, an arc or an authored
 * U-turn, and turns a distance along it into a point. Setup starts the chain, and Update begins
 * where the previous path ended, so calls must follow the route tile by tile without gaps. The
 * angle between the entry and exit headings decides the shape; Length, Radius and Sample then read
 * what was stored for it.
 */
#include "game/city/traffic/curve_segment.h"

#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <numbers>

#include "game/city/board/board_tiles.h"
#include "game/city/traffic/plane.h"
#include "game/city/traffic/route_shapes.h"

namespace game {

namespace {
constexpr float kMinTurnSine = 0.001f, kSameLane = 0.0001f;

glm::vec2 centreOf(TileCoordinates tile) {
  return {static_cast<float>(tile.x) + 0.5f, static_cast<float>(tile.y) + 0.5f};
}
// Rotates around the vertical axis, from +z towards +x.
glm::vec2 rotated(const glm::vec2& vector, float angle) {
  const float sine = std::sin(angle), cosine = std::cos(angle);
  return {vector.x * cosine + vector.y * sine, vector.y * cosine - vector.x * sine};
}
}  // namespace

void CurveSegment::Setup(TileCoordinates prev, TileCoordinates curr, TileCoordinates next, float offset,
                         bool safelyCrossTraffic) {
  // Update takes its start from the previous stop, so the entry edge is stored there first. It has
  // no lane offset, so a trip that begins on a road moves over into its lane within the first
  // tile.
  stopPos_ = (centreOf(prev) + centreOf(curr)) * 0.5f;
  stopHeading_ = glm::normalize(centreOf(curr) - centreOf(prev));
  safelyCrossTraffic_ = safelyCrossTraffic;
  Update(prev, curr, next, offset);
}

void CurveSegment::Update(TileCoordinates prev, TileCoordinates curr, TileCoordinates next, float offset) {
  startPos_ = stopPos_;
  startHeading_ = stopHeading_;
  const glm::vec2 step = centreOf(next) - centreOf(curr);
  stopPos_ = (centreOf(curr) + centreOf(next)) * 0.5f;
  stopHeading_ = glm::normalize(step);
  const bool isOnRoad = board_.IsRoad(curr), staysOnRoad = isOnRoad && board_.IsRoad(next);
  // The lane applies between two road tiles; at the edge to a building the path runs through the
  // middle.
  if (staysOnRoad) stopPos_ += glm::vec2(step.y, -step.x) * offset;

  const float sine = Cross(startHeading_, stopHeading_);
  // The headings are unit vectors, so this is the sine of the angle between them. The threshold
  // also keeps bend from dividing by almost zero.
  if (std::abs(sine) >= kMinTurnSine) {
    // A road opposite the exit or straight ahead of the entry tells a junction from a plain
    // corner, which keeps its wide bend.
    const bool isAtJunction = board_.IsRoad(curr - (next - curr)) || board_.IsRoad(curr + (curr - prev));
    return bend(staysOnRoad && isAtJunction && safelyCrossTraffic_ ? minRadius_ : 0);
  }
  const glm::vec2 chord = stopPos_ - startPos_;
  const float forward = glm::dot(chord, startHeading_);
  if (glm::dot(startHeading_, stopHeading_) > 0) {
    // With an offset of 0.2, a path from (0.5, 1) to (0.7, 2) is 1.02 long but advances 1, so it
    // is a lane change of length 1.
    shape_ = forward < glm::length(chord) - kSameLane ? Shape::ZigZag : Shape::Straight;
    length_ = std::max(forward, 0.0f);
    return;
  }
  uTurn_ = isOnRoad ? &shapes_.OnRoadUTurn : &shapes_.OffRoadUTurn;
  shape_ = uTurn_->empty() ? Shape::Straight : Shape::UTurn;  // without an authored U-turn, go straight across
  length_ = uTurn_->empty() ? glm::length(chord) : uTurn_->Length();
}

// A corner: straight to the bend, around it, and straight on. A radius of 0 means as wide as the tile allows.
void CurveSegment::bend(float radius) {
  shape_ = Shape::Turn;
  const glm::vec2 chord = stopPos_ - startPos_;
  // Where the entry line meets the exit line: from (0, 0.5) along x and to (0.5, 1) along z, this
  // is (0.5, 0.5).
  const glm::vec2 corner =
      startPos_ + startHeading_ * (Cross(chord, stopHeading_) / Cross(startHeading_, stopHeading_));
  // The nearer end limits the widest bend, so that it neither starts before the entry nor ends
  // after the exit.
  const float room = std::min(glm::distance(corner, startPos_), glm::distance(corner, stopPos_));
  const float turn = std::acos(std::clamp(glm::dot(startHeading_, stopHeading_), -1.0f, 1.0f));
  const float tangent = std::tan(turn / 2);  // distance from corner to bend at radius 1
  if (radius == 0) radius = room / tangent;
  const glm::vec2 from = corner - startHeading_ * (radius * tangent), to = corner + stopHeading_ * (radius * tangent);
  const bool turnsTowardsX = Cross(startHeading_, stopHeading_) < 0;
  const glm::vec2 towardsCentre =
      turnsTowardsX ? glm::vec2(startHeading_.y, -startHeading_.x) : glm::vec2(-startHeading_.y, startHeading_.x);
  centre_ = from + towardsCentre * radius;
  centreToStart_ = from - centre_;
  angle_ = turnsTowardsX ? turn : -turn;
  bendStart_ = glm::distance(from, startPos_);
  // In the example above the widest radius is 0.5, which gives an arc of 0.79; radius 0.05 gives
  // 0.45 straight, 0.08 of arc and 0.45 straight.
  bendEnd_ = bendStart_ + radius * turn;
  length_ = bendEnd_ + glm::distance(stopPos_, to);
}

float CurveSegment::Radius() const {
  // Treats the authored path as a half circle, whose length is pi times its radius.
  if (shape_ == Shape::UTurn) return length_ / std::numbers::pi_v<float>;
  return shape_ == Shape::Turn ? glm::length(centreToStart_) : 0;
}

glm::vec2 CurveSegment::Sample(float distance) const {
  switch (shape_) {
    case Shape::Straight:
      // The length is 0 when a turn back without an authored shape starts and ends at the same
      // point.
      return length_ > 0 ? glm::mix(startPos_, stopPos_, std::min(distance / length_, 1.0f)) : startPos_;
    case Shape::ZigZag: {
      // Moves forward evenly, with a smooth change from one lane to the other.
      const float part = length_ > 0 ? std::clamp(distance / length_, 0.0f, 1.0f) : 0;
      const glm::vec2 inOld = startPos_ + startHeading_ * (part * length_),
                      inNew = stopPos_ - startHeading_ * ((1 - part) * length_);
      // The weight has no slope at either end, so the path leaves one lane and joins the other
      // without a kink.
      return glm::mix(inOld, inNew, part * part * (3 - 2 * part));
    }
    case Shape::UTurn:
      // Authored U-turns head along +y, so they are turned to the entry heading: for (1, 0) by a
      // quarter turn.
      return startPos_ + rotated(uTurn_->Sample(distance), std::atan2(startHeading_.x, startHeading_.y));
    case Shape::Turn:
      break;
  }
  if (distance < bendStart_) return startPos_ + startHeading_ * distance;
  if (distance < bendEnd_)
    return centre_ + rotated(centreToStart_, (distance - bendStart_) * angle_ / (bendEnd_ - bendStart_));
  return distance < length_ ? stopPos_ - stopHeading_ * (length_ - distance) : stopPos_;
}

}  // namespace game
