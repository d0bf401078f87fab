// Triangles as plain data. A front face runs clockwise as seen from outside, in left-handed space with y up.
#pragma once

#include <algorithm>
#include <cstdint>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/draw/geometry_hashes.h"
#include "engine/draw/texture.h"
#include "engine/motion/color.h"

namespace engine {

// A direction in three signed bytes: enough for shading, a third of the floats.
struct PackedNormal {
  int8_t x = 0, y = 127, z = 0, unused = 0;
  PackedNormal() = default;
  explicit PackedNormal(const glm::vec3& n);
  glm::vec3 unpacked() const { return glm::vec3(x, y, z) / 127.0f; }
  friend bool operator==(const PackedNormal&, const PackedNormal&) = default;
};

// One layout for everything that is drawn. Interface and pictures read uv as texture coordinates. Models read colour as
// paint with the baked light of corners in alpha, and
//   uv.x   which palette colour replaces the paint (1 to 8; 0: none), uv.y how much the paint glows,
//   uv1.x  transparency, uv1.y how much darker than its colour.
struct Vertex {
  glm::vec3 position{0};
  PackedNormal normal;
  Color32 color;
  glm::vec2 uv{0};
  glm::vec2 uv1{0};
  friend bool operator==(const Vertex&, const Vertex&) = default;
};
static_assert(sizeof(Vertex) == 36);

struct Bounds {
  glm::vec3 low{0}, high{0};
  glm::vec3 centre() const { return (low + high) * 0.5f; }
  glm::vec3 half() const { return (high - low) * 0.5f; }
};

class Mesh {
 public:
  std::string name;

  // Parts are ranges of indices; a renderer has one material slot for each.
  struct Part {
    uint32_t first = 0, count = 0;
    uint32_t farFirst = 0, farCount = 0;  // a simplified form for small sizes on the screen; empty: the same
  };
  const std::vector<Vertex>& vertices() const { return vertices_; }
  const std::vector<uint32_t>& indices() const { return indices_; }
  const std::vector<Part>& parts() const { return parts_; }
  // `part` returns one part, or with kWhole all of them if they are contiguous; empty if there is no such part.
  static constexpr uint16_t kWhole = 0xffff;
  const Part& part(uint16_t number) const;
  // How many indices of a part come before the first transparent triangle.
  uint32_t solidIndexCount(uint16_t part, MeshForm form = MeshForm::Full) const;
  const Bounds& bounds() const { return bounds_; }
  const Bounds& bounds(uint16_t part) const { return part < partBounds_.size() ? partBounds_[part] : bounds_; }
  // So large that it is rarely all visible: its parts are culled one by one.
  bool isLandscape() const { return parts_.size() > 2 && std::max(bounds_.half().x, bounds_.half().z) > 20; }
  bool empty() const { return indices_.empty(); }

  // Replaces the content; without parts it is a single one. Throws OutOfRange for an invalid index.
  void assign(std::vector<Vertex> vertices, std::vector<uint32_t> indices, std::vector<Part> parts = {});
  // Edits vertices in place: colours, positions. The function gets the whole list and must not change its length.
  template <class F>
  void edit(F&& change) {
    change(vertices_);
    markChanged();
  }

  uint64_t id() const { return id_; }
  uint32_t version() const { return version_; }

 private:
  friend const GeometryHashes& geometryHashesOf(const Mesh& mesh);
  void markChanged();

  std::vector<Vertex> vertices_;
  std::vector<uint32_t> indices_;
  std::vector<Part> parts_;
  Part whole_;
  struct Solid {
    uint32_t near = 0, far = 0;
  };
  std::vector<Solid> solids_;  // of each part, then of the whole
  Bounds bounds_;
  std::vector<Bounds> partBounds_;  // empty for a single part
  DrawId id_;
  uint32_t version_ = 0;
  mutable uint32_t hashedVersion_ = 0;
  mutable GeometryHashes hashes_;  // of that version
};

// A file of a mesh: small, and read without parsing.
std::string writeMesh(const Mesh& mesh);
std::shared_ptr<Mesh> readMesh(std::string_view bytes);  // throws BadFormat

// Shown in place of a missing model: a magenta box, one wide.
const std::shared_ptr<Mesh>& missingMesh();
const std::shared_ptr<Mesh>& quadMesh();  // from -0.5 to 0.5 in x and y, facing -z, uv from 0 to 1

}  // namespace engine
