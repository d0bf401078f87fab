/*
 * Darkens each opaque corner of a shape by casting rays at the triangles near it, and later packs
 * shapes into an indexed mesh. The light pass writes its result into the corners themselves, and
 * the welding step copies it into the vertex colour, so light has to be baked before the mesh is
 * made. Rays test only the walls that a ground grid finds within reach. The mesh step puts solid
 * triangles before transparent ones, keeps body and yard apart, and may cut a wide mesh into
 * square fields.
 */
#include "content/looks_tool/bake.h"

#include <algorithm>
#include <cmath>
#include <glm/geometric.hpp>
#include <map>
#include <tuple>
#include <unordered_map>

namespace content {

using glm::vec3;

namespace {

// A triangle as one corner and two edge vectors, the form that hit() solves with. `centre` and
// `radius` describe a sphere around it, by which gather() rejects distant walls cheaply.
struct Wall {
  vec3 corner, toSecond, toThird, centre;
  float radius;
};

// The distance along the ray, or `reach` if it misses.
float hit(const Wall& wall, const vec3& from, const vec3& dir, float reach) {
  // Solves from + distance * dir = corner + u * toSecond + v * toThird by the Möller–Trumbore
  // method. The sign of `det` is not tested, so a wall stops rays from both sides.
  const vec3 across = glm::cross(dir, wall.toThird);
  const float det = glm::dot(wall.toSecond, across);
  // A determinant near zero means that the ray runs parallel to the triangle or that the triangle
  // has no area; the divisions below would then blow up.
  if (std::abs(det) < 1e-9f) return reach;
  const vec3 offset = from - wall.corner;
  const float u = glm::dot(offset, across) / det;
  if (u < 0 || u > 1) return reach;
  const vec3 side = glm::cross(offset, wall.toSecond);
  const float v = glm::dot(dir, side) / det;
  // u = 0.7 and v = 0.5 lie inside the parallelogram of the two edges but beyond the triangle's
  // third side, hence the test of the sum.
  if (v < 0 || u + v > 1) return reach;
  const float distance = glm::dot(wall.toThird, side) / det;
  return distance > 1e-4f && distance < reach ? distance : reach;
}

// Finds the walls around a place with a grid on the ground.
class WallGrid {
 public:
  // Keeps a reference to `walls`, and gather() hands out pointers into it, so the vector must
  // outlive the grid and stay unchanged.
  WallGrid(const std::vector<Wall>& walls, float cell) : walls_(walls), cell_(cell), seen_(walls.size()) {
    for (size_t i = 0; i < walls.size(); ++i) {
      const Wall& wall = walls[i];
      const vec3 second = wall.corner + wall.toSecond, third = wall.corner + wall.toThird;
      const vec3 low = glm::min(wall.corner, glm::min(second, third)),
                 high = glm::max(wall.corner, glm::max(second, third));
      // A wall is entered in every cell that its bounding rectangle in x and z touches. Height
      // plays no part here, only in gather().
      each(low, high, [&](uint64_t field) { fields_[field].push_back(static_cast<uint32_t>(i)); });
    }
  }
  void gather(const vec3& position, float reach, std::vector<const Wall*>& nearWalls) {
    nearWalls.clear();
    // A new number makes all walls unseen again without clearing `seen_`. The first search is
    // number 1, so the initial zeros match nothing.
    ++searchNumber_;
    each(position - reach, position + reach, [&](uint64_t field) {
      const auto found = fields_.find(field);
      if (found == fields_.end()) return;
      for (const uint32_t i : found->second) {
        if (seen_[i] == searchNumber_) continue;
        seen_[i] = searchNumber_;
        // A wall spanning several cells reaches this test once per search. It can only be hit
        // within `reach` if its sphere overlaps the one around `position`.
        if (glm::length(walls_[i].centre - position) < walls_[i].radius + reach) nearWalls.push_back(&walls_[i]);
      }
    });
  }

