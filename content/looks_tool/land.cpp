#include "content/looks_tool/land.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>

namespace content {

using glm::vec2;
using glm::vec3;

namespace {

constexpr float kLayerHeight = 0.4f, kShoreHeight = 0.2f, kWaterBandHeight = 0.012f, kWaterBandWidth = 1.6f;

// Slow waves that do not visibly repeat.
float wander(const vec2& p) {
  return std::sin(p.x * 0.23f + 1.3f * std::sin(p.y * 0.17f)) * 0.5f +
         std::sin(p.y * 0.31f + 0.9f * std::sin(p.x * 0.21f + 2)) * 0.35f + std::sin((p.x + p.y) * 0.47f + 1) * 0.15f;
}

float toLine(const vec2& p, const vec2& a, const vec2& b) {
  const vec2 ab = b - a;
  return glm::length(p - a - ab * std::clamp(glm::dot(p - a, ab) / glm::dot(ab, ab), 0.0f, 1.0f));
}

float heightOf(int layer) {
  return layer >= 0 ? static_cast<float>(layer) * kLayerHeight
                    : -kShoreHeight + static_cast<float>(layer + 1) * kWaterBandHeight;
}

struct Point {
  vec2 at;
  float field;
};

// The part of a polygon where the field is above (or below) a value.
std::vector<Point> cut(const std::vector<Point>& in, float value, bool above) {
  std::vector<Point> out;
  for (size_t i = 0; i < in.size(); ++i) {
    const Point &a = in[i], &b = in[(i + 1) % in.size()];
    const bool keepA = above ? a.field >= value : a.field < value, keepB = above ? b.field >= value : b.field < value;
    if (keepA) out.push_back(a);
    if (keepA != keepB) {
      const float t = (value - a.field) / (b.field - a.field);
      out.push_back({glm::mix(a.at, b.at, t), value});
    }
  }
  return out;
}

void fill(Shape& shape, const std::vector<Point>& outline, float y, const Paint& paint) {
  for (size_t i = 2; i < outline.size(); ++i) {
    const vec2 &a = outline[0].at, &b = outline[i - 1].at, &c = outline[i].at;
    shape.triangle({a.x, y, a.y}, {b.x, y, b.y}, {c.x, y, c.y}, paint);
  }
}

void shade(Shape& shape, const vec3& a, const vec3& b, const vec3& outA, const vec3& outB, float strength) {
  const auto corner = [&](const vec3& at, float clear) {
    Corner c;
    c.at = at;
    c.normal = {0, 1, 0};
    c.paint = {0.30f, 0.24f, 0.55f};
    c.shine = 0.6f;
    c.clear = clear;
    shape.corners.push_back(c);
  };
  corner(a, 1 - strength), corner(a + outA, 1), corner(b + outB, 1);
  corner(a, 1 - strength), corner(b + outB, 1), corner(b, 1 - strength);
}

// The cut edge of a layer: cream in the sun and in the shade, with a little of the layer's own tone.
Paint rimOf(const Paint& layer, const Paint& edge) {
  constexpr float kCream = 0.8f, kShade = 0.94f;
  Paint rim(glm::mix(layer.high, edge.high, kCream) * kShade);
  rim.shine = layer.shine;
  return rim;
}

}  // namespace

float Land::toWater(const vec2& p) const {
  float distance = 1e6f;
  if (plan_.shore.size() > 1) {
    // The nearest piece of the shore decides on which side a place is.
    size_t nearest = 0;
    for (size_t i = 0; i + 1 < plan_.shore.size(); ++i) {
      const float d = toLine(p, plan_.shore[i], plan_.shore[i + 1]);
      if (d < distance - 1e-4f) distance = d, nearest = i;
    }
    const vec2 along = plan_.shore[nearest + 1] - plan_.shore[nearest], to = p - plan_.shore[nearest];
    if (along.x * to.y - along.y * to.x < 0) distance = -distance;
  }
  distance += plan_.waves * 0.8f * wander(p * 1.3f);
  float river = 1e6f;
  for (size_t i = 0; i + 1 < plan_.river.size(); ++i)
    river = std::min(river, toLine(p, plan_.river[i], plan_.river[i + 1]) - plan_.riverWidth / 2);
  if (plan_.river.size() < 2) return distance;
  river = (river + plan_.waves * 0.15f * wander(p * 2.0f)) * (river < 0 ? 3.4f : 1.0f);  // as many bands, but narrower
  // A smooth union, so that the mouth has round banks.
  const float k = 1.6f, h = std::clamp(0.5f + 0.5f * (river - distance) / k, 0.0f, 1.0f);
  return glm::mix(river, distance, h) - k * h * (1 - h);
}

float Land::field(const vec2& p) const {
  const float dry = toWater(p);
  if (dry < 0) return std::max(-5.99f, dry / kWaterBandWidth);
  // The city and a strip along the water stay flat.
  const vec2 low(plan_.flat.x, plan_.flat.y), high(plan_.flat.z, plan_.flat.w);
  const float away = glm::length(glm::max(glm::max(low - p, p - high), vec2(0)));
  float up = 0;
  if (plan_.riseTo != vec2(0))
    up = std::max(0.0f, glm::dot(p - plan_.riseAt, plan_.riseTo) +
                            plan_.waves * (0.75f * wander(p) + 0.5f * wander(p * 2.3f + vec2(4, 9))));
  up = std::min(std::max(0.0f, up), plan_.highest);
  for (const LandPlan::Hill& hill : plan_.hills) {
    const float r = glm::length(p - hill.at) / hill.radius * (1 + 0.1f * plan_.waves * wander(p * 1.2f + hill.at));
    if (r < 1) up += hill.layers * (1 - r * r);  // negative: a hollow
  }
  up = std::max(0.0f, up);
  const auto soft = [](float t) { return t <= 0 ? 0.0f : t >= 1 ? 1.0f : t * t * (3 - 2 * t); };
  up *= soft((away - 0.5f) / 3.5f) * soft((dry - 0.8f) / 3.5f);
  // Half a layer of room below the first edge keeps its outline as round as the others.
  return std::min(0.5f, dry * 0.5f) + up;
}

float Land::height(const vec2& at) const {
  const float f = field(at);
  return heightOf(static_cast<int>(std::floor(f)));
}

bool Land::isFlat(const vec2& at) const {
  const float f = field(at);
  return f >= 0.3f && f < 0.999f;
}

Shape Land::shape(const std::vector<Paint>& layers, const std::vector<Paint>& water, const Paint& edge,
                  const Paint& foam, const Paint& pencil) const {
  Shape out;
  out.open = true;
  const auto paintOf = [&](int layer) {
    return layer >= 0 ? layers[std::min<size_t>(layer, layers.size() - 1)]
                      : water[std::min<size_t>(-1 - layer, water.size() - 1)];
  };
  const auto columns = static_cast<int>((plan_.area.z - plan_.area.x) / plan_.cell),
             rows = static_cast<int>((plan_.area.w - plan_.area.y) / plan_.cell);
  std::vector<Point> grid;
  for (int z = 0; z <= rows; ++z) {
    for (int x = 0; x <= columns; ++x) {
      const vec2 at(plan_.area.x + static_cast<float>(x) * plan_.cell,
                    plan_.area.y + static_cast<float>(z) * plan_.cell);
      grid.push_back({at, field(at)});
    }
  }
  // Distances have creases, and an outline that crosses one would look jagged.
  for (int pass = 0; pass < 4; ++pass) {
    const int step = pass % 2 ? columns + 1 : 1;  // along z, then along x
    const std::vector<Point> sharp = grid;
    for (int z = 1; z < rows; ++z) {
      for (int x = 1; x < columns; ++x) {
        const int i = z * (columns + 1) + x;
        grid[i].field = sharp[i].field * 0.5f + (sharp[i - step].field + sharp[i + step].field) * 0.25f;
      }
    }
  }
  const auto layerOf = [&](int x, int z) {  // of a cell that is completely in one; else 99
    const Point* at = &grid[static_cast<size_t>(z) * (columns + 1) + x];
    const float a = std::floor(at[0].field);
    const bool whole = a == std::floor(at[1].field) && a == std::floor(at[columns + 1].field) &&
                       a == std::floor(at[columns + 2].field);
    return whole && a != -1 ? static_cast<int>(a) : 99;
  };
  for (int z = 0; z < rows; ++z) {
    for (int x = 0; x < columns; ++x) {
      const Point* at = &grid[static_cast<size_t>(z) * (columns + 1) + x];
      if (const int layer = layerOf(x, z); layer != 99) {
        const int first = x;
        while (x + 1 < columns && layerOf(x + 1, z) == layer) ++x;
        const Point* end = at + (x - first) + 1;
        fill(out, {at[0], at[columns + 1], end[columns + 1], end[0]}, heightOf(layer), paintOf(layer));
        continue;
      }
      const Point &a = at[0], &b = at[columns + 1], &c = at[columns + 2], &d = at[1];
      for (const std::vector<Point>& half : {std::vector<Point>{a, b, c}, std::vector<Point>{a, c, d}}) {
        float low = 1e9f, high = -1e9f;
        for (const Point& p : half) low = std::min(low, p.field), high = std::max(high, p.field);
        const int first = static_cast<int>(std::floor(low)), last = static_cast<int>(std::floor(high));
        for (int layer = first; layer <= last; ++layer) {
          const auto from = static_cast<float>(layer);
          std::vector<Point> part = cut(cut(half, from, true), from + 1, false);
          if (part.size() < 3) continue;
          if (layer == -1) {
            // A thin line of foam where the water meets the land.
            fill(out, cut(part, -0.09f, true), heightOf(layer) + 0.002f, foam);
            part = cut(part, -0.09f, false);
          }
          fill(out, part, heightOf(layer), paintOf(layer));
          if (layer <= -1) continue;
          // The edge of this layer: where the field has exactly its value.
          for (size_t i = 0; i < part.size(); ++i) {
            const Point &p = part[i], &q = part[(i + 1) % part.size()];
            if (p.field != from || q.field != from || glm::length(q.at - p.at) < 1e-4f) continue;
            const float y0 = heightOf(layer - 1), y1 = heightOf(layer);
            const vec3 p0(p.at.x, y0, p.at.y), q0(q.at.x, y0, q.at.y), p1(p.at.x, y1, p.at.y), q1(q.at.x, y1, q.at.y);
            // Light and shade follow the outline at each point, so that neighbouring pieces join.
            const auto downhill = [&](const vec2& from) {
              const vec2 slope(field(from + vec2(0.2f, 0)) - field(from - vec2(0.2f, 0)),
                               field(from + vec2(0, 0.2f)) - field(from - vec2(0, 0.2f)));
              const vec2 out = -slope / std::max(1e-4f, glm::length(slope)) * 0.42f;
              return vec3(out.x, 0, out.y);
            };
            const size_t wall = out.corners.size();
            out.quad(p0, q0, q1, p1, layer > 0 ? rimOf(paintOf(layer), edge) : edge);
            for (size_t corner = wall; corner < out.corners.size(); ++corner) {
              Corner& one = out.corners[corner];
              one.normal = layer > 0 ? vec3(0, 1, 0) : glm::normalize(downhill(vec2(one.at.x, one.at.z)));
            }
            if (layer > 0)
              shade(out, p0 + vec3(0, 0.004f, 0), q0 + vec3(0, 0.004f, 0), downhill(p.at), downhill(q.at), 0.24f);
          }
        }
      }
    }
  }
  if (plan_.crosses <= 0) return out;
  for (float z = std::ceil(plan_.area.y); z < plan_.area.w; z += plan_.crosses) {
    for (float x = std::ceil(plan_.area.x); x < plan_.area.z; x += plan_.crosses) {
      const vec2 at(x, z);
      const bool city = x > plan_.flat.x && x < plan_.flat.z && z > plan_.flat.y && z < plan_.flat.w;
      if (city || !isFlat(at) || !isFlat(at + vec2(0.3f)) || !isFlat(at - vec2(0.3f))) continue;
      for (const vec2& arm : {vec2(0.13f, 0.02f), vec2(0.02f, 0.13f)}) {
        out.quad({x - arm.x, 0.006f, z - arm.y}, {x - arm.x, 0.006f, z + arm.y}, {x + arm.x, 0.006f, z + arm.y},
                 {x + arm.x, 0.006f, z - arm.y}, pencil);
      }
    }
  }
  return out;
}

}  // namespace content
