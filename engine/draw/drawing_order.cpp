/*
 * Reorders transparent things so that more of them share a draw call while the blending stays
 * right. A Silhouette is the box that a mesh's bounds fill on the screen. drawingOrder compares
 * each box with those farther away, gives it a call number and sorts by that number, so its input
 * must already run from far to near.
 */
#include "engine/draw/drawing_order.h"

#include <algorithm>
#include <numeric>

namespace engine {

Silhouette::Silhouette(const Bounds& bounds, const glm::mat4& toScreen, uint64_t kind)
    : left(1e9f), bottom(1e9f), right(-1e9f), top(-1e9f), kind(kind) {
  const glm::vec3 centre = bounds.centre(), half = bounds.half();
  for (int corner = 0; corner < 8; ++corner) {
    const glm::vec3 side(corner & 1 ? 1 : -1, corner & 2 ? 1 : -1, corner & 4 ? 1 : -1);
    const glm::vec4 position = toScreen * glm::vec4(centre + half * side, 1);
    if (position.w <= 1e-3f) {  // part of it is behind the camera
      // A corner with such a w has no usable place on the screen, so the box grows to touch
      // everything in view and keeps its turn.
      left = bottom = -1e9f;
      right = top = 1e9f;
      return;
    }
    left = std::min(left, position.x / position.w);
    right = std::max(right, position.x / position.w);
    bottom = std::min(bottom, position.y / position.w);
    top = std::max(top, position.y / position.w);
  }
}

// Each joins the first call of its kind that comes after everything it covers, or begins a new one.
std::vector<uint32_t> drawingOrder(std::span<const Silhouette> fromFarToNear) {
  std::vector<uint32_t> call(fromFarToNear.size()), order(fromFarToNear.size());
  std::vector<uint64_t> kinds;  // one per call
  for (size_t i = 0; i < fromFarToNear.size(); ++i) {
    uint32_t earliest = 0;
    for (size_t behind = 0; behind < i; ++behind) {
      if (call[behind] > earliest && fromFarToNear[behind].touches(fromFarToNear[i])) earliest = call[behind];
    }
    // Sharing the call of something it covers is fine, as the stable sort keeps far before near
    // within a call. Kinds A, B, A get calls 0, 1, 0 and the order 0, 2, 1; if the last touches B,
    // they get 0, 1, 2.
    const auto found = std::find(kinds.begin() + earliest, kinds.end(), fromFarToNear[i].kind);
    call[i] = static_cast<uint32_t>(found - kinds.begin());
    if (found == kinds.end()) kinds.push_back(fromFarToNear[i].kind);
  }
  std::iota(order.begin(), order.end(), 0u);
  std::stable_sort(order.begin(), order.end(), [&](uint32_t a, uint32_t b) { return call[a] < call[b]; });
  return order;
}

}  // namespace engine