 private:
  template <class F>
  void each(const vec3& low, const vec3& high, F&& visit) const {
    // Rounds down rather than towards zero: with a cell of 0.275, -0.1 belongs to cell -1, whereas
    // a plain cast would put it into cell 0 with its positive neighbours.
    const auto cellOf = [this](float v) { return static_cast<int>(std::floor(v / cell_)); };
    for (int x = cellOf(low.x); x <= cellOf(high.x); ++x) {
      // The key holds x in the upper 32 bits and z in the lower. Casting to uint32_t first keeps
      // the sign of a negative z from spilling over x.
      for (int z = cellOf(low.z); z <= cellOf(high.z); ++z)
        visit(static_cast<uint64_t>(static_cast<uint32_t>(x)) << 32 | static_cast<uint32_t>(z));
    }
  }
  const std::vector<Wall>& walls_;
  const float cell_;
  std::unordered_map<uint64_t, std::vector<uint32_t>> fields_;
  std::vector<uint32_t> seen_;
  uint32_t searchNumber_ = 0;
};

}  // namespace

// Sets the light of opaque corners to 1 minus the strength times the mean darkness of the rays.
// Open shapes and transparent corners keep the light they have. `rays` and `reach` are divisors
// and must be above 0.
void bakeLight(Shape& shape, const Baking& baking) {
  if (shape.isOpen) return;
  std::vector<Wall> walls;
  for (size_t i = 0; i + 2 < shape.corners.size(); i += 3) {
    // Transparent triangles cast no shade; the first corner decides for the whole triangle.
    if (shape.corners[i].clear > 0) continue;
    const vec3 &a = shape.corners[i].at, &b = shape.corners[i + 1].at, &c = shape.corners[i + 2].at;
    const vec3 centre = (a + b + c) / 3.0f;
    walls.push_back({a, b - a, c - a, centre,
                     std::max({glm::length(a - centre), glm::length(b - centre), glm::length(c - centre)})});
  }
  // The same directions for every corner, evenly spread and denser along the normal.
  std::vector<vec3> spread;
  for (int i = 0; i < baking.rays; ++i) {
    // The square root gives each ray an equal share of a unit disc, and lifting the points onto
    // the half sphere makes them denser near the normal. With 24 rays the radius runs from 0.14 to
    // 0.99. The golden angle between neighbours keeps them from lining up.
    const float r = std::sqrt((static_cast<float>(i) + 0.5f) / static_cast<float>(baking.rays)),
                angle = 2.3999632f * static_cast<float>(i);
    spread.emplace_back(r * std::cos(angle), r * std::sin(angle), std::sqrt(std::max(0.0f, 1 - r * r)));
  }
  using Key = std::tuple<int, int, int, int, int, int>;
  const auto round = [](float v, float by) { return static_cast<int>(std::lround(v * by)); };
  // Triangles that meet at a place with nearly the same normal share one value, which saves rays
  // and avoids visible seams. Places are rounded to 1/2000, normals to 1/20.
  std::map<Key, float> bakedLight;
  WallGrid grid(walls, baking.reach / 2);
  std::vector<const Wall*> nearWalls;
  for (Corner& corner : shape.corners) {
    if (corner.clear > 0) continue;
    const vec3& normal = corner.normal;
    const Key key{round(corner.at.x, 2e3f), round(corner.at.y, 2e3f), round(corner.at.z, 2e3f),
                  round(normal.x, 20),      round(normal.y, 20),      round(normal.z, 20)};
    const auto [entry, isNew] = bakedLight.emplace(key, 1.0f);
    if (isNew) {
      // Starts a little off the surface, so that the rays do not hit the faces the corner belongs
      // to.
      const vec3 from = corner.at + normal * 0.012f;
      grid.gather(from, baking.reach, nearWalls);
      // The helper axis must not be parallel to the normal, or the cross product is zero and
      // cannot be normalized. So x replaces y for steep normals.
      const vec3 side = glm::normalize(glm::cross(normal, std::abs(normal.y) > 0.9f ? vec3(1, 0, 0) : vec3(0, 1, 0))),
                 up = glm::cross(side, normal);
      float dark = 0;
      for (const vec3& ray : spread) {
        const vec3 dir = side * ray.x + up * ray.y + normal * ray.z;
        float distance = baking.reach;
        // The ground is the plane y = 0. From a height of 0.1 with dir.y = -0.5, a ray meets it
        // after 0.2.
        if (baking.groundDarkens && dir.y < -1e-3f && from.y > 0) distance = std::min(distance, from.y / -dir.y);
        // The nearest distance so far is passed as the new reach, so farther walls count as
        // misses.
        for (const Wall* wall : nearWalls) distance = std::min(distance, hit(*wall, from, dir, distance));
        const float part = 1 - distance / baking.reach;
        // Near walls weigh more than in proportion: a hit at half the reach gives part = 0.5 and
        // adds 0.75, while a miss adds 0.
        dark += part * (2 - part);
      }
      // The floor of 0.45 keeps enclosed corners from going too dark: with strength 0.6 and full
      // darkness the formula gives 0.4.
      entry->second = std::clamp(1 - baking.strength * dark / static_cast<float>(baking.rays), 0.45f, 1.0f);
    }
    corner.light = entry->second;
  }
}

namespace {

// Collects triangles and stores equal vertices once. The keys in `known_` are views of the bytes
// in `vertices`, so the reserved size must cover every corner added; a reallocation would leave
// them dangling.
class Welder {
 public:
  explicit Welder(size_t corners) { vertices.reserve(corners); }  // the keys point into them
  std::vector<engine::Vertex> vertices;
  std::vector<uint32_t> indices;

  // Transparent parts lie on solid ground, so the ground comes first. Returns the number of indices.
  enum class Part : uint8_t { Body, Yard };
  uint32_t add(const Shape& shape, Part part) {
    const size_t before = indices.size();
    for (const bool addTransparent : {false, true}) {
      for (size_t i = 0; i + 2 < shape.corners.size(); i += 3) {
        const Corner* face = &shape.corners[i];
        const bool isTransparent = face[0].clear > 0 || face[1].clear > 0 || face[2].clear > 0;
        if (isTransparent != addTransparent) continue;
        // Each triangle belongs to exactly one of the two parts, so adding Body and then Yard
        // covers the shape once.
        if (liesOnYard(shape, face[0], isTransparent) != (part == Part::Yard)) continue;
        for (int k = 0; k < 3; ++k) add(face[k]);
      }
    }
    return static_cast<uint32_t>(indices.size() - before);
  }

