/*
 * Builds solids as lists of corners, three to a triangle, each with its own normal and colour. The
 * order of the corners decides which side is outside, since triangle() derives the normal from it.
 * Several builders first work with heights from 0 to 1, where triangle() reads the place in the
 * gradient, and then stretch the result with scaled(). Finished shapes can be joined, have their
 * normals smoothed, or get a soft shade around their foot.
 */
#include "content/looks_tool/shape.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/gtc/matrix_inverse.hpp>
#include <map>
#include <tuple>

namespace content {

using glm::vec2;
using glm::vec3;

// `base` stays as it is, so the tone that triangle() measures against it falls as well.
Paint Paint::darker(float factor) const {
  Paint out = *this;
  out.low *= factor;
  out.high *= factor;
  return out;
}

void Shape::triangle(const vec3& a, const vec3& b, const vec3& c, const Paint& paint) {
  const vec3 face = glm::cross(b - a, c - a);
  const float area = glm::length(face);
  // Drops empty triangles, whose normal would need a division by zero. Builders rely on this where
  // points fall together.
  if (area < 1e-9f) return;
  // Solids are made one high and then scaled, so the height is the position in the gradient.
  for (const vec3& p : {a, b, c}) {
    const vec3 colour = glm::mix(paint.low, paint.high, std::clamp(p.y, 0.0f, 1.0f));
    // Brightness relative to the base colour: channel sums of 1.2 and 1.5 give 0.8. The lower
    // limit guards against a black base.
    const float tone = glm::dot(colour, vec3(1)) / std::max(0.01f, glm::dot(paint.base, vec3(1)));
    corners.push_back(
        {.at = p, .normal = face / area, .paint = colour, .shine = paint.shine, .tone = tone, .dye = paint.dye});
  }
}

// The corners go around the rim in order. If two neighbours coincide, one triangle remains.
void Shape::quad(const vec3& a, const vec3& b, const vec3& c, const vec3& d, const Paint& paint) {
  triangle(a, b, c, paint);
  triangle(a, c, d, paint);
}

void Shape::polygon(const std::vector<vec3>& outline, const Paint& paint) {
  // Ear clipping: cuts off triangles until nothing is left.
  if (outline.size() < 3) return;
  // The sum of the cross products points to the side the outline faces, in whatever plane it lies
  // and even if it has dents.
  vec3 up(0);
  for (size_t i = 0; i < outline.size(); ++i)
    up += glm::cross(outline[i] - outline[0], outline[(i + 1) % outline.size()] - outline[0]);
  std::vector<vec3> rest = outline;
  while (rest.size() > 3) {
    const size_t count = rest.size();
    size_t ear = count;
    for (size_t i = 0; i < count && ear == count; ++i) {
      const vec3 &a = rest[(i + count - 1) % count], &b = rest[i], &c = rest[(i + 1) % count];
      // A corner that is straight or bends inwards can't be cut off.
      if (glm::dot(glm::cross(b - a, c - a), up) <= 1e-12f) continue;
      bool isEar = true;
      for (size_t j = 0; j < count && isEar; ++j) {
        const vec3& p = rest[j];
        // Compared by place, not by index, so that a repeated point does not block the ear.
        if (p == a || p == b || p == c) continue;
        isEar = !(glm::dot(glm::cross(b - a, p - a), up) > 0 && glm::dot(glm::cross(c - b, p - b), up) > 0 &&
                  glm::dot(glm::cross(a - c, p - c), up) > 0);
      }
      if (isEar) ear = i;
    }
    if (ear == count) ear = 0;  // a crossed outline: better a wrong corner than none
    triangle(rest[(ear + count - 1) % count], rest[ear], rest[(ear + 1) % count], paint);
    rest.erase(rest.begin() + static_cast<long>(ear));
  }
  triangle(rest[0], rest[1], rest[2], paint);
}

// `other` must not be this same shape, because its corners are read while this list grows.
void Shape::add(const Shape& other, const glm::mat4& transform) {
  // The inverse transpose keeps normals perpendicular to their faces under uneven scaling.
  const glm::mat3 turn = glm::inverseTranspose(glm::mat3(transform));
  const bool isMirrored = glm::determinant(glm::mat3(transform)) < 0;
  const size_t first = corners.size();
  isOpen = isOpen || other.isOpen;
  for (const Corner& corner : other.corners) {
    Corner& c = corners.emplace_back(corner);
    c.at = transform * glm::vec4(corner.at, 1);
    c.normal = glm::normalize(turn * corner.normal);
  }
  if (!isMirrored) return;
  // A mirror image reverses the order of the corners; swapping two in each new triangle turns the
  // outside out again.
  for (size_t i = first; i + 2 < corners.size(); i += 3) std::swap(corners[i + 1], corners[i + 2]);
}

float Shape::largestSide() const {
  vec3 low(1e9f), high(-1e9f);
  for (const Corner& corner : corners) {
    low = glm::min(low, corner.at);
    high = glm::max(high, corner.at);
  }
  return corners.empty() ? 0 : std::max({high.x - low.x, high.y - low.y, high.z - low.z});
}

// Corners at the same place move towards their common normal: `amount` 0 changes nothing, 1 goes
// all the way. Every triangle counts equally, whatever its size.
void Shape::soften(float amount) {
  std::map<std::tuple<int, int, int>, vec3> sums;
  const auto key = [](const vec3& p) {
    // Rounded to 1/20000 of a unit, so that places which differ by a calculation error usually
    // still match.
    return std::tuple(int(std::lround(p.x * 2e4f)), int(std::lround(p.y * 2e4f)), int(std::lround(p.z * 2e4f)));
  };
  for (const Corner& c : corners) sums[key(c.at)] += c.normal;
  // The small share of the corner's own normal decides where opposite faces cancel out, as on a
  // thin sheet; a sum of zero could not be normalized.
  for (Corner& c : corners)
    c.normal = glm::normalize(glm::mix(c.normal, glm::normalize(sums[key(c.at)] + c.normal * 1e-4f), amount));
}

namespace {

// Normals are divided by the size, the inverse of what happens to places, so no part of `size` may
// be 0.
Shape scaled(Shape shape, const vec3& size) {
  for (Corner& c : shape.corners) {
    c.at *= size;
    c.normal = glm::normalize(c.normal / size);
  }
  return shape;
}

std::vector<vec2> rectangle(float width, float depth, float bevel) {
  // The bevel can't exceed half the shorter side: width 2, depth 1 and bevel 0.8 give 0.5. Points
  // at the short ends then coincide, and triangle() drops the empty faces.
  const float x = width / 2, z = depth / 2, b = std::min({bevel, x, z});
  if (b <= 0) return {{-x, -z}, {-x, z}, {x, z}, {x, -z}};
  return {{-x, -z + b}, {-x, z - b}, {-x + b, z}, {x - b, z}, {x, z - b}, {x, -z + b}, {x - b, -z}, {-x + b, -z}};
}

// The second coordinate of a flat outline is z in space.
vec3 at(const vec2& p, float y) { return {p.x, y, p.y}; }

}  // namespace

Shape box(const vec3& size, const Solid& solid) {
  // With a bevel only 't' in `faces` still counts: stack() makes all the sides and no underside.
  if (solid.bevel > 0) return stack({{size.x, size.z, 0}, {size.x, size.z, size.y}}, solid);
  Shape out;
  // Each from the lower left corner on, clockwise as seen from the front.
  const vec3 front[] = {{-0.5f, 0, -0.5f}, {-0.5f, 1, -0.5f}, {0.5f, 1, -0.5f}, {0.5f, 0, -0.5f}};
  // Listed in the same order as `front`, so the back face below takes its corners in reverse to
  // face outwards.
  const vec3 back[] = {{-0.5f, 0, 0.5f}, {-0.5f, 1, 0.5f}, {0.5f, 1, 0.5f}, {0.5f, 0, 0.5f}};
  for (const char face : solid.faces) {
    if (face == 'f') out.quad(front[0], front[1], front[2], front[3], solid.paint);
    if (face == 'b') out.quad(back[3], back[2], back[1], back[0], solid.paint);
    if (face == 'l') out.quad(back[0], back[1], front[1], front[0], solid.paint);
    if (face == 'r') out.quad(front[3], front[2], back[2], back[3], solid.paint);
    if (face == 't') out.quad(front[1], back[1], back[2], front[2], solid.top);
    if (face == 'u') out.quad(front[0], front[3], back[3], back[0], solid.paint);
  }
  return scaled(out, size);
}

// Each ring is width, depth and height, from the bottom up. Neighbouring rings are joined point by
// point.
Shape stack(const std::vector<vec3>& rings, const Solid& solid) {
  Shape out;
  if (rings.size() < 2) return out;
  // The lower limit avoids a division by zero for a flat stack.
  const float height = std::max(1e-4f, rings.back().z - rings.front().z), foot = rings.front().z;
  std::vector<vec2> below = rectangle(rings[0].x, rings[0].y, solid.bevel);
  for (size_t i = 1; i < rings.size(); ++i) {
    const std::vector<vec2> above = rectangle(rings[i].x, rings[i].y, solid.bevel);
    // Rings at heights 1, 2 and 5 become 0, 0.25 and 1.
    const float y0 = (rings[i - 1].z - foot) / height, y1 = (rings[i].z - foot) / height;
    // Storeys beyond the last band get the general paint.
    const Paint& paint = i - 1 < solid.bands.size() ? solid.bands[i - 1] : solid.paint;
    for (size_t k = 0; k < below.size(); ++k) {
      const size_t next = (k + 1) % below.size();
      out.quad(at(below[k], y0), at(below[next], y0), at(above[next], y1), at(above[k], y1), paint);
    }
    below = above;
  }
  std::vector<vec3> lid;
  // After the loop `below` holds the top ring.
  for (const vec2& p : below) lid.push_back(at(p, 1));
  if (solid.faces.find('t') != std::string_view::npos) out.polygon(lid, solid.top);
  // Stretched first, then lifted: the other way round the foot would be stretched too.
  out = scaled(out, {1, height, 1});
  for (Corner& c : out.corners) c.at.y += foot;
  return out;
}

// Turns a profile of (radius, height) points around the y axis.
Shape lathe(const std::vector<vec2>& profile, const Solid& solid) {
  Shape out;
  if (profile.size() < 2) return out;
  const float foot = profile.front().y, height = std::max(1e-4f, profile.back().y - foot);
  const auto ring = [&](const vec2& p, int i) {
    // The half step turns flat sides, not edges, to the axes: with four sides the corners lie at
    // 45, 135, 225 and 315 degrees.
    const float angle = 6.2831853f * (static_cast<float>(i) + 0.5f) / static_cast<float>(solid.sides);
    return vec3(std::sin(angle) * p.x, (p.y - foot) / height, std::cos(angle) * p.x);
  };
  for (size_t i = 1; i < profile.size(); ++i) {
    // Three storeys with two bands use bands 0, 1 and 1; with four bands the sides take turns
    // instead.
    for (int k = 0; k < solid.sides; ++k) {
      // Several bands on one storey alternate around it, as on a balloon or a parasol.
      const Paint& paint = solid.bands.empty() ? solid.paint
                           : profile.size() == 2 || solid.bands.size() > profile.size() - 1
                               ? solid.bands[static_cast<size_t>(k) % solid.bands.size()]
                               : solid.bands[std::min(i - 1, solid.bands.size() - 1)];
      out.quad(ring(profile[i - 1], k + 1), ring(profile[i], k + 1), ring(profile[i], k), ring(profile[i - 1], k),
               paint);
    }
  }
  // A profile that ends in a point needs no lid.
  if (profile.back().x > 1e-4f && solid.faces.find('t') != std::string_view::npos) {
    for (int k = 1; k + 1 < solid.sides; ++k)
      out.triangle(ring(profile.back(), 0), ring(profile.back(), k), ring(profile.back(), k + 1), solid.top);
  }
  if (solid.faces.find('u') != std::string_view::npos) {
    // The reverse order of the lid, so that this face looks down.
    for (int k = 1; k + 1 < solid.sides; ++k)
      out.triangle(ring(profile[0], 0), ring(profile[0], k + 1), ring(profile[0], k), solid.paint);
  }
  out = scaled(out, {1, height, 1});
  for (Corner& c : out.corners) c.at.y += foot;
  return out;
}

// The number of triangles is 20 times 4 to the power of `detail`, so 320 for 2. The ball rests on
// y = 0, with its centre at `radius.y`.
Shape ball(const vec3& radius, int detail, const Solid& solid) {
  // An icosahedron, each face cut in four `detail` times.
  constexpr float kGolden = 1.618034f;
  std::vector<vec3> points = {{-1, kGolden, 0}, {1, kGolden, 0}, {-1, -kGolden, 0}, {1, -kGolden, 0},
                              {0, -1, kGolden}, {0, 1, kGolden}, {0, -1, -kGolden}, {0, 1, -kGolden},
                              {kGolden, 0, -1}, {kGolden, 0, 1}, {-kGolden, 0, -1}, {-kGolden, 0, 1}};
  std::vector<std::array<vec3, 3>> faces;
  for (const auto& [a, b, c] : std::initializer_list<std::tuple<int, int, int>>{
           {0, 11, 5},  {0, 5, 1},  {0, 1, 7},  {0, 7, 10}, {0, 10, 11}, {1, 5, 9}, {5, 11, 4},
           {11, 10, 2}, {10, 7, 6}, {7, 1, 8},  {3, 9, 4},  {3, 4, 2},   {3, 2, 6}, {3, 6, 8},
           {3, 8, 9},   {4, 9, 5},  {2, 4, 11}, {6, 2, 10}, {8, 6, 7},   {9, 8, 1}}) {
    faces.push_back({glm::normalize(points[a]), glm::normalize(points[b]), glm::normalize(points[c])});
  }
  for (int level = 0; level < detail; ++level) {
    std::vector<std::array<vec3, 3>> finer;
    for (const auto& [a, b, c] : faces) {
      // The middles of the edges are pushed out to the sphere; without that, finer faces would
      // stay flat.
      const vec3 ab = glm::normalize(a + b), bc = glm::normalize(b + c), ca = glm::normalize(c + a);
      finer.insert(finer.end(), {{a, ab, ca}, {ab, b, bc}, {ca, bc, c}, {ab, bc, ca}});
    }
    faces = std::move(finer);
  }
  Shape out;
  for (const auto& [a, b, c] : faces) {
    // Checked for each face, so the order of corners in the table above does not matter.
    const bool facesOutwards = glm::dot(glm::cross(b - a, c - a), a) > 0;
    // Moves heights from -1..1 to 0..1 for the gradient; the doubled y radius at the end makes up
    // for it.
    const auto up = [](const vec3& q) { return vec3(q.x, q.y * 0.5f + 0.5f, q.z); };
    out.triangle(up(a), up(facesOutwards ? b : c), up(facesOutwards ? c : b), solid.paint);
  }
  return scaled(out, {radius.x, radius.y * 2, radius.z});
}

Shape card(const std::vector<vec2>& outline, float thick, const Solid& solid) {
  Shape out;
  float area = 0;
  for (size_t i = 0; i < outline.size(); ++i) {
    const vec2 &a = outline[i], &b = outline[(i + 1) % outline.size()];
    // Twice the signed area. The points (0, 0), (1, 0), (1, 1) give 1 and are reversed, so that
    // the lid faces up.
    area += a.x * b.y - b.x * a.y;
  }
  std::vector<vec2> line = outline;  // clockwise from above: +z turns to +x
  if (area > 0) std::reverse(line.begin(), line.end());
  std::vector<vec3> lid;
  for (const vec2& p : line) lid.push_back(at(p, thick));
  // Nothing is scaled here, so the lid takes its colour at height `thick`: a thin card shows
  // nearly the low end of the gradient.
  out.polygon(lid, solid.top);
  // A card without thickness is only the lid; an underside is never made.
  for (size_t i = 0; thick > 0 && i < line.size(); ++i) {
    const vec2 &a = line[i], &b = line[(i + 1) % line.size()];
    out.quad(at(a, 0), at(b, 0), at(b, thick), at(a, thick), solid.edge);
  }
  return out;
}

// Empty for fewer than three points.
static std::vector<vec2> convexHull(std::vector<vec2> points) {
  if (points.size() < 3) return {};
  std::sort(points.begin(), points.end(),
            [](const vec2& a, const vec2& b) { return a.x != b.x ? a.x < b.x : a.y < b.y; });
  std::vector<vec2> hull;
  // Builds one half of the hull, dropping points that don't make a left turn, which includes
  // repeated ones and those on a straight line. `start` protects the half that is already
  // finished.
  const auto walk = [&hull](auto from, auto to) {
    const size_t start = hull.size();
    for (; from != to; ++from) {
      while (hull.size() >= start + 2) {
        const vec2 a = hull[hull.size() - 2], b = hull.back();
        if ((b.x - a.x) * (from->y - a.y) - (b.y - a.y) * (from->x - a.x) > 1e-9f) break;
        hull.pop_back();
      }
      hull.push_back(*from);
    }
    // The last point of each half is the first of the other.
    hull.pop_back();
  };
  walk(points.begin(), points.end());
  walk(points.rbegin(), points.rend());
  return hull;
}

// Lays a flat ring around the convex hull of the foot, dark at the solid and clear at `width`. The
// area under the solid stays empty.
Shape footShade(const Shape& solid, float width, float strength, bool isSimple) {
  Shape out;
  float foot = 1e9f;
  for (const Corner& c : solid.corners) foot = std::min(foot, c.at.y);
  constexpr float kFootHeight = 0.03f;  // corners up to there belong to the foot
  std::vector<vec2> points;
  for (const Corner& c : solid.corners) {
    if (c.at.y < foot + kFootHeight) points.emplace_back(c.at.x, c.at.z);
  }
  const std::vector<vec2> hull = convexHull(std::move(points));
  const size_t count = hull.size();
  // Also catches feet whose points all lie on one line.
  if (count < 3) return out;
  // Rounded corners: every corner gets an arc of three points.
  std::vector<std::pair<vec2, vec2>> rim;
  for (size_t i = 0; i < count; ++i) {
    const vec2 before = glm::normalize(hull[i] - hull[(i + count - 1) % count]),
               after = glm::normalize(hull[(i + 1) % count] - hull[i]);
    const vec2 out1(before.y, -before.x), out2(after.y, -after.x);
    // Sharp means a bend of more than about 26 degrees. Such a corner enters the rim three times
    // at one place with different directions, so a square foot has 12 rim points.
    const bool isSharp = !isSimple && glm::dot(out1, out2) < 0.9f;
    if (isSharp) rim.emplace_back(hull[i], out1);
    rim.emplace_back(hull[i], glm::normalize(out1 + out2));
    if (isSharp) rim.emplace_back(hull[i], out2);
  }
  const auto corner = [&](const vec2& p, float clear) {
    Corner c;
    c.at = {p.x, foot + 0.003f, p.y};  // just above the ground, which would hide it
    c.normal = {0, 1, 0};
    c.paint = {0.20f, 0.122f, 0.302f};  // #331F4D
    c.shine = 0.6f;
    c.clear = clear;
    return c;
  };
  // The shade fades fast beside the solid, then slowly: after 40% of its width, only 42% of its strength is left.
  constexpr float kBendWidth = 0.4f, kBendStrength = 0.42f;
  // Strength 0.5 gives a clearness of 0.5 at the solid, 0.79 at the bend and 1 at the outer edge.
  const float dark = 1 - strength, bend = 1 - strength * kBendStrength;
  for (size_t i = 0; i < rim.size(); ++i) {
    const auto& [from, fromOut] = rim[i];
    const auto& [to, toOut] = rim[(i + 1) % rim.size()];
    const vec2 fromBend = from + fromOut * width * kBendWidth, toBend = to + toOut * width * kBendWidth,
               fromEnd = from + fromOut * width, toEnd = to + toOut * width;
    const auto face = [&](const vec2& a, float clearA, const vec2& b, float clearB, const vec2& c, float clearC) {
      // Around a rounded corner both rim points share one place, which leaves some triangles
      // empty.
      if (std::abs((b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x)) < 1e-9f) return;
      // `c` goes before `b` so that the face looks up.
      out.corners.insert(out.corners.end(), {corner(a, clearA), corner(c, clearC), corner(b, clearB)});
    };
    // The simple form fades evenly in one band, with half as many triangles for each piece of the
    // rim.
    if (isSimple) {
      face(from, dark, fromEnd, 1, toEnd, 1);
      face(from, dark, toEnd, 1, to, dark);
      continue;
    }
    face(from, dark, fromBend, bend, toBend, bend);
    face(from, dark, toBend, bend, to, dark);
    face(fromBend, bend, fromEnd, 1, toEnd, 1);
    face(fromBend, bend, toEnd, 1, toBend, bend);
  }
  return out;
}

}  // namespace content
