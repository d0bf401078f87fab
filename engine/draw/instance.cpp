/*
 * Fills the record of one drawn object from its DrawItem: the world matrix plus values that are
 * looked up by name. Defaults are written first, then up to three value blocks are copied over
 * them in the order material, renderer, slot, so a later block wins. Opacity and the item's clip
 * come last because the blocks can write those same fields.
 */
#include <algorithm>
#include <cstring>

#include "engine/draw/queue.h"

namespace engine {

namespace {

const PropertyId kColor = propertyId("_Color"), kOverride = propertyId("_OverrideStrength"),
                 kFade = propertyId("_Fade"), kBare = propertyId("_Bare"), kFlash = propertyId("_FlashProperties"),
                 kSetA = propertyId("_ColorSetA"), kSetB = propertyId("_ColorSetB"), kClip = propertyId("_ClipRect"),
                 kRows = propertyId("_Rows"), kGridFade = propertyId("_GridFade"), kBend = propertyId("_Bend"),
                 kIndex = propertyId("_Index"), kGate = propertyId("_Gate");

uint32_t packBytes(const float* part, int stride) {
  uint32_t out = 0;
  for (int i = 0; i < 4; ++i) {
    // The added 0.5 rounds to the nearest step, so 0.5 becomes 128. The first value lands in the
    // lowest byte.
    out |= static_cast<uint32_t>(std::clamp(part[i * stride], 0.0f, 1.0f) * 255 + 0.5f) << (8 * i);
  }
  return out;
}

// Packs a matrix of zeros and ones into bits, row by row.
float packBits(const float* matrix) {
  int out = 0;
  for (int row = 0; row < 4; ++row) {
    // Row 1, column 2 becomes bit 6. All 16 bits give at most 65535, which a float holds exactly.
    for (int column = 0; column < 4; ++column) out |= (matrix[column * 4 + row] > 0.5f) << (row * 4 + column);
  }
  return static_cast<float>(out);
}

// Names that no shader reads for single objects are ignored: game code writes some for every building.
void copyValues(const ValueBlock& block, Instance& to) {
  for (const ValueBlock::Entry& e : block.entries()) {
    const float* data = block.data(e);
    const auto vector = [&](glm::vec4& v) {
      if (e.size >= 4) std::memcpy(&v[0], data, sizeof v);
    };
    // _Index and _Rows both write more[0], so the later entry in a block wins.
    if (e.id == kColor)
      vector(to.color);
    else if (e.id == kOverride)
      to.amounts[0] = data[0];
    else if (e.id == kFade)
      to.amounts[1] = data[0];
    else if (e.id == kBare)
      to.amounts[2] = data[0];
    else if (e.id == kGate)
      to.amounts[3] = data[0];
    else if (e.id == kFlash)
      vector(to.flash);
    else if (e.id == kClip)
      vector(to.clip);
    else if (e.id == kIndex)
      to.more[0] = data[0];
    else if (e.id == kGridFade)
      to.more[1] = data[0];
    else if (e.id == kBend && e.size >= 4)
      to.more[3] = data[3];
    else if (e.kind != ValueKind::Matrix)
      continue;
    else if (e.id == kRows)
      to.more[0] = packBits(data);
    else if (e.id == kSetA || e.id == kSetB) {
      // Set A fills palette entries 0 to 3, set B 4 to 7. Columns lie together in memory, so a
      // stride of 4 walks along a row.
      const int first = e.id == kSetB ? 4 : 0;  // each colour is a row of the matrix
      for (int row = 0; row < 4; ++row) to.palette[first + row] = packBytes(data + row, 4);
    }
  }
}

}  // namespace

void Instance::place(const glm::mat4& world) {
  // glm indexes the column first. The fourth row is dropped, which loses nothing for an affine
  // matrix.
  for (int row = 0; row < 3; ++row) rows[row] = {world[0][row], world[1][row], world[2][row], world[3][row]};
}

void Instance::read(const DrawItem& item) {
  place(item.world);
  amounts[1] = 1;  // not faded
  more[2] = item.mesh->bounds().high.y;
  if (!item.material->values.empty()) copyValues(item.material->values, *this);
  if (item.material->instancing) {
    if (item.rendererValues) copyValues(*item.rendererValues, *this);
    if (item.slotValues) copyValues(*item.slotValues, *this);
  }
  // Multiplied so that both count: a _Fade of 0.5 at opacity 0.5 gives 0.25.
  amounts[1] *= item.opacity;
  if (item.clip) clip = *item.clip;
}

}  // namespace engine
