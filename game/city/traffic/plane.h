// Geometry on the ground: x and z of the board.
#pragma once

#include <glm/vec2.hpp>

namespace game {

// Positive if `b` points to the left of `a`, 0 if they are parallel.
inline float Cross(const glm::vec2& a, const glm::vec2& b) { return a.x * b.y - a.y * b.x; }

}  // namespace game
