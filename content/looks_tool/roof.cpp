// Solids that need a construction of their own: roofs, awnings, signs and paths.
#include <cmath>
#include <glm/geometric.hpp>

#include "content/looks_tool/shape.h"

namespace content {

using glm::vec3;

// The front slope is built once and added again after half a turn; two triangles of `wall` close
// the ends. The underside of the slope meets the front and back walls at height 0 and reaches
// `rise` above the middle.
Shape gable(const Roof& roof, const Solid& solid, const Paint& wall) {
  Shape out;
  // The eave continues the slope beyond the wall, so its lower edge lies below 0: with depth 4,
  // rise 1 and eave 0.2 the slope is 0.5 and `low` is -0.1.
  const float half = roof.depth / 2, slope = roof.rise / half, right = roof.width / 2 + roof.eave,
              low = -roof.eave * slope;
  // A slope of 0.75 and a thickness of 0.2 give 0.25.
  const float top = roof.thick * std::sqrt(1 + slope * slope);  // measured vertically
  // A place on the front slope: `t` from eave to ridge, `lift` above its underside.
  const auto slopePoint = [&](float px, float t, float lift) {
    return vec3(px, low + t * (roof.rise - low) + lift, -(half + roof.eave) * (1 - t));
  };
  Shape side;
  // A part of the way from eave to ridge, not a length.
  constexpr float kGap = 0.022f;
  for (int row = 0; row < roof.rows; ++row) {
    const float from = static_cast<float>(row) / static_cast<float>(roof.rows),
                to = static_cast<float>(row + 1) / static_cast<float>(roof.rows);
    // Every row lies a little under the next one; the shadow between them is painted.
    const float end = row + 1 < roof.rows ? to - kGap : to;
    Paint tone = solid.paint;
    // One colour for the whole row, because triangle() would otherwise mix by height. Four rows
    // take the gradient at 0.125, 0.375, 0.625 and 0.875.
    tone.low = tone.high =
        glm::mix(solid.paint.low, solid.paint.high, (static_cast<float>(row) + 0.5f) / static_cast<float>(roof.rows));
    side.quad(slopePoint(-right, from, top), slopePoint(-right, end, top), slopePoint(right, end, top),
              slopePoint(right, from, top), tone);
    if (end < to)
      side.quad(slopePoint(-right, end, top), slopePoint(-right, to, top), slopePoint(right, to, top),
                slopePoint(right, end, top), tone.darker(0.72f));
  }
  // Eave, both rims and underside follow. The ridge needs no face, since the two halves meet
  // there.
  side.quad(slopePoint(-right, 0, 0), slopePoint(-right, 0, top), slopePoint(right, 0, top), slopePoint(right, 0, 0),
            solid.edge);
  side.quad(slopePoint(-right, 1, 0), slopePoint(-right, 1, top), slopePoint(-right, 0, top), slopePoint(-right, 0, 0),
            solid.edge);
  side.quad(slopePoint(right, 0, 0), slopePoint(right, 0, top), slopePoint(right, 1, top), slopePoint(right, 1, 0),
            solid.edge);
  side.quad(slopePoint(-right, 1, 0), slopePoint(-right, 0, 0), slopePoint(right, 0, 0), slopePoint(right, 1, 0),
            solid.edge.darker(0.8f));
  out.add(side, glm::mat4(1));
  glm::mat4 halfTurn(1);
  // Turning both x and z is a rotation, not a mirror image, so add() keeps the order of the
  // corners.
  halfTurn[0][0] = halfTurn[2][2] = -1;
  out.add(side, halfTurn);
  const float w = roof.width / 2;
  // `dir` swaps front and back, so that each wall faces outwards.
  const auto end = [&](float px, float dir) {
    const vec3 a(px, 0, half * dir), b(px, roof.rise, 0), c(px, 0, -half * dir);
    out.triangle(a, b, c, wall);
  };
  end(-w, 1);
  end(w, -1);
  return out;
}

// The cloth falls from `drop` at the wall to kFlap at the front, where a flap hangs straight down
// to 0.
Shape awning(float width, float drop, float depth, int stripes, const Solid& solid) {
  Shape out;
  constexpr float kFlap = 0.035f;
  for (int i = 0; i < stripes; ++i) {
    // Width 2 with four stripes puts the first one between -1 and -0.5.
    const float x0 = width * (static_cast<float>(i) / static_cast<float>(stripes) - 0.5f),
                x1 = x0 + width / static_cast<float>(stripes);
    const Paint& paint = i % 2 ? solid.edge : solid.paint;
    out.quad({x0, kFlap, -depth}, {x0, drop, 0}, {x1, drop, 0}, {x1, kFlap, -depth}, paint);
    out.quad({x0, 0, -depth}, {x0, kFlap, -depth}, {x1, kFlap, -depth}, {x1, 0, -depth}, paint.darker(0.94f));
  }
  const float x = width / 2;
  out.triangle({-x, kFlap, 0}, {-x, drop, 0}, {-x, kFlap, -depth}, solid.paint.darker(0.8f));
  out.triangle({x, kFlap, -depth}, {x, drop, 0}, {x, kFlap, 0}, solid.paint.darker(0.8f));
  return out;
}

// The signs stand on y = 0 and face the front, roughly centred on x. Anything but a digit leaves a
// gap as wide as a digit.
Shape digits(std::string_view text, float height, const Solid& solid) {
  // Each digit is three blocks wide and five high: one number a row from the top, one bit a block.
  constexpr int kSigns[10][5] = {{7, 5, 5, 5, 7}, {6, 2, 2, 2, 7}, {7, 1, 7, 4, 7}, {7, 1, 7, 1, 7}, {5, 5, 7, 1, 1},
                                 {7, 4, 7, 1, 7}, {7, 4, 7, 5, 7}, {7, 1, 1, 1, 1}, {7, 5, 7, 5, 7}, {7, 5, 7, 1, 7}};
  Shape out;
  // Three blocks for the digit and 0.7 for the space after it.
  const float block = height / 5, step = block * 3.7f;
  float left = -step * static_cast<float>(text.size()) / 2 + block * 0.45f;
  for (const char sign : text) {
    if (sign >= '0' && sign <= '9') {
      for (int row = 0; row < 5; ++row) {
        const int bits = kSigns[sign - '0'][row];
        for (int from = 0; from < 3;) {
          // The highest of the three bits is the left block: 6 fills the left and the middle one.
          if (!(bits >> (2 - from) & 1)) {
            ++from;
            continue;
          }
          // Neighbouring blocks become one quad, so a row of 7 needs one and a row of 5 needs two.
          int to = from;
          while (to < 3 && (bits >> (2 - to) & 1)) ++to;
          const float x0 = left + block * static_cast<float>(from), x1 = left + block * static_cast<float>(to);
          const float y0 = block * static_cast<float>(4 - row), y1 = y0 + block;
          out.quad({x0, y0, 0}, {x0, y1, 0}, {x1, y1, 0}, {x1, y0, 0}, solid.paint);
          from = to;
        }
      }
    }
    left += step;
  }
  return out;
}

Shape star(float radius, float thick, const Solid& solid) {
  Shape out;
  const auto tip = [&](int i) {
    // Even numbers are tips, odd ones the notches between them, 36 degrees apart, starting at the
    // top. The centre lies at height `radius`.
    const float r = i % 2 ? radius * 0.5f : radius, angle = 3.14159265f * static_cast<float>(i) / 5;
    return vec3(std::sin(angle) * r, std::cos(angle) * r + radius, 0);
  };
  const vec3 front(0, radius, -thick), back(0, radius, thick);
  for (int i = 0; i < 10; ++i) {
    // The two halves of each tip get different paints, which looks like a fold.
    const Paint& paint = i % 2 ? solid.paint : solid.edge;
    out.triangle(front, tip(i), tip(i + 1), paint);
    out.triangle(back, tip(i + 1), tip(i), paint);
  }
  return out;
}

Shape ribbon(const std::vector<vec3>& line, float width, const Solid& solid) {
  Shape out;
  if (line.size() < 2) return out;
  const auto side = [&](size_t i) {
    // The direction at a point runs from its predecessor to its successor, so both quads that meet
    // there share their corners and leave no gap. These neighbours must differ in x or z, or
    // normalize() has no direction.
    const vec3 along = line[std::min(i + 1, line.size() - 1)] - line[i > 0 ? i - 1 : 0];
    return glm::normalize(vec3(along.z, 0, -along.x)) * (width / 2);
  };
  for (size_t i = 0; i + 1 < line.size(); ++i) {
    out.quad(line[i] - side(i), line[i + 1] - side(i + 1), line[i + 1] + side(i + 1), line[i] + side(i), solid.paint);
  }
  return out;
}

// The corners are written directly, because triangle() does not set `clear`, which differs here
// between corners. With strength 0.5 it is 0.5 in the middle, 0.8 at half the radius and 1 at the
// rim.
Shape glow(float radius, float strength, const Solid& solid) {
  Shape out;
  constexpr int kSides = 14;
  const auto corner = [&](int side, float r, float part) {
    const float angle = 6.2831853f * static_cast<float>(side) / kSides;
    Corner c;
    c.at = {std::sin(angle) * r, 0, std::cos(angle) * r};
    c.normal = {0, 1, 0};
    c.paint = solid.paint.high;
    c.shine = 1;
    c.clear = 1 - strength * part;
    return c;
  };
  const Corner middle = corner(0, 0, 1);
  for (int i = 0; i < kSides; ++i) {
    const Corner inner = corner(i, radius * 0.5f, 0.4f), nextInner = corner(i + 1, radius * 0.5f, 0.4f),
                 outer = corner(i, radius, 0), nextOuter = corner(i + 1, radius, 0);
    // One triangle at the middle and two for the ring outside it.
    out.corners.insert(out.corners.end(),
                       {middle, inner, nextInner, inner, outer, nextOuter, inner, nextOuter, nextInner});
  }
  return out;
}

// A tube with three sides and open ends.
Shape rope(const std::vector<vec3>& line, float width, const Solid& solid) {
  Shape out;
  if (line.size() < 2) return out;
  const auto cornerAt = [&](size_t i, int side) {
    const vec3 along = glm::normalize(line[std::min(i + 1, line.size() - 1)] - line[i > 0 ? i - 1 : 0]);
    // The small z keeps the cross product from vanishing where the rope runs straight up.
    const vec3 right = glm::normalize(glm::cross(vec3(0, 1, 0.001f), along)), up = glm::cross(along, right);
    const float angle = 2.0943951f * static_cast<float>(side);
    return line[i] + (right * std::sin(angle) + up * std::cos(angle)) * (width / 2);
  };
  for (size_t i = 0; i + 1 < line.size(); ++i) {
    for (int side = 0; side < 3; ++side)
      out.quad(cornerAt(i, side), cornerAt(i + 1, side), cornerAt(i + 1, side + 1), cornerAt(i, side + 1), solid.paint);
  }
  return out;
}

}  // namespace content
