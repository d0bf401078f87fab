// Transparent things are drawn from far to near, so that they blend with what is behind them. Things of a kind can
// still share a call if nothing drawn between them is covered by the later one.
#pragma once

#include <cstdint>
#include <glm/mat4x4.hpp>
#include <span>
#include <vector>

#include "engine/draw/mesh.h"

namespace engine {

struct Silhouette {
  Silhouette(const Bounds& bounds, const glm::mat4& toScreen, uint64_t kind);
  bool touches(const Silhouette& other) const {
    return left < other.right && other.left < right && bottom < other.top && other.bottom < top;
  }
  float left, bottom, right, top;
  uint64_t kind;  // equal ones may go together
};

// Returns indices in drawing order.
std::vector<uint32_t> drawingOrder(std::span<const Silhouette> fromFarToNear);

}  // namespace engine
