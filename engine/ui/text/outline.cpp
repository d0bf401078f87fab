/*
 * Computes a glyph's signed distance picture straight from its font outline. Flattener turns the
 * curves into closed chains of straight edges; distancePicture then lets each edge lower the
 * distances of nearby pixels and note where it crosses a pixel row. At the end pixelsOf sums those
 * crossings along each row to tell inside from outside, and packs sign and distance into a byte.
 */
#include "engine/ui/text/outline.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <glm/vec2.hpp>

#include "engine/ui/text/font.h"

namespace engine {

namespace {

struct Edge {
  glm::vec2 from, to;
};

// An outline as short straight edges, in pixels, y up.
struct Flattener {
  std::vector<Edge> edges;
  glm::vec2 at{0}, start{0};
  float scale = 1;

  glm::vec2 point(const FT_Vector* v) const {
    return glm::vec2(static_cast<float>(v->x), static_cast<float>(v->y)) * scale;
  }
  // Drops edges without length, which would later cause a division by zero.
  void line(glm::vec2 to) {
    if (to != at) edges.push_back({at, to});
    at = to;
  }
  template <class Curve>
  void curve(float length, Curve&& pointAt) {
    // The length is that of the control polygon, never shorter than the curve. 16 pixels give 6
    // steps; from about 114 pixels on it is 16.
    const int steps = std::clamp(static_cast<int>(std::sqrt(length) * 1.5f), 2, 16);
    for (int i = 1; i <= steps; ++i) line(pointAt(static_cast<float>(i) / static_cast<float>(steps)));
  }

