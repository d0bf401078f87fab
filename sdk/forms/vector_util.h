// Small calculations with rectangles and lists of points.
#pragma once

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/vec2.hpp>
#include <span>

namespace sdk {

struct Rect {
  glm::vec2 min{0}, max{0};
  bool contains(const glm::vec2& p) const { return p.x >= min.x && p.x < max.x && p.y >= min.y && p.y < max.y; }
  friend bool operator==(const Rect&, const Rect&) = default;
};

struct VectorUtil {
  static Rect RectUnion(const Rect& a, const Rect& b) { return {glm::min(a.min, b.min), glm::max(a.max, b.max)}; }

  // The vector to the point from the nearer edges: on each axis the lower edge if the point is at or below it, else the
  // upper one. Zero inside.
  static glm::vec2 RectToPoint(const Rect& rect, const glm::vec2& point) {
    if (rect.contains(point)) return glm::vec2(0);
    return {point.x - (point.x <= rect.min.x ? rect.min.x : rect.max.x),
            point.y - (point.y <= rect.min.y ? rect.min.y : rect.max.y)};
  }

  // Interpolates along a list of points, one for each whole number of `t`; clamped at both ends.
  static glm::vec2 LerpListClamp(float t, std::span<const glm::vec2> list) {
    if (list.empty()) return glm::vec2(0);
    if (!(t > 0)) return list.front();
    if (t >= static_cast<float>(list.size() - 1)) return list.back();
    const auto i = static_cast<size_t>(t);
    return glm::mix(list[i], list[i + 1], t - static_cast<float>(i));
  }
};

}  // namespace sdk
