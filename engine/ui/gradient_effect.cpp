/*
 * Multiplies the corner colours of a painted graphic by a gradient. The bounds of all vertices
 * give an axis that maps positions to gradient times; shapes are then cut at the keys, and every
 * corner is coloured last, so that the new corners get the exact key colours. It works on freshly
 * painted vertices, so repeated paints do not add up.
 */
#include "engine/ui/gradient_effect.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/object.h"

namespace engine {

namespace {

constexpr float kMinCutUnits = 2;  // cuts closer than that are one

// Maps a position on the graphic to the gradient.
struct GradientAxis {
  // The slope is gradient time per unit, so that two positions one length apart differ by 1.
  glm::vec2 slope{0};
  float start = 0, length = 0;  // length: of the gradient's visible part, in units
  float at(const glm::vec3& position) const { return glm::dot(slope, glm::vec2(position)) + start; }
};

Vertex interpolate(const Vertex& a, const Vertex& b, float share) {
  Vertex vertex = a;
  vertex.position = glm::mix(a.position, b.position, share);
  vertex.uv = glm::mix(a.uv, b.uv, share);
  vertex.uv1 = glm::mix(a.uv1, b.uv1, share);
  vertex.color = mix(Color(a.color), Color(b.color), share);
  return vertex;
}

using Polygon = std::vector<Vertex>;

// The part before the cut; the rest stays.
Polygon cutOff(Polygon& polygon, const GradientAxis& axis, float cut) {
  // Needs a convex polygon, which each cut then splits into at most two convex ones.
  Polygon before, after;
  for (size_t i = 0; i < polygon.size(); ++i) {
    const Vertex &corner = polygon[i], &next = polygon[(i + 1) % polygon.size()];
    const float a = axis.at(corner.position) - cut, b = axis.at(next.position) - cut;
    // A corner exactly on the cut belongs to both parts, so they meet without a gap.
    if (a <= 0) before.push_back(corner);
    if (a >= 0) after.push_back(corner);
    if (a * b >= 0) continue;
    // With distances -1 and 3 the crossing lies at 0.25 of the side.
    before.push_back(interpolate(corner, next, a / (a - b)));
    after.push_back(before.back());
  }
  polygon = std::move(after);
  return before;
}

// Writes a fan of rectangles around corner 0. Five corners give 0 1 2 3 and 0 3 4 4, the second
// being a triangle; fewer than three corners give nothing.
void addTo(std::vector<Vertex>& vertices, const Polygon& polygon) {
  for (size_t i = 1; i + 1 < polygon.size(); i += 2) {
    for (const size_t corner : {size_t{0}, i, i + 1, std::min(i + 2, polygon.size() - 1)})
      vertices.push_back(polygon[corner]);
  }
}

}  // namespace

void GradientMeshEffect::repaint() const {
  if (auto* graphic = object().get<Graphic>()) graphic->repaint();
}

void GradientMeshEffect::change(Painter& painter) {
  glm::vec2 low(1e9f), high(-1e9f);
  for (const Vertex& corner : painter.vertices) {
    low = glm::min(low, glm::vec2(corner.position));
    high = glm::max(high, glm::vec2(corner.position));
  }
  const glm::vec2 size = high - low;
  // Right, down, or both: y points up.
  const glm::vec2 direction(type == Type::Vertical ? 0 : 1, type == Type::Horizontal ? 0 : -1);
  // At zoom 2 this is 0.25, so the graphic shows times 0.25 to 0.75.
  const float hiddenShare = (1 - 1 / zoom) * 0.5f;  // the hidden share of the gradient on each side
  GradientAxis axis;
  axis.length = glm::dot(size, glm::abs(direction)) * zoom;
  // Without vertices the bounds are inverted and the length is negative, so this also covers an
  // empty painter.
  if (!(axis.length > 0) || !std::isfinite(hiddenShare)) return;
  axis.slope = direction / axis.length;
  // The side or corner of the graphic from which the gradient runs.
  const glm::vec2 begin(direction.x > 0 ? low.x : 0, direction.y < 0 ? high.y : 0);
  axis.start = hiddenShare - offset * (1 - hiddenShare) - glm::dot(axis.slope, begin);

  if (modifyVertices) {
    std::vector<float> keys, cuts;
    for (const auto& key : gradient->colors) keys.push_back(key.time);
    for (const auto& key : gradient->alphas) keys.push_back(key.time);
    std::ranges::sort(keys);
    const float first = axis.at(glm::vec3(begin, 0)), last = first + 1 / zoom;
    for (const float key : keys) {
      // Keys at the ends need no cut. At a length of 100, a key at 0.51 is dropped after a cut at
      // 0.5, being just 1 unit away.
      if (key > first && key < last && (cuts.empty() || (key - cuts.back()) * axis.length >= kMinCutUnits))
        cuts.push_back(key);
    }
    if (!cuts.empty()) {
      const std::vector<Vertex> vertices = std::exchange(painter.vertices, {});
      auto part = painter.parts.begin();
      for (size_t i = 0; i + 4 <= vertices.size(); i += 4) {
        // Parts refer to old vertex numbers, so their starts are moved before the pieces of this
        // rectangle are added.
        for (; part != painter.parts.end() && part->first <= i; ++part) part->first = painter.vertices.size();
        Polygon rest(vertices.begin() + static_cast<std::ptrdiff_t>(i),
                     vertices.begin() + static_cast<std::ptrdiff_t>(i + 4));
        // Cuts ascend, so each takes the next slice off the front of what is left.
        for (const float cut : cuts) addTo(painter.vertices, cutOff(rest, axis, cut));
        addTo(painter.vertices, rest);
      }
    }
  }
  for (Vertex& corner : painter.vertices) {
    const Color original = corner.color, by = gradient->at(axis.at(corner.position));
    corner.color = Color(original.r * by.r, original.g * by.g, original.b * by.b, original.a * by.a);
  }
}

}  // namespace engine

CITY_TABLE_OF(engine, GradientMeshEffect, watched<&T::type>("type"), watched<&T::modifyVertices>("modifyVertices"),
              watched<&T::offset>("offset"), watched<&T::zoom>("zoom"), watched<&T::gradient>("gradient"));
