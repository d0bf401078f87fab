#include "content/looks_tool/land.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <glm/geometric.hpp>
#include <optional>

namespace content {

using glm::vec2;
using glm::vec3;

namespace {

constexpr float kLayerHeight = 0.4f, kShoreHeight = 0.2f, kWaterBandHeight = 0.012f, kWaterBandWidth = 1.6f;

// Slow waves that do not visibly repeat.
float outlineNoise(const vec2& p) {
  return std::sin(p.x * 0.23f + 1.3f * std::sin(p.y * 0.17f)) * 0.5f +
         std::sin(p.y * 0.31f + 0.9f * std::sin(p.x * 0.21f + 2)) * 0.35f + std::sin((p.x + p.y) * 0.47f + 1) * 0.15f;
}

float distanceToLine(const vec2& p, const vec2& a, const vec2& b) {
  const vec2 ab = b - a;
  return glm::length(p - a - ab * std::clamp(glm::dot(p - a, ab) / glm::dot(ab, ab), 0.0f, 1.0f));
}

float heightOfLayer(int layer) {
  return layer >= 0 ? static_cast<float>(layer) * kLayerHeight
                    : -kShoreHeight + static_cast<float>(layer + 1) * kWaterBandHeight;
}

struct Point {
  vec2 at;
  float field;
};

enum class Keep : uint8_t { Above, Below };

// The part of a polygon where the field is above or below a value.
std::vector<Point> clipAt(const std::vector<Point>& polygon, float value, Keep keep) {
  const bool isAbove = keep == Keep::Above;
  std::vector<Point> out;
  for (size_t i = 0; i < polygon.size(); ++i) {
    const Point &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
    const bool keepsA = isAbove ? a.field >= value : a.field < value,
               keepsB = isAbove ? b.field >= value : b.field < value;
    if (keepsA) out.push_back(a);
    if (keepsA != keepsB) {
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

// Darkens the ground beside the edge from `a` to `b`, fading out towards `a + outA` and `b + outB`.
void shade(Shape& shape, const vec3& a, const vec3& b, const vec3& outA, const vec3& outB, float strength) {
  const auto corner = [](const vec3& position, float clear) {
    Corner c;
    c.at = position;
    c.normal = {0, 1, 0};
    c.paint = {0.30f, 0.24f, 0.55f};
    c.shine = 0.6f;
    c.clear = clear;
    return c;
  };
  const Corner darkA = corner(a, 1 - strength), darkB = corner(b, 1 - strength), endA = corner(a + outA, 1),
               endB = corner(b + outB, 1);
  shape.corners.insert(shape.corners.end(), {darkA, endA, endB, darkA, endB, darkB});
}

// The cut edge of a layer: cream in the sun and in the shade, with a little of the layer's own tone.
Paint rimOf(const Paint& layer, const Paint& edge) {
  constexpr float kCream = 0.8f, kShade = 0.94f;
  Paint rim(glm::mix(layer.high, edge.high, kCream) * kShade);
  rim.shine = layer.shine;
  return rim;
}

// The field at the corners of all cells.
struct Grid {
  int columns, rows;
  std::vector<Point> points;

  // The first corner of a cell. The next one along x follows it, the next one along z is `columns + 1` later.
  const Point* cell(int x, int z) const { return &points[static_cast<size_t>(z) * (columns + 1) + x]; }

  // Distances have creases, and an outline that crosses one would look jagged.
  void smooth() {
    for (int pass = 0; pass < 4; ++pass) {
      const int step = pass % 2 ? columns + 1 : 1;  // along z, then along x
      const std::vector<Point> sharp = points;
      for (int z = 1; z < rows; ++z) {
        for (int x = 1; x < columns; ++x) {
          const int i = z * (columns + 1) + x;
          points[i].field = sharp[i].field * 0.5f + (sharp[i - step].field + sharp[i + step].field) * 0.25f;
        }
      }
    }
  }

  // The layer of a cell without any edge in it, or null.
  std::optional<int> layerOf(int x, int z) const {
    const Point* corners = cell(x, z);
    const float a = std::floor(corners[0].field);
    const bool isWhole = a == std::floor(corners[1].field) && a == std::floor(corners[columns + 1].field) &&
                         a == std::floor(corners[columns + 2].field);
    return isWhole && a != -1 ? std::optional(static_cast<int>(a)) : std::nullopt;  // -1 may contain foam
  }
};

// Cuts the layers of card out of the grid.
class LayerCutter {
 public:
  LayerCutter(const LandPaints& paints, std::function<float(const vec2&)> field)
      : paints_(paints), field_(std::move(field)) {
    shape.isOpen = true;
  }
  Shape shape;

  // Adds one cell, or as many as lie beside it in the same layer. Returns their number.
  int addCells(const Grid& grid, int x, int z) {
    const Point* corners = grid.cell(x, z);
    const int nextRow = grid.columns + 1;
    if (const auto layer = grid.layerOf(x, z)) {
      int count = 1;
      while (x + count < grid.columns && grid.layerOf(x + count, z) == layer) ++count;
      fill(shape, {corners[0], corners[nextRow], corners[nextRow + count], corners[count]}, heightOfLayer(*layer),
           paintOf(*layer));
      return count;
    }
    addTriangle({corners[0], corners[nextRow], corners[nextRow + 1]});
    addTriangle({corners[0], corners[nextRow + 1], corners[1]});
    return 1;
  }

 private:
  const Paint& paintOf(int layer) const {
    return layer >= 0 ? paints_.layers[std::min<size_t>(layer, paints_.layers.size() - 1)]
                      : paints_.water[std::min<size_t>(-1 - layer, paints_.water.size() - 1)];
  }

  void addTriangle(const std::vector<Point>& corners) {
    const auto [low, high] = std::ranges::minmax(corners, {}, &Point::field);
    const int last = static_cast<int>(std::floor(high.field));
    for (int layer = static_cast<int>(std::floor(low.field)); layer <= last; ++layer) {
      const auto from = static_cast<float>(layer);
      std::vector<Point> part = clipAt(clipAt(corners, from, Keep::Above), from + 1, Keep::Below);
      if (part.size() < 3) continue;
      if (layer == -1) {
        // A thin line of foam where the water meets the land.
        constexpr float kFoam = -0.09f;
        fill(shape, clipAt(part, kFoam, Keep::Above), heightOfLayer(layer) + 0.002f, paints_.foam);
        part = clipAt(part, kFoam, Keep::Below);
      }
      fill(shape, part, heightOfLayer(layer), paintOf(layer));
      for (size_t i = 0; layer >= 0 && i < part.size(); ++i) {
        const Point &a = part[i], &b = part[(i + 1) % part.size()];
        const bool isEdge = a.field == from && b.field == from && glm::length(b.at - a.at) >= 1e-4f;
        if (isEdge) addEdge(layer, a.at, b.at);
      }
    }
  }

  // The cut edge of a layer, and its shade on the layer below.
  void addEdge(int layer, const vec2& a, const vec2& b) {
    const float low = heightOfLayer(layer - 1), high = heightOfLayer(layer);
    const size_t wall = shape.corners.size();
    shape.quad({a.x, low, a.y}, {b.x, low, b.y}, {b.x, high, b.y}, {a.x, high, a.y},
               layer > 0 ? rimOf(paintOf(layer), paints_.edge) : paints_.edge);
    for (size_t i = wall; i < shape.corners.size(); ++i) {
      Corner& corner = shape.corners[i];
      corner.normal = layer > 0 ? vec3(0, 1, 0) : glm::normalize(downhill(vec2(corner.at.x, corner.at.z)));
    }
    if (layer == 0) return;
    constexpr float kAbove = 0.004f;  // or it would flicker
    shade(shape, {a.x, low + kAbove, a.y}, {b.x, low + kAbove, b.y}, downhill(a), downhill(b), 0.24f);
  }

  // Light and shade follow the outline at each point, so that neighbouring pieces join.
  vec3 downhill(const vec2& position) const {
    const vec2 slope(field_(position + vec2(0.2f, 0)) - field_(position - vec2(0.2f, 0)),
                     field_(position + vec2(0, 0.2f)) - field_(position - vec2(0, 0.2f)));
    const vec2 out = -slope / std::max(1e-4f, glm::length(slope)) * 0.42f;
    return {out.x, 0, out.y};
  }

  const LandPaints& paints_;
  const std::function<float(const vec2&)> field_;
};

}  // namespace

float Land::distanceToWater(const vec2& p) const {
  float distance = 1e6f;
  if (plan_.shore.size() > 1) {
    // The nearest piece of the shore decides on which side a place is.
    size_t nearest = 0;
    for (size_t i = 0; i + 1 < plan_.shore.size(); ++i) {
      const float d = distanceToLine(p, plan_.shore[i], plan_.shore[i + 1]);
      if (d >= distance - 1e-4f) continue;
      distance = d;
      nearest = i;
    }
    const vec2 along = plan_.shore[nearest + 1] - plan_.shore[nearest], to = p - plan_.shore[nearest];
    if (along.x * to.y - along.y * to.x < 0) distance = -distance;
  }
  distance += plan_.waves * 0.8f * outlineNoise(p * 1.3f);
  float river = 1e6f;
  for (size_t i = 0; i + 1 < plan_.river.size(); ++i)
    river = std::min(river, distanceToLine(p, plan_.river[i], plan_.river[i + 1]) - plan_.riverWidth / 2);
  if (plan_.river.size() < 2) return distance;
  river = (river + plan_.waves * 0.15f * outlineNoise(p * 2.0f)) *
          (river < 0 ? 3.4f : 1.0f);  // as many bands, but narrower
  // A smooth union, so that the mouth has round banks.
  const float k = 1.6f, h = std::clamp(0.5f + 0.5f * (river - distance) / k, 0.0f, 1.0f);
  return glm::mix(river, distance, h) - k * h * (1 - h);
}

float Land::field(const vec2& p) const {
  const float dry = distanceToWater(p);
  if (dry < 0) return std::max(-5.99f, dry / kWaterBandWidth);
  // The city and a strip along the water stay flat.
  const vec2 low(plan_.flat.x, plan_.flat.y), high(plan_.flat.z, plan_.flat.w);
  const float away = glm::length(glm::max(glm::max(low - p, p - high), vec2(0)));
  float up = 0;
  if (plan_.riseTo != vec2(0))
    up = std::max(0.0f, glm::dot(p - plan_.riseAt, plan_.riseTo) +
                            plan_.waves * (0.75f * outlineNoise(p) + 0.5f * outlineNoise(p * 2.3f + vec2(4, 9))));
  up = std::min(std::max(0.0f, up), plan_.highest);
  for (const LandPlan::Hill& hill : plan_.hills) {
    const float r =
        glm::length(p - hill.at) / hill.radius * (1 + 0.1f * plan_.waves * outlineNoise(p * 1.2f + hill.at));
    if (r < 1) up += hill.layers * (1 - r * r);  // negative: a hollow
  }
  up = std::max(0.0f, up);
  const auto smoothStep = [](float t) { return t <= 0 ? 0.0f : t >= 1 ? 1.0f : t * t * (3 - 2 * t); };
  up *= smoothStep((away - 0.5f) / 3.5f) * smoothStep((dry - 0.8f) / 3.5f);
  // Half a layer of room below the first edge keeps its outline as round as the others.
  return std::min(0.5f, dry * 0.5f) + up;
}

float Land::height(const vec2& position) const {
  const float f = field(position);
  return heightOfLayer(static_cast<int>(std::floor(f)));
}

bool Land::isFlat(const vec2& position) const {
  const float f = field(position);
  return f >= 0.3f && f < 0.999f;
}

Shape Land::shape(const LandPaints& paints) const {
  const auto columns = static_cast<int>((plan_.area.z - plan_.area.x) / plan_.cell),
             rows = static_cast<int>((plan_.area.w - plan_.area.y) / plan_.cell);
  Grid grid{columns, rows, {}};
  for (int z = 0; z <= rows; ++z) {
    for (int x = 0; x <= columns; ++x) {
      const vec2 position(plan_.area.x + static_cast<float>(x) * plan_.cell,
                          plan_.area.y + static_cast<float>(z) * plan_.cell);
      grid.points.push_back({position, field(position)});
    }
  }
  grid.smooth();
  LayerCutter sheets(paints, [this](const vec2& position) { return field(position); });
  for (int z = 0; z < rows; ++z) {
    for (int x = 0; x < columns; ++x) x += sheets.addCells(grid, x, z) - 1;
  }
  if (plan_.crosses > 0) addCrosses(sheets.shape, paints.pencil);
  return std::move(sheets.shape);
}

void Land::addCrosses(Shape& shape, const Paint& pencil) const {
  for (float z = std::ceil(plan_.area.y); z < plan_.area.w; z += plan_.crosses) {
    for (float x = std::ceil(plan_.area.x); x < plan_.area.z; x += plan_.crosses) {
      const vec2 position(x, z);
      const bool isCity = x > plan_.flat.x && x < plan_.flat.z && z > plan_.flat.y && z < plan_.flat.w;
      if (isCity || !isFlat(position) || !isFlat(position + vec2(0.3f)) || !isFlat(position - vec2(0.3f))) continue;
      for (const vec2& arm : {vec2(0.13f, 0.02f), vec2(0.02f, 0.13f)}) {
        shape.quad({x - arm.x, 0.006f, z - arm.y}, {x - arm.x, 0.006f, z + arm.y}, {x + arm.x, 0.006f, z + arm.y},
                   {x + arm.x, 0.006f, z - arm.y}, pencil);
      }
    }
  }
}

}  // namespace content
