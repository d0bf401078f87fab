// From "all that could be drawn" to few, large draw calls: picks what a view sees, puts it in order and packs what the
// same mesh and material have in common into one call. Knows no graphics library, so its decisions can be tested.
#pragma once

#include <cstdint>
#include <glm/mat4x4.hpp>
#include <span>
#include <vector>

#include "engine/draw/material.h"
#include "engine/draw/mesh.h"
#include "engine/draw/view.h"

namespace engine {

// One part of a mesh with one material. Whoever adds it keeps everything it points to until the frame is drawn.
struct DrawItem {
  const Mesh* mesh = nullptr;
  const Material* material = nullptr;
  glm::mat4 world{1};
  const ValueBlock* rendererValues = nullptr;
  const ValueBlock* slotValues = nullptr;  // these win
  uint16_t part = Mesh::kWhole;
  uint8_t layer = 0;
  bool throwsShadow = true;
  int32_t order = 0;                // lower is drawn earlier within its stage
  float opacity = 1;                // of models whose material can fade
  const glm::vec4* clip = nullptr;  // cuts it off in the world: left, bottom, right, top
};

// What one copy of a mesh has of its own; read by the shaders as it stands.
struct Instance {
  void read(const DrawItem& item);
  void place(const glm::mat4& world);  // enough for its shadow

  glm::vec4 rows[3];                         // of the world matrix
  glm::vec4 color{1};                        // _Color
  glm::vec4 amounts{0};                      // _OverrideStrength, _Fade, _Bare
  glm::vec4 flash{0};                        // _FlashProperties
  uint32_t palette[8] = {};                  // _ColorSetA and _ColorSetB, a colour each
  glm::vec4 clip{-1e9f, -1e9f, 1e9f, 1e9f};  // _ClipRect: left, bottom, right, top in the world
  glm::vec4 more{0};  // _Rows as 16 bits or _Index, _GridFade, height of the mesh, amount of _Bend
};

struct Batch {
  const DrawItem* item = nullptr;  // the first one; mesh, part and material are the same for all
  uint32_t first = 0, count = 0;   // instances
  uint32_t from = 0, size = 0;     // indices of the mesh
  bool far = false;                // small enough for the simpler form
  bool solid = false;              // nothing behind it shows
  bool clearDepth = false;         // a solid model between panels has a depth of its own
};

class RenderQueue {
 public:
  // Fills `batches` and adds to `instances`. For shadows only what throws them counts.
  enum class Purpose { Picture, Shadows };
  void plan(std::span<const DrawItem> items, const View& view, const glm::mat4& viewProjection, Purpose purpose,
            std::vector<Batch>& batches, std::vector<Instance>& instances);

 private:
  struct Key {
    uint64_t order, group;
    uint32_t item;
    bool far;
  };
  // What is to be drawn, sorted into `keys_`.
  void choose(std::span<const DrawItem> items, const View& view, const glm::mat4& viewProjection, Purpose purpose);
  void solidFirst(std::vector<Batch>& batches, size_t first);
  std::vector<Key> keys_;
  std::vector<Batch> ordered_;
};

}  // namespace engine