  // If the look has a yard, its soft shade and light are part of that.
  static bool liesOnYard(const Shape& shape, const Corner& corner, bool isTransparent) {
    return corner.ground || (isTransparent && shape.corners.front().ground);
  }

 private:
  void add(const Corner& corner) {
    const auto byte = [](float v) { return static_cast<uint8_t>(std::lround(std::clamp(v, 0.0f, 1.0f) * 255)); };
    engine::Vertex& vertex = vertices.emplace_back();
    vertex.position = corner.at;
    vertex.normal = engine::PackedNormal(corner.normal);
    // The baked light travels in the fourth colour byte: 0.45 becomes 115.
    vertex.color = {byte(corner.paint.x), byte(corner.paint.y), byte(corner.paint.z), byte(corner.light)};
    vertex.uv = {static_cast<float>(corner.dye), corner.shine};
    // An undyed corner stores 0 instead of its tone, so that a difference in tone alone does not
    // prevent merging.
    vertex.uv1 = {corner.clear, corner.dye ? 1 - corner.tone : 0};
    const std::string_view bytes(reinterpret_cast<const char*>(&vertex), sizeof vertex);
    // Equality is bytewise. A duplicate is taken off again; no key points to it, so the next
    // vertex may reuse its place.
    const auto [entry, isNew] = known_.emplace(bytes, static_cast<uint32_t>(vertices.size() - 1));
    if (!isNew) vertices.pop_back();
    indices.push_back(entry->second);
  }
  std::unordered_map<std::string_view, uint32_t> known_;
};

}  // namespace

// A whole valley is never visible at once: its triangles are sorted into fields, and each field is a part of its own.
// Transparent triangles have fields after all others, so that neighbouring ones can be drawn together.
static std::vector<engine::Mesh::Part> fieldsOf(const Welder& welder, std::vector<uint32_t>& indices) {
  constexpr float kField = 24;
  // false sorts before true, so the map's order alone puts the transparent fields last.
  std::map<std::tuple<bool, int, int>, std::vector<uint32_t>> fields;
  for (size_t i = 0; i + 2 < indices.size(); i += 3) {
    // The first corner chooses the field, and a triangle across a border goes there whole.
    const glm::vec3& position = welder.vertices[indices[i]].position;
    const bool isTransparent =
        std::any_of(&indices[i], &indices[i] + 3, [&](uint32_t corner) { return welder.vertices[corner].uv1.x > 0; });
    auto& field = fields[{isTransparent, static_cast<int>(std::floor(position.x / kField)),
                          static_cast<int>(std::floor(position.z / kField))}];
    field.insert(field.end(), {indices[i], indices[i + 1], indices[i + 2]});
  }
  std::vector<engine::Mesh::Part> parts;
  // The fields hold copies of the indices, so the list can be refilled in the new order. Vertices
  // stay where they are.
  indices.clear();
  for (const auto& [key, field] : fields) {
    parts.push_back({static_cast<uint32_t>(indices.size()), static_cast<uint32_t>(field.size())});
    indices.insert(indices.end(), field.begin(), field.end());
  }
  return parts;
}

std::shared_ptr<engine::Mesh> toMesh(const Shape& shape, const Shape& far, const std::string& name) {
  // Both forms share one vertex list, so the reserve must cover the corners of both.
  Welder welder(shape.corners.size() + far.corners.size());
  engine::Mesh::Part body, yard;
  body.count = welder.add(shape, Welder::Part::Body);
  yard.first = body.count;
  yard.count = welder.add(shape, Welder::Part::Yard);
  // A far form is only worth storing if it has fewer corners; otherwise the far ranges keep their
  // defaults.
  if (far.corners.size() < shape.corners.size()) {
    body.farFirst = static_cast<uint32_t>(welder.indices.size());
    body.farCount = welder.add(far, Welder::Part::Body);
    yard.farFirst = static_cast<uint32_t>(welder.indices.size());
    yard.farCount = welder.add(far, Welder::Part::Yard);
  }
  auto mesh = std::make_shared<engine::Mesh>();
  mesh->name = name;
  std::vector<engine::Mesh::Part> parts = {body};
  if (yard.count) parts.push_back(yard);
  const auto [left, right] =
      std::minmax_element(welder.vertices.begin(), welder.vertices.end(),
                          [](const auto& a, const auto& b) { return a.position.x < b.position.x; });
  // Splitting builds new parts with only a first index and a count, so it is limited to meshes
  // with neither yard nor far form. For an empty list both iterators are the end, hence the check
  // before they are read. Only the width along x counts.
  if (parts.size() == 1 && !body.farCount && !welder.vertices.empty() && right->position.x - left->position.x > 60)
    parts = fieldsOf(welder, welder.indices);
  // Moves the lists out, so the welder must not be used after this.
  mesh->assign(std::move(welder.vertices), std::move(welder.indices), std::move(parts));
  return mesh;
}

}  // namespace content
