// Solids from which looks are made. Left-handed, y up; a building's front faces -z. Every solid has its lowest point at
// y = 0 and its middle at x = z = 0.
#pragma once

#include <glm/mat4x4.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <string>
#include <string_view>
#include <vector>

namespace content {

// A colour that may run from the foot of a solid to its top.
struct Paint {
  glm::vec3 low{1}, high{1};  // as shown, 0 to 1
  float shine = 0;            // share that no shadow darkens
  int dye = 0;                // which colour of a palette replaces it
  glm::vec3 base{1};          // the full colour, to tell how much darker a place is
  Paint() = default;
  explicit Paint(const glm::vec3& c) : low(c), high(c), base(c) {}
  Paint darker(float factor) const;
};

struct Corner {
  glm::vec3 at, normal, paint;
  float shine = 0;
  float clear = 0;  // 0: solid, 1: invisible
  float light = 1;  // less where nearby walls hide the sky
  float tone = 1;   // brightness compared to the paint's full colour
  int dye = 0;
  int ground = 0;  // part of the yard, without which a building can be shown
};
static_assert(sizeof(Corner) == 15 * 4, "without gaps: its bytes are hashed");

class Shape {
 public:
  std::vector<Corner> corners;  // three make a triangle, clockwise from outside
  bool isOpen = false;          // wide land: its corners see the whole sky

  void triangle(const glm::vec3& a, const glm::vec3& b, const glm::vec3& c, const Paint& paint);
  void quad(const glm::vec3& a, const glm::vec3& b, const glm::vec3& c, const glm::vec3& d, const Paint& paint);
  void polygon(const std::vector<glm::vec3>& outline, const Paint& paint);  // any simple one, seen clockwise

  void add(const Shape& other, const glm::mat4& transform);
  float largestSide() const;
  // Lets neighbouring faces share their shading; 0 is flat, 1 round.
  void soften(float amount);
};

struct Solid {
  Paint paint, edge, top;    // edge: the cut sides of card; top: of boxes and stacks
  std::vector<Paint> bands;  // one for each storey of a stack or lathe; empty: paint
  float bevel = 0;
  int sides = 8;
  std::string faces = "fblrt";  // those to build: front, back, left, right, top, under
};

Shape box(const glm::vec3& size, const Solid& solid);
// Rectangles (width, depth, height) on top of each other, joined.
Shape stack(const std::vector<glm::vec3>& rings, const Solid& solid);
// A profile (radius, height) turned around the vertical axis.
Shape lathe(const std::vector<glm::vec2>& profile, const Solid& solid);
Shape ball(const glm::vec3& radius, int detail, const Solid& solid);
// An outline (x, z) cut from card; the edge shows all around.
Shape card(const std::vector<glm::vec2>& outline, float thick, const Solid& solid);
// A roof of two cards; the ridge runs along x, and the wall closes the ends below it.
struct Roof {
  float width = 1, rise = 0.3f, depth = 1, eave = 0.04f, thick = 0.03f;
  int rows = 3;  // of tiles
};
Shape gable(const Roof& roof, const Solid& solid, const Paint& wall);
Shape awning(float width, float drop, float depth, int stripes, const Solid& solid);
// Upright digits made of card blocks, front towards -z; `height` of one digit.
Shape digits(std::string_view text, float height, const Solid& solid);
Shape star(float radius, float thick, const Solid& solid);
// A flat ribbon along a line of points.
Shape ribbon(const std::vector<glm::vec3>& line, float width, const Solid& solid);
// The same as a thin string in the air.
Shape rope(const std::vector<glm::vec3>& line, float width, const Solid& solid);
// A patch of light on the ground: strongest in the middle, gone at the rim.
Shape glow(float radius, float strength, const Solid& solid);
// The soft shade on the ground around a solid's foot; `isSimple` has fewer steps and corners.
Shape footShade(const Shape& solid, float width, float strength, bool isSimple);

}  // namespace content