  void read(FT_Outline& outline) {
    FT_Outline_Funcs calls{};
    calls.move_to = [](const FT_Vector* to, void* self) {
      auto& me = *static_cast<Flattener*>(self);
      // Closes the previous contour before the next begins. An open one would leave the winding
      // number wrong for the rest of a row.
      me.line(me.start);
      me.at = me.start = me.point(to);
      return 0;
    };
    calls.line_to = [](const FT_Vector* to, void* self) {
      auto& me = *static_cast<Flattener*>(self);
      me.line(me.point(to));
      return 0;
    };
    calls.conic_to = [](const FT_Vector* control, const FT_Vector* to, void* self) {
      auto& me = *static_cast<Flattener*>(self);
      const glm::vec2 a = me.at, b = me.point(control), c = me.point(to);
      me.curve(glm::distance(a, b) + glm::distance(b, c),
               [&](float t) { return a * ((1 - t) * (1 - t)) + b * (2 * t * (1 - t)) + c * (t * t); });
      return 0;
    };
    calls.cubic_to = [](const FT_Vector* first, const FT_Vector* second, const FT_Vector* to, void* self) {
      auto& me = *static_cast<Flattener*>(self);
      const glm::vec2 a = me.at, b = me.point(first), c = me.point(second), d = me.point(to);
      me.curve(glm::distance(a, b) + glm::distance(b, c) + glm::distance(c, d), [&](float t) {
        const float u = 1 - t;
        return a * (u * u * u) + b * (3 * u * u * t) + c * (3 * u * t * t) + d * (t * t * t);
      });
      return 0;
    };
    FT_Outline_Decompose(&outline, &calls, this);
    line(start);
  }
};

// `nearest`: the squared distance of each pixel to the outline. `windingChanges`: how the winding number changes there;
// where it is 0, the pixel is outside.
std::vector<uint8_t> pixelsOf(const std::vector<float>& nearest, const std::vector<int8_t>& windingChanges,
                              size_t width, float spread) {
  std::vector<uint8_t> pixels(nearest.size());
  int winding = 0;
  for (size_t i = 0; i < pixels.size(); ++i) {
    if (i % width == 0) winding = 0;
    winding += windingChanges[i];
    // Any winding number but 0 counts as inside. With a spread of 8, a pixel 2 inside becomes
    // 127.5 + 31.875, stored as 159, and one 2 outside becomes 95.
    const float distance = std::sqrt(nearest[i]) * (winding ? 1.0f : -1.0f);
    pixels[i] = static_cast<uint8_t>(std::clamp(127.5f + distance / spread * 127.5f, 0.0f, 255.0f));
  }
  return pixels;
}

}  // namespace

DistancePicture distancePicture(const Face& face, uint32_t glyph, int pixels, int spread) {
  FT_Face file = face.outlines();
  DistancePicture out;
  // Without scaling, the points come in font units, hence the factor below. A glyph that fails to
  // load gives the same empty picture as one without an outline.
  if (FT_Load_Glyph(file, glyph, FT_LOAD_NO_SCALE)) return out;
  Flattener shape;
  shape.scale = static_cast<float>(pixels) / static_cast<float>(file->units_per_EM);
  shape.read(file->glyph->outline);
  if (shape.edges.empty()) return out;

  glm::vec2 low = shape.edges[0].from, high = low;
  // The contours are closed, so looking at the end of each edge covers their starts as well.
  for (const Edge& edge : shape.edges) {
    low = glm::min(low, edge.to);
    high = glm::max(high, edge.to);
  }
  // Whole pixels with room for the spread on each side: an outline from 0.4 to 10.2 with spread 8
  // gets left = -8 and width 27.
  out.left = static_cast<int>(std::floor(low.x)) - spread;
  out.top = static_cast<int>(std::ceil(high.y)) + spread;
  out.width = static_cast<int>(std::ceil(high.x)) + spread - out.left;
  out.height = out.top - (static_cast<int>(std::floor(low.y)) - spread);

  const auto size = static_cast<size_t>(out.width) * static_cast<size_t>(out.height);
  // One pixel beyond the spread, so pixels that no edge reaches still end up at exactly 0 or 255.
  const float reach = static_cast<float>(spread) + 1;
  std::vector<float> nearest(size, reach * reach);  // squared distance to the outline
  std::vector<int8_t> windingChanges(size, 0);      // change of the winding number at each pixel
  // The first column whose centre is at or right of x; rowAt likewise finds the first row whose
  // centre is at or below y. Used as an end, both are exclusive.
  const auto columnAt = [&](float x) {
    return std::clamp(static_cast<int>(std::ceil(x - static_cast<float>(out.left) - 0.5f)), 0, out.width);
  };
  const auto rowAt = [&](float y) {
    return std::clamp(static_cast<int>(std::ceil(static_cast<float>(out.top) - y - 0.5f)), 0, out.height);
  };
  for (const Edge& edge : shape.edges) {
    const glm::vec2 along = edge.to - edge.from, boxLow = glm::min(edge.from, edge.to),
                    boxHigh = glm::max(edge.from, edge.to);
    const float lengthBack = 1 / glm::dot(along, along);
    const int firstColumn = columnAt(boxLow.x - reach), endColumn = columnAt(boxHigh.x + reach);
    for (int y = rowAt(boxHigh.y + reach), endRow = rowAt(boxLow.y - reach); y < endRow; ++y) {
      const float py = static_cast<float>(out.top - y) - 0.5f - edge.from.y;
      float* line = &nearest[static_cast<size_t>(y) * static_cast<size_t>(out.width)];
      for (int x = firstColumn; x < endColumn; ++x) {
        const float px = static_cast<float>(out.left + x) + 0.5f - edge.from.x;
        // The nearest point of the edge, as a share of its length; the clamp makes its ends count
        // beyond them.
        const float t = std::clamp((px * along.x + py * along.y) * lengthBack, 0.0f, 1.0f);
        const float dx = px - along.x * t, dy = py - along.y * t;
        line[x] = std::min(line[x], dx * dx + dy * dy);
      }
    }
    // Takes rows whose centre is at or below the upper end and above the lower one. A corner
    // shared by two edges is thus not counted twice, and a level edge gets no rows, so the
    // division by along.y is never by zero.
    for (int y = rowAt(boxHigh.y), endRow = rowAt(boxLow.y); y < endRow; ++y) {
      const float py = static_cast<float>(out.top - y) - 0.5f;
      // Only the first pixel right of the crossing is marked; the running sum in pixelsOf carries
      // the change onward.
      const int x = columnAt(edge.from.x + along.x * (py - edge.from.y) / along.y);
      if (x < out.width)
        windingChanges[static_cast<size_t>(y) * static_cast<size_t>(out.width) + static_cast<size_t>(x)] +=
            along.y > 0 ? 1 : -1;
    }
  }
  out.pixels = pixelsOf(nearest, windingChanges, static_cast<size_t>(out.width), static_cast<float>(spread));
  return out;
}

}  // namespace engine
