// How rows, columns and grids divide their space. Numbers only: the layout groups call this and place their children.
#pragma once

#include <glm/vec2.hpp>
#include <span>
#include <vector>

namespace engine {

// What something wants along one axis.
struct SizeWish {
  float least = 0, liked = 0;
  float stretch = 0;  // its share of the remaining space
};

struct Padding {
  float left = 0, right = 0, top = 0, bottom = 0;
  float along(int axis) const { return axis ? top + bottom : left + right; }
  float before(int axis) const { return axis ? top : left; }
  friend bool operator==(const Padding&, const Padding&) = default;
};

struct LineRules {
  Padding padding;
  float spacing = 0;
  bool sizesChildren = true;     // false: they keep their own size
  bool spreadsChildren = false;  // they share what is left over even without a wish
  float align = 0;               // alignment of the content in unused space: 0 start, 0.5 middle, 1 end
};

struct Slot {
  float at = 0, size = 0;  // from the beginning: left, or top
};

// What the whole line wants along its own axis, and across it.
SizeWish wishAlong(const LineRules& rules, std::span<const SizeWish> children, int axis);
SizeWish wishAcross(const LineRules& rules, std::span<const SizeWish> children, int axis);
// Computes the children's places. Along the line they follow each other; across it each gets the full size.
void placeAlong(const LineRules& rules, std::span<const SizeWish> children, float room, int axis,
                std::vector<Slot>& out);
void placeAcross(const LineRules& rules, std::span<const SizeWish> children, float room, int axis,
                 std::vector<Slot>& out);

}  // namespace engine
