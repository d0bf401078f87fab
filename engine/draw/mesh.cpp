/*
 * Stores triangle meshes, derives from them what drawing needs, and converts them to and from a
 * compact binary file. Content enters through Mesh::assign, which checks it, joins the parts into
 * a whole, counts the opaque indices and then has markChanged renew the version and bounds.
 * readMesh and the two built-in shapes go through assign as well, so their meshes meet the same
 * rules.
 */
#include "engine/draw/mesh.h"

#include <cmath>
#include <cstring>
#include <glm/geometric.hpp>
#include <numeric>

#include "base/error/error.h"

namespace engine {

PackedNormal::PackedNormal(const glm::vec3& n) {
  const float length = glm::length(n);
  // A zero vector has no direction and becomes straight up, which avoids a division by zero. A
  // component of 0.6 is stored as 76.
  const glm::vec3 unit = length > 0 ? n / length : glm::vec3(0, 1, 0);
  x = static_cast<int8_t>(std::lround(unit.x * 127));
  y = static_cast<int8_t>(std::lround(unit.y * 127));
  z = static_cast<int8_t>(std::lround(unit.z * 127));
}

void Mesh::assign(std::vector<Vertex> vertices, std::vector<uint32_t> indices, std::vector<Part> parts) {
  // All checks run before the first member changes, so a throw leaves the old content intact.
  for (const uint32_t index : indices) {
    if (index >= vertices.size()) throw base::OutOfRange("mesh " + name + " has an index beyond its vertices");
  }
  for (const Part& part : parts) {
    // Widening to size_t keeps the sum from wrapping where that type has 64 bits: in 32 bits,
    // first 4294967295 with count 2 would give 1 and pass.
    if (size_t{part.first} + part.count > indices.size() || size_t{part.farFirst} + part.farCount > indices.size())
      throw base::OutOfRange("mesh " + name + " has a part beyond its indices");
  }
  vertices_ = std::move(vertices);
  indices_ = std::move(indices);
  parts_ = std::move(parts);
  if (parts_.empty()) parts_.push_back({0, static_cast<uint32_t>(indices_.size())});
  whole_ = parts_.front();
  for (size_t i = 1; i < parts_.size(); ++i) {
    const Part& next = parts_[i];
    const bool follows = whole_.first + whole_.count == next.first;
    const bool farFollows = whole_.farCount && next.farCount && whole_.farFirst + whole_.farCount == next.farFirst;
    // A gap between parts cannot be drawn as one range, so the whole becomes empty and the
    // renderer adds the parts singly.
    if (!follows) {
      whole_ = {};
      break;
    }
    whole_.count += next.count;
    // Parts {0, 6} and {6, 12} join to {0, 18}. One part without a simplified form, or with one
    // out of line, leaves the whole without it, because farCount stays 0 from then on.
    whole_.farCount = farFollows ? whole_.farCount + next.farCount : 0;
  }
  solids_.clear();
  const auto solid = [this](uint32_t first, uint32_t count) {
    const auto from = indices_.begin() + first;
    const auto firstTransparent =
        std::find_if(from, from + count, [this](uint32_t corner) { return vertices_[corner].uv1.x > 0; });
    // Rounds down to a triangle's start: if the first transparent corner is at offset 7, the
    // triangle 6 to 8 is transparent and 6 indices are solid. Without such a corner the full range
    // counts.
    return static_cast<uint32_t>(firstTransparent - from) / 3 * 3;
  };
  const auto add = [&](const Part& part) {
    solids_.push_back({solid(part.first, part.count), solid(part.farFirst, part.farCount)});
  };
  std::ranges::for_each(parts_, add);
  // The whole must come last, since solidIndexCount takes the final entry for it.
  add(whole_);
  markChanged();
}

const Mesh::Part& Mesh::part(uint16_t number) const {
  static const Part none;
  return number == kWhole ? whole_ : number < parts_.size() ? parts_[number] : none;
}

uint32_t Mesh::solidIndexCount(uint16_t number, MeshForm form) const {
  if (solids_.empty()) return 0;
  // kWhole is 65535, normally beyond the number of parts, and so picks the last entry.
  const Solid& solid = number < parts_.size() ? solids_[number] : solids_.back();
  return form == MeshForm::Simplified ? solid.far : solid.near;
}

void Mesh::markChanged() {
  // Raised on each change, even to an empty mesh, so that data kept for an older version can be
  // recognised.
  ++version_;
  bounds_ = {};
  partBounds_.clear();
  if (vertices_.empty()) return;
  const auto widen = [](Bounds& bounds, const glm::vec3& position) {
    bounds.low = glm::min(bounds.low, position);
    bounds.high = glm::max(bounds.high, position);
  };
  // Starts at a real vertex, as the default zero bounds would pull the origin into the box.
  bounds_ = {vertices_[0].position, vertices_[0].position};
  for (const Vertex& v : vertices_) widen(bounds_, v.position);
  // For a single part, bounds(part) falls back to the bounds of the mesh.
  if (parts_.size() < 2) return;
  for (const Part& part : parts_) {
    // Begins as a copy of the mesh's bounds, which a part without indices keeps.
    Bounds& bounds = partBounds_.emplace_back(bounds_);
    if (!part.count) continue;
    bounds.low = bounds.high = vertices_[indices_[part.first]].position;
    for (uint32_t i = 0; i < part.count; ++i) widen(bounds, vertices_[indices_[part.first + i]].position);
  }
}

namespace {
constexpr std::string_view kFileMark = "MSH3", kOlderFileMark = "MSH2";

struct MeshHeader {
  char mark[4] = {};
  uint32_t vertices = 0, indices = 0, parts = 0;
};

using Words = std::vector<uint32_t>;
// 36 bytes make 9 words.
constexpr size_t kWordsOfVertex = sizeof(Vertex) / 4;

// Vertices compress much better when they are stored column by column.
Words transposed(const Words& words, size_t rows) {
  // Two rows abc and def become ad, be, cf. A second call with the former column count as rows
  // restores the order, which is how readMesh undoes it.
  Words result;
  result.reserve(words.size());
  const size_t columns = rows ? words.size() / rows : 0;
  for (size_t column = 0; column < columns; ++column) {
    for (size_t row = 0; row < rows; ++row) result.push_back(words[row * columns + column]);
  }
  return result;
}
}  // namespace

std::string writeMesh(const Mesh& mesh) {
  MeshHeader header;
  kFileMark.copy(header.mark, sizeof header.mark);
  header.vertices = static_cast<uint32_t>(mesh.vertices().size());
  header.indices = static_cast<uint32_t>(mesh.indices().size());
  header.parts = static_cast<uint32_t>(mesh.parts().size());
  std::string bytes(reinterpret_cast<const char*>(&header), sizeof header);
  const auto append = [&bytes](const auto& list) {
    bytes.append(reinterpret_cast<const char*>(list.data()), list.size() * sizeof list[0]);
  };
  Words vertices(mesh.vertices().size() * kWordsOfVertex), steps(mesh.indices().size());
  if (!vertices.empty()) std::memcpy(vertices.data(), mesh.vertices().data(), vertices.size() * 4);
  // Stores each index as the step from the one before: 5, 6, 4 becomes 5, 1, 4294967294. The
  // unsigned wrap is harmless, as the running sum in readMesh wraps back.
  std::adjacent_difference(mesh.indices().begin(), mesh.indices().end(), steps.begin());
  // The order parts, vertices, indices has to match the calls of take in readMesh.
  append(mesh.parts());
  append(transposed(vertices, header.vertices));
  append(steps);
  return bytes;
}

std::shared_ptr<Mesh> readMesh(std::string_view bytes) {
  const bool isInRows = bytes.starts_with(kOlderFileMark);  // from an older release
  MeshHeader header;
  if (bytes.size() < sizeof header || (!isInRows && !bytes.starts_with(kFileMark)))
    throw base::BadFormat("this is not a mesh file");
  std::memcpy(&header, bytes.data(), sizeof header);
  // Computed in 64 bits so that large counts in the header cannot wrap. The exact match with the
  // file's length comes before the lists are allocated, so a false count cannot demand more memory
  // than the file justifies.
  const uint64_t size = sizeof header + uint64_t{header.parts} * sizeof(Mesh::Part) +
                        uint64_t{header.vertices} * sizeof(Vertex) + uint64_t{header.indices} * 4;
  if (size != bytes.size()) throw base::BadFormat("the mesh file is cut off or too long");
  const char* from = bytes.data() + sizeof header;
  const auto take = [&from]<class T>(std::vector<T>& list, size_t count) {
    list.resize(count);
    // Copied because the bytes in the view need not be aligned for T.
    if (count) std::memcpy(static_cast<void*>(list.data()), from, count * sizeof(T));
    from += count * sizeof(T);
  };
  std::vector<Mesh::Part> parts;
  std::vector<Vertex> vertices(header.vertices);
  Words words, indices;
  take(parts, header.parts);
  take(words, header.vertices * kWordsOfVertex);
  take(indices, header.indices);
  // The older form has whole vertices and plain indices, so neither step is undone for it.
  if (!isInRows) {
    words = transposed(words, kWordsOfVertex);
    std::partial_sum(indices.begin(), indices.end(), indices.begin());
  }
  if (!words.empty()) std::memcpy(static_cast<void*>(vertices.data()), words.data(), words.size() * 4);
  auto mesh = std::make_shared<Mesh>();
  try {
    mesh->assign(std::move(vertices), std::move(indices), std::move(parts));
  } catch (const base::OutOfRange& error) {
    // Bad indices and parts surface as the same error type as the other format faults.
    throw base::BadFormat(error.message());
  }
  return mesh;
}

const std::shared_ptr<Mesh>& missingMesh() {
  static const std::shared_ptr<Mesh> mesh = [] {
    std::vector<Vertex> vertices;
    std::vector<uint32_t> indices;
    for (int face = 0; face < 6; ++face) {
      const int axis = face / 2;
      const float side = face % 2 ? 1.0f : -1.0f;
      // Each face gets its own four vertices, since corners shared between faces could not have
      // flat normals: 24 vertices and 36 indices in all.
      const auto first = static_cast<uint32_t>(vertices.size());
      for (int corner = 0; corner < 4; ++corner) {
        const float u = corner == 0 || corner == 3 ? -1.0f : 1.0f, v = corner < 2 ? -1.0f : 1.0f;
        glm::vec3 p(0), n(0);
        p[axis] = side;
        n[axis] = side;
        // Multiplying by the side mirrors opposite faces, so both run clockwise when seen from
        // outside.
        p[(axis + 1) % 3] = u * side;
        p[(axis + 2) % 3] = v;
        Vertex vertex;
        // Halved and raised, the box spans 0 to 1 in y and stands on its origin.
        vertex.position = p * 0.5f + glm::vec3(0, 0.5f, 0);
        vertex.normal = PackedNormal(n);
        vertex.color = {255, 0, 255, 255};
        vertices.push_back(vertex);
      }
      for (const uint32_t i : {0u, 1u, 2u, 0u, 2u, 3u}) indices.push_back(first + i);
    }
    auto result = std::make_shared<Mesh>();
    result->name = "Missing";
    result->assign(std::move(vertices), std::move(indices));
    return result;
  }();
  return mesh;
}

const std::shared_ptr<Mesh>& quadMesh() {
  static const std::shared_ptr<Mesh> mesh = [] {
    std::vector<Vertex> vertices(4);
    // Going up the left side first makes both triangles clockwise for a viewer on the -z side.
    const glm::vec2 corners[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
    for (int i = 0; i < 4; ++i) {
      vertices[i].position = glm::vec3(corners[i] - 0.5f, 0);
      vertices[i].normal = PackedNormal(glm::vec3(0, 0, -1));
      vertices[i].uv = corners[i];
    }
    auto result = std::make_shared<Mesh>();
    result->name = "Quad";
    result->assign(std::move(vertices), {0, 1, 2, 0, 2, 3});
    return result;
  }();
  return mesh;
}

}  // namespace engine
