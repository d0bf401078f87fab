// How rows, columns and grids share out their room. Pure numbers: the layout groups feed them and place their children.
#pragma once

#include <glm/vec2.hpp>
#include <span>
#include <vector>

namespace engine {

// What something wants along one axis.
struct Wish {
  float least = 0, liked = 0;
  float stretch = 0;  // its share of what is left over
};

struct Padding {
  float left = 0, right = 0, top = 0, bottom = 0;
  float along(int axis) const { return axis ? top + bottom : left + right; }
  float before(int axis) const { return axis ? top : left; }
  friend bool operator==(const Padding&, const Padding&) = default;
};

struct Line {
  Padding padding;
  float spacing = 0;
  bool sizesChildren = true;     // else they keep the size they have
  bool spreadsChildren = false;  // they share what is left over even without a wish
  float align = 0;               // where the content stands in room that nobody takes: 0 begin, 0.5 middle, 1 end
};

struct Slot {
  float at = 0, size = 0;  // from the beginning: left, or top
};

// What the whole line wants along its own axis, and across it.
Wish wishAlong(const Line& line, std::span<const Wish> children, int axis);
Wish wishAcross(const Line& line, std::span<const Wish> children, int axis);
// Where the children go. Along the line they follow each other; across it each has the whole room.
void shareAlong(const Line& line, std::span<const Wish> children, float room, int axis, std::vector<Slot>& out);
void shareAcross(const Line& line, std::span<const Wish> children, float room, int axis, std::vector<Slot>& out);

}  // namespace engine
