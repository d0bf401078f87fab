/*
 * Treats a trip as one number, the distance in tiles along the list. Update moves it towards the
 * next stop, and `at` turns it into a position and heading on the board.
 */
#include "game/city/traffic/car_trip.h"

#include <cmath>
#include <glm/geometric.hpp>

#include "base/error/error.h"

namespace game {

namespace {
constexpr float kCreep = 0.05f;  // the last bit of a way has to end some time

glm::vec2 middle(TileCoordinates tile) {
  return {static_cast<float>(tile.x) + 0.5f, static_cast<float>(tile.y) + 0.5f};
}
glm::vec2 right(const glm::vec2& ahead) { return {ahead.y, -ahead.x}; }
}  // namespace

CarTrip::CarTrip(std::vector<TileCoordinates> tiles, std::vector<size_t> stops, float acceleration, float maxSpeed)
    : tiles_(std::move(tiles)), stops_(std::move(stops)), acceleration_(acceleration), maxSpeed_(maxSpeed) {
  // `at` needs a neighbor of each tile to know the direction.
  if (tiles_.size() < 2) throw base::BadArgument("A trip leads somewhere else.");
  if (stops_.empty() || stops_.back() != tiles_.size() - 1) stops_.push_back(tiles_.size() - 1);
}

int32_t CarTrip::Update(float seconds, float room) {
  if (Done() || next_ >= stops_.size()) return -1;
  const float stop = static_cast<float>(stops_[next_]), left = stop - place_;
  // The highest speed from which steady braking still ends in time: with acceleration 2 and 1 tile
  // left, the root of 4, so 2 tiles a second.
  const float braking = std::sqrt(2 * acceleration_ * std::max(0.0f, std::min(left, room)));
  // Without the creep, speed would fade with the distance and the stop would hardly be reached.
  // Without room the car stands.
  speed_ = std::min({speed_ + acceleration_ * seconds, maxSpeed_, room > 0 ? std::max(braking, kCreep) : 0.0f});
  place_ = std::min(stop, place_ + speed_ * seconds);
  if (place_ < stop) return -1;
  speed_ = 0;
  return static_cast<int32_t>(next_++);
}

// From the border of a tile to the next one in a bow that keeps to its lane.
CarTrip::Pose CarTrip::at(float place) const {
  const size_t last = tiles_.size() - 1;
  // A tile reaches half a step to both sides of its middle: place 2.3 is tile 2 at part 0.8.
  const auto index = static_cast<size_t>(std::clamp(std::lround(place), 0l, static_cast<long>(last)));
  const float part = place - static_cast<float>(index) + 0.5f;  // of this tile
  const glm::vec2 here = middle(tiles_[index]);
  const glm::vec2 out = index < last ? middle(tiles_[index + 1]) - here : here - middle(tiles_[index - 1]);
  const glm::vec2 in = index > 0 ? here - middle(tiles_[index - 1]) : out;
  const glm::vec2 from = here - in * 0.5f + right(in) * kLane, to = here + out * 0.5f + right(out) * kLane;
  const bool straight = glm::dot(in, out) > 0.5f;
  // In a corner this is where both lanes cross. On a way straight back the two sides cancel out
  // and the bow bends around the middle.
  const glm::vec2 bend = straight ? (from + to) * 0.5f : here + (right(in) + right(out)) * kLane;
  const float rest = 1 - part;
  Pose pose;
  // A quadratic Bezier curve. It ends where that of the next tile starts, so cars do not jump.
  pose.position = rest * rest * from + 2 * rest * part * bend + part * part * to;
  const glm::vec2 way = rest * (bend - from) + part * (to - bend);
  pose.heading = glm::dot(way, way) > 1e-6f ? glm::normalize(way) : out;
  return pose;
}

}  // namespace game
