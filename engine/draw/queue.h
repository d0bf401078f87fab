// Turns everything that could be drawn into a few large calls: selects what a view sees, sorts it, and combines items
// with the same mesh and material into one call. Uses no graphics library, so its decisions can be tested.
#pragma once

#include <cstdint>
#include <glm/mat4x4.hpp>
#include <span>
#include <vector>

#include "engine/draw/material.h"
#include "engine/draw/mesh.h"
#include "engine/draw/view.h"

namespace engine {

// One part of a mesh with one material. Its pointers must stay valid until the frame is drawn.
struct DrawItem {
  const Mesh* mesh = nullptr;
  const Material* material = nullptr;
  glm::mat4 world{1};
  const ValueBlock* rendererValues = nullptr;
  const ValueBlock* slotValues = nullptr;  // take precedence over rendererValues
  uint16_t part = Mesh::kWhole;
  uint8_t layer = 0;
  bool throwsShadow = true;
  int32_t order = 0;                // lower is drawn earlier within its pass
  float opacity = 1;                // of models whose material can fade
  const glm::vec4* clip = nullptr;  // clipping rectangle in the world: left, bottom, right, top
};

// The values of one copy of a mesh, in the layout that the shaders read.
struct Instance {
  void read(const DrawItem& item);
  void place(const glm::mat4& world);  // sets only the position: enough for shadows

  glm::vec4 rows[3];                         // of the world matrix
  glm::vec4 color{1};                        // _Color
  glm::vec4 amounts{0};                      // _OverrideStrength, _Fade, _Bare, _Gate
  glm::vec4 flash{0};                        // _FlashProperties
  uint32_t palette[8] = {};                  // _ColorSetA and _ColorSetB, a colour each
  glm::vec4 clip{-1e9f, -1e9f, 1e9f, 1e9f};  // _ClipRect: left, bottom, right, top in the world
  glm::vec4 more{0};  // _Rows as 16 bits or _Index, _GridFade, height of the mesh, amount of _Bend
};

struct Batch {
  const DrawItem* item = nullptr;  // the first one; mesh, part and material are the same for all
  uint32_t firstInstance = 0, instanceCount = 0;
  uint32_t firstIndex = 0, indexCount = 0;  // of the mesh
  bool far = false;                         // uses the simplified form
  bool solid = false;                       // fully opaque
  bool clearDepth = false;                  // clear the depth first: a solid model in a panel starts from empty depth
};

class RenderQueue {
 public:
  // Fills `batches` and adds to `instances`. For shadows it takes only what casts them.
  enum class Purpose { Picture, Shadows };
  void plan(std::span<const DrawItem> items, const View& view, const glm::mat4& viewProjection, Purpose purpose,
            std::vector<Batch>& batches, std::vector<Instance>& instances);

 private:
  struct Key {
    uint64_t order, group;
    uint32_t item;
    bool isFar;
  };
  // Selects the visible items and sorts them into `keys_`.
  void selectVisible(std::span<const DrawItem> items, const View& view, const glm::mat4& viewProjection,
                     Purpose purpose);
  void moveSolidPartsFirst(std::vector<Batch>& batches, size_t first);
  std::vector<Key> keys_;
  std::vector<Batch> ordered_;
};

}  // namespace engine
