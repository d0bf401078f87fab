// A rectangle on the screen, on the interface or within a text, from its lower left corner to the upper right one.
#pragma once

#include <glm/vec2.hpp>

namespace engine {

struct Box {
  glm::vec2 low{0}, high{0};
  glm::vec2 size() const { return high - low; }
  glm::vec2 centre() const { return (low + high) * 0.5f; }
  bool contains(const glm::vec2& p) const { return p.x >= low.x && p.x <= high.x && p.y >= low.y && p.y <= high.y; }
  friend bool operator==(const Box&, const Box&) = default;
};

}  // namespace engine
