#include "engine/draw/queue.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <unordered_map>
#include <glm/geometric.hpp>

#include "engine/draw/quality.h"

namespace engine {

namespace {

const PropertyId kColor = propertyId("_Color"), kOverride = propertyId("_OverrideStrength"),
                 kFade = propertyId("_Fade"), kBare = propertyId("_Bare"),
                 kFlash = propertyId("_FlashProperties"), kSetA = propertyId("_ColorSetA"),
                 kSetB = propertyId("_ColorSetB"), kClip = propertyId("_ClipRect"), kRows = propertyId("_Rows"),
                 kGridFade = propertyId("_GridFade"), kBend = propertyId("_Bend");

uint32_t packed(const float* part, int stride) {
  uint32_t out = 0;
  for (int i = 0; i < 4; ++i) {
    out |= static_cast<uint32_t>(std::clamp(part[i * stride], 0.0f, 1.0f) * 255 + 0.5f) << (8 * i);
  }
  return out;
}

// A matrix of zeros and ones, row by row.
float bits(const float* matrix) {
  int out = 0;
  for (int row = 0; row < 4; ++row) {
    for (int column = 0; column < 4; ++column) out |= (matrix[column * 4 + row] > 0.5f) << (row * 4 + column);
  }
  return static_cast<float>(out);
}

// Names that no shader reads for single objects are ignored: game code writes some for every building.
void read(const ValueBlock& block, Instance& to) {
  for (const ValueBlock::Entry& e : block.entries()) {
    if (e.kind == ValueKind::Texture) continue;
    const float* data = block.data(e);
    const auto vector = [&](glm::vec4& v) {
      if (e.size >= 4) std::memcpy(&v[0], data, sizeof v);
    };
    if (e.id == kColor)
      vector(to.color);
    else if (e.id == kOverride)
      to.amounts[0] = data[0];
    else if (e.id == kFade)
      to.amounts[1] = data[0];
    else if (e.id == kBare)
      to.amounts[2] = data[0];
    else if (e.id == kFlash)
      vector(to.flash);
    else if (e.id == kClip)
      vector(to.clip);
    else if (e.id == kGridFade)
      to.more[1] = data[0];
    else if (e.id == kBend && e.size >= 4)
      to.more[3] = data[3];
    else if (e.kind != ValueKind::Matrix)
      continue;
    else if (e.id == kRows)
      to.more[0] = bits(data);
    else if (e.id == kSetA || e.id == kSetB) {
      const int first = e.id == kSetB ? 4 : 0;  // each colour is a row of the matrix
      for (int row = 0; row < 4; ++row) to.palette[first + row] = packed(data + row, 4);
    }
  }
}

void place(const glm::mat4& world, Instance& out) {
  for (int row = 0; row < 3; ++row) out.rows[row] = {world[0][row], world[1][row], world[2][row], world[3][row]};
}

void fill(const DrawItem& item, Instance& out) {
  place(item.world, out);
  out.amounts[1] = 1;  // not faded
  out.more[2] = item.mesh->bounds().high.y;
  if (!item.material->values.empty()) read(item.material->values, out);
  if (item.material->instancing) {
    if (item.rendererValues) read(*item.rendererValues, out);
    if (item.slotValues) read(*item.slotValues, out);
  }
  out.amounts[1] *= item.opacity;
  if (item.clip) out.clip = *item.clip;
}

// How large a thing is on the screen, in parts of half its height. `w` is the row of the view's matrix that gives the
// depth. Things without a simpler form are always large.
float sizeOnScreen(const DrawItem& item, const View& view, const glm::vec4& w) {
  const Mesh::Part& part = item.mesh->part(item.part);
  if (!part.farCount) return 1e9f;
  const glm::vec3 half = item.mesh->bounds().half();
  const float size = std::max({half.x, half.y, half.z}) * glm::length(glm::vec3(item.world[1])) * view.projection[1][1];
  return size / std::max(glm::dot(w, item.world[3]), 1e-3f);
}

// From the highest point of a thing along the light down to the ground: where its shadow ends.
glm::vec3 reachOfShadow(const DrawItem& item, const glm::vec3& toSun) {
  constexpr float kGround = -1;
  const glm::vec3 half = item.mesh->bounds().half(), centre = item.world * glm::vec4(item.mesh->bounds().centre(), 1);
  const float top = centre.y + std::abs(item.world[0].y) * half.x + std::abs(item.world[1].y) * half.y +
                    std::abs(item.world[2].y) * half.z;
  return toSun * (-std::max(0.0f, top - kGround) / std::max(toSun.y, 0.05f));
}

// Places, corners, and what shines or lets light through: all that a shadow depends on. Houses that differ only in their
// colours throw the same one, and are drawn together.
uint64_t formOf(const Mesh& mesh) {
  struct Known {
    uint32_t version = 0;
    uint64_t form = 0;
  };
  static std::unordered_map<uint64_t, Known> all;
  Known& known = all[mesh.id()];
  if (known.version == mesh.version()) return known.form;
  uint64_t sum = 14695981039346656037ull;
  const auto add = [&sum](float value) {
    uint32_t bits;
    std::memcpy(&bits, &value, sizeof bits);
    sum = (sum ^ bits) * 1099511628211ull;
  };
  for (const Vertex& v : mesh.vertices()) {
    add(v.position.x), add(v.position.y), add(v.position.z);
    add(v.uv.y >= 0.8f ? 1.0f : 0.0f), add(v.uv1.x);
  }
  for (const uint32_t index : mesh.indices()) sum = (sum ^ index) * 1099511628211ull;
  known = {mesh.version(), sum};
  return sum;
}

}  // namespace

void RenderQueue::plan(std::span<const DrawItem> items, const View& view, const glm::mat4& viewProjection,
                       Purpose purpose, std::vector<Batch>& batches, std::vector<Instance>& instances) {
  constexpr float kSmallShadow = 0.12f;  // of half the picture's height
  const float small = graphicsQuality().simpleBelow;
  const glm::mat4 screen = view.projection * view.view;
  const glm::vec4 w(screen[0][3], screen[1][3], screen[2][3], screen[3][3]);
  const Frustum frustum(viewProjection), picture(screen);
  // A shadow map is seen along the light.
  const glm::vec3 toSun =
      -glm::normalize(glm::vec3(viewProjection[0][2], viewProjection[1][2], viewProjection[2][2]));
  // Seen from above, many houses of a kind lie around the size at which their simpler form will do. They go together then,
  // in one call instead of two.
  constexpr float kAround = 1.5f;
  const float limit = purpose == Purpose::Shadows ? std::max(small, kSmallShadow) : small;
  std::unordered_map<uint64_t, float> largest;
  const auto isFar = [&](const DrawItem& item, uint64_t mesh) {
    const float size = sizeOnScreen(item, view, w);
    if (size < limit / kAround || size >= limit * kAround) return size < limit;
    return largest[mesh] < limit * kAround;
  };
  keys_.clear();
  for (const DrawItem& item : items) {
    if (!item.mesh || !item.mesh->part(item.part).farCount || !frustum.sees(item.mesh->bounds(item.part), item.world)) continue;
    float& most = largest[purpose == Purpose::Shadows ? formOf(*item.mesh) : item.mesh->id()];
    most = std::max(most, sizeOnScreen(item, view, w));
  }
  for (size_t i = 0; i < items.size(); ++i) {
    const DrawItem& item = items[i];
    if (!(view.layers >> item.layer & 1) || !item.mesh || !item.material) continue;
    const Shader& shader = item.material->shader();
    if (purpose == Purpose::Shadows && !(shader.shadows && item.throwsShadow)) continue;
    if (!item.mesh->part(item.part).count || !frustum.sees(item.mesh->bounds(item.part), item.world)) continue;
    if (purpose == Purpose::Shadows &&
        !picture.sees(item.mesh->bounds(item.part), item.world, reachOfShadow(item, toSun)))
      continue;
    // Things with a fade are mixed with what stands behind them, so they come later and from far to near.
    const bool faded = item.material->looks() & 2;
    Stage stage = faded && shader.stage == Stage::Solid ? Stage::Mixed : shader.stage;
    if (item.material->looks() & 1) stage = Stage::Overlay;  // a model among panels keeps its place there
    const auto order = static_cast<uint64_t>(static_cast<uint32_t>(item.order) ^ 0x80000000u);
    const uint64_t mesh = purpose == Purpose::Shadows ? formOf(*item.mesh) : item.mesh->id();
    const bool far = isFar(item, mesh);
    uint64_t group = mesh << 8 ^ static_cast<uint64_t>(item.part) << 1 ^ far;
    if (purpose == Purpose::Picture) group ^= item.material->id() << 32;
    if (stage == Stage::Overlay) group = i;
    if (stage == Stage::Mixed) {
      const glm::vec4 at = viewProjection * item.world[3];
      const float distance = std::max(0.0f, at.w);
      uint32_t bits;
      std::memcpy(&bits, &distance, sizeof bits);
      group = static_cast<uint64_t>(~bits) << 32 | i;
    }
    // Small things stand on large ones, and the soft shade around their feet must find the ground already drawn.
    uint64_t small = 0;
    if (stage <= Stage::Solid && purpose == Purpose::Picture) {
      const glm::vec3 half = item.mesh->bounds().half();
      const float area = half.x * half.z;
      uint32_t bits;
      std::memcpy(&bits, &area, sizeof bits);
      small = ~bits >> 8 & 0xffffff;
    }
    const uint64_t place = purpose == Purpose::Shadows ? 0 : order << 24 | small;
    const uint64_t turn = purpose == Purpose::Shadows ? 0 : static_cast<uint64_t>(stage) << 56 | place;
    keys_.push_back({turn, group, static_cast<uint32_t>(i), far});
  }
  std::sort(keys_.begin(), keys_.end(), [](const Key& a, const Key& b) {
    // Without branches: nothing about the order can be foreseen.
    return (a.order < b.order) |
           ((a.order == b.order) & ((a.group < b.group) | ((a.group == b.group) & (a.item < b.item))));
  });

  const size_t firstBatch = batches.size();
  const DrawItem* last = nullptr;
  const DrawItem* lastSolid = nullptr;
  bool lastAlone = false, lastFar = false;
  for (const Key& key : keys_) {
    const DrawItem& item = items[key.item];
    const bool alone = item.material->shader().single && (item.rendererValues || item.slotValues);
    Instance& instance = instances.emplace_back();
    if (purpose == Purpose::Picture) {
      fill(item, instance);
    } else {
      place(item.world, instance);
    }
    const bool sameMesh = last && (last->mesh == item.mesh ||
                                   (purpose == Purpose::Shadows && formOf(*last->mesh) == formOf(*item.mesh)));
    const bool same = sameMesh && last->part == item.part && lastFar == key.far &&
                      (purpose == Purpose::Shadows || (last->order == item.order && last->material == item.material));
    if (same && !alone && !lastAlone) {
      ++batches.back().count;
    } else {
      const Mesh::Part& part = item.mesh->part(item.part);
      Batch batch{&item, static_cast<uint32_t>(instances.size() - 1), 1};
      batch.from = key.far ? part.farFirst : part.first;
      batch.size = key.far ? part.farCount : part.count;
      batch.far = key.far;
      if (item.material->looks() & 1 && purpose == Purpose::Picture) {  // a model among panels
        batch.clearDepth = !lastSolid || lastSolid->order != item.order;
        lastSolid = &item;
      }
      batches.push_back(batch);
    }
    last = &item;
    lastAlone = alone;
    lastFar = key.far;
  }
  if (purpose == Purpose::Picture) solidFirst(batches, firstBatch);
}

// Solid things hide what is behind them before it costs anything: first the houses, then the ground they stand on. What
// shows something through keeps its order behind them.
void RenderQueue::solidFirst(std::vector<Batch>& batches, size_t first) {
  ordered_.clear();
  for (size_t i = batches.size(); i-- > first;) {
    Batch& batch = batches[i];
    const Material& material = *batch.item->material;
    if (!material.shader().solidFirst || material.looks() & 3) continue;  // among panels, or fading
    if (batch.far) continue;  // what is small hides too little for a call of its own
    Batch solid = batch;
    solid.size = batch.item->mesh->solid(batch.item->part, batch.far);
    solid.solid = true;
    if (solid.size) ordered_.push_back(solid);
    batch.from += solid.size;
    batch.size -= solid.size;
  }
  std::copy_if(batches.begin() + static_cast<std::ptrdiff_t>(first), batches.end(), std::back_inserter(ordered_),
               [](const Batch& batch) { return batch.size > 0; });
  batches.resize(first);
  batches.insert(batches.end(), ordered_.begin(), ordered_.end());
}

}  // namespace engine
