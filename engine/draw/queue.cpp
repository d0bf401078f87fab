#include "engine/draw/queue.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <glm/geometric.hpp>
#include <glm/mat4x4.hpp>
#include <numeric>
#include <span>
#include <unordered_map>
#include <vector>

#include "engine/draw/geometry_hashes.h"
#include "engine/draw/mesh.h"
#include "engine/draw/quality.h"

namespace engine {

namespace {

struct Silhouette {
  Silhouette(const Bounds& bounds, const glm::mat4& toScreen, uint64_t kind);
  bool touches(const Silhouette& other) const {
    return left < other.right && other.left < right && bottom < other.top && other.bottom < top;
  }
  float left, bottom, right, top;
  uint64_t kind;  // equal ones may go together
};

Silhouette::Silhouette(const Bounds& bounds, const glm::mat4& toScreen, uint64_t kind)
    : left(1e9f), bottom(1e9f), right(-1e9f), top(-1e9f), kind(kind) {
  const glm::vec3 centre = bounds.centre(), half = bounds.half();
  for (int corner = 0; corner < 8; ++corner) {
    const glm::vec3 side(corner & 1 ? 1 : -1, corner & 2 ? 1 : -1, corner & 4 ? 1 : -1);
    const glm::vec4 position = toScreen * glm::vec4(centre + half * side, 1);
    if (position.w <= 1e-3f) {  // part of it is behind the camera
      left = bottom = -1e9f;
      right = top = 1e9f;
      return;
    }
    left = std::min(left, position.x / position.w);
    right = std::max(right, position.x / position.w);
    bottom = std::min(bottom, position.y / position.w);
    top = std::max(top, position.y / position.w);
  }
}

// Transparent things are drawn from far to near, so that they blend with what is behind them. Things of a kind can
// still share a call if nothing drawn between them is covered by the later one: each joins the first call of its kind
// that comes after everything it covers, or begins a new one. Returns indices.
std::vector<uint32_t> drawingOrder(std::span<const Silhouette> fromFarToNear) {
  std::vector<uint32_t> call(fromFarToNear.size()), order(fromFarToNear.size());
  std::vector<uint64_t> kinds;  // one per call
  for (size_t i = 0; i < fromFarToNear.size(); ++i) {
    uint32_t earliest = 0;
    for (size_t behind = 0; behind < i; ++behind) {
      if (call[behind] > earliest && fromFarToNear[behind].touches(fromFarToNear[i])) earliest = call[behind];
    }
    const auto found = std::find(kinds.begin() + earliest, kinds.end(), fromFarToNear[i].kind);
    call[i] = static_cast<uint32_t>(found - kinds.begin());
    if (found == kinds.end()) kinds.push_back(fromFarToNear[i].kind);
  }
  std::iota(order.begin(), order.end(), 0u);
  std::stable_sort(order.begin(), order.end(), [&](uint32_t a, uint32_t b) { return call[a] < call[b]; });
  return order;
}

// An object's size on the screen, as a share of half its height. `w` is the row of the view's matrix that gives the
// depth. Objects without a simplified form always count as large.
float sizeOnScreen(const DrawItem& item, const View& view, const glm::vec4& w) {
  const Mesh::Part& part = item.mesh->part(item.part);
  if (!part.farCount) return 1e9f;
  const glm::vec3 half = item.mesh->bounds().half();
  const float size = std::max({half.x, half.y, half.z}) * glm::length(glm::vec3(item.world[1])) * view.projection[1][1];
  return size / std::max(glm::dot(w, item.world[3]), 1e-3f);
}

// From the highest point of a thing along the light down to the ground: where its shadow ends.
glm::vec3 reachOfShadow(const DrawItem& item, const glm::vec3& toSun) {
  constexpr float kGroundHeight = -0.3f;  // below the sea
  const glm::vec3 half = item.mesh->bounds().half(), centre = item.world * glm::vec4(item.mesh->bounds().centre(), 1);
  const float top = centre.y + std::abs(item.world[0].y) * half.x + std::abs(item.world[1].y) * half.y +
                    std::abs(item.world[2].y) * half.z;
  return toSun * (-std::max(0.0f, top - kGroundHeight) / std::max(toSun.y, 0.05f));
}

// Meshes of the same kind are drawn together.
uint64_t kindOf(const Mesh& mesh, RenderQueue::Purpose purpose) {
  return purpose == RenderQueue::Purpose::Shadows ? geometryHashesOf(mesh).shadow : mesh.id();
}

// Whether solid parts are drawn first and transparent ones later.
bool isSplit(const Material& material) {
  return material.shader().solidFirst && !(material.variants() & (kInterfaceVariant | kFadeVariant));
}

// A sort key, equal for items that can share one call. Houses with equal transparent parts are placed side by side, so
// that these can be drawn together.
uint64_t pictureGroupOf(const DrawItem& item, bool isFar) {
  const bool isDrawnApart = !isFar && item.part == Mesh::kWhole && isSplit(*item.material);
  const uint64_t transparent = isDrawnApart ? geometryHashesOf(*item.mesh).transparent : 0;
  const uint64_t kindHash = (item.mesh->id() ^ item.material->id() << 24) * 11400714819323198485ull >> 43;
  return transparent << 32 | kindHash << 11 | (item.part & 0x3ffu) << 1 | isFar;
}

// Both batches contain only the transparent part of their meshes, and these are equal.
bool haveEqualTransparentParts(const Batch& a, const Batch& b) {
  const auto transparent = [](const Batch& batch) {
    const DrawItem& item = *batch.item;
    const bool isTransparentPart =
        !batch.far && item.part == Mesh::kWhole && batch.firstIndex > item.mesh->part(item.part).first;
    return isTransparentPart ? geometryHashesOf(*item.mesh).transparent : 0;
  };
  return a.firstInstance + a.instanceCount == b.firstInstance && a.item->material == b.item->material &&
         a.item->order == b.item->order && !a.item->material->shader().single && transparent(a) &&
         transparent(a) == transparent(b);
}

// For the parts of a landscape.
bool areNeighbouringParts(const DrawItem& a, const DrawItem& b) {
  return a.mesh == b.mesh && a.material == b.material && a.order == b.order && a.world == b.world &&
         a.rendererValues == b.rendererValues && a.slotValues == b.slotValues &&
         mayDrawTogether(*a.mesh, a.part, b.part);
}

// Fading objects are blended with what is behind them, so they come later, and from far to near.
Pass passOf(const Material& material) {
  if (material.variants() & kInterfaceVariant) return Pass::Overlay;  // a model keeps its place among panels
  const Pass pass = material.shader().pass;
  return pass == Pass::Solid && material.variants() & kFadeVariant ? Pass::Transparent : pass;
}

// Chooses the simplified form for what is small on the screen. Seen from above, many houses of a kind are near the size
// limit: they all use the same form then, so that they need one call instead of two.
class FormChoice {
 public:
  FormChoice(std::span<const DrawItem> items, const View& view, const glm::mat4& screen, const Frustum& frustum,
             RenderQueue::Purpose purpose)
      : view_(view), w_(screen[0][3], screen[1][3], screen[2][3], screen[3][3]) {
    constexpr float kSmallShadow = 0.2f;  // as a share of half the picture's height
    limit_ = graphicsQuality().simpleBelow;
    if (purpose == RenderQueue::Purpose::Shadows) limit_ = std::max(limit_, kSmallShadow);
    for (const DrawItem& item : items) {
      if (!item.mesh || !item.mesh->part(item.part).farCount || !frustum.sees(item.mesh->bounds(item.part), item.world))
        continue;
      float& largestSize = largest_[kindOf(*item.mesh, purpose)];
      largestSize = std::max(largestSize, sizeOnScreen(item, view_, w_));
    }
  }

  // `kind`: see `kindOf`.
  bool isFar(const DrawItem& item, uint64_t kind) {
    constexpr float kSameFormFactor = 1.5f;
    const float size = sizeOnScreen(item, view_, w_);
    if (size < limit_ / kSameFormFactor || size >= limit_ * kSameFormFactor) return size < limit_;
    return largest_[kind] < limit_ * kSameFormFactor;
  }

 private:
  const View& view_;
  const glm::vec4 w_;
  float limit_;
  std::unordered_map<uint64_t, float> largest_;  // sizes, by kind
};

// Reorders transparent items so that more of them share a call. `keys` must be sorted.
template <class Key>
void pairTransparent(std::vector<Key>& keys, std::span<const DrawItem> items, const glm::mat4& viewProjection) {
  constexpr size_t kMaxItems = 200;  // each is compared with all others
  std::vector<Silhouette> silhouettes;
  std::vector<Key> paired;
  for (size_t first = 0, end = 0; first < keys.size(); first = end) {
    const uint64_t order = keys[first].order;
    for (end = first + 1; end < keys.size() && keys[end].order == order;) ++end;
    if (order >> 56 != static_cast<uint64_t>(Pass::Transparent) || end - first > kMaxItems) continue;
    silhouettes.clear();
    for (size_t i = first; i < end; ++i) {
      const DrawItem& item = items[keys[i].item];
      silhouettes.emplace_back(item.mesh->bounds(item.part), viewProjection * item.world,
                               pictureGroupOf(item, keys[i].isFar));
    }
    paired.clear();
    for (const uint32_t next : drawingOrder(silhouettes)) paired.push_back(keys[first + next]);
    std::copy(paired.begin(), paired.end(), keys.begin() + static_cast<std::ptrdiff_t>(first));
  }
}

}  // namespace

void RenderQueue::selectVisible(std::span<const DrawItem> items, const View& view, const glm::mat4& viewProjection,
                                Purpose purpose) {
  const glm::mat4 screen = view.projection * view.view;
  const Frustum frustum(viewProjection), picture(screen);
  // The shadow map's view direction is the direction of the light.
  const glm::vec3 toSun = -glm::normalize(glm::vec3(viewProjection[0][2], viewProjection[1][2], viewProjection[2][2]));
  FormChoice forms(items, view, screen, frustum, purpose);
  keys_.clear();
  for (size_t i = 0; i < items.size(); ++i) {
    const DrawItem& item = items[i];
    if (!(view.layers >> item.layer & 1) || !item.mesh || !item.material) continue;
    const Shader& shader = item.material->shader();
    if (purpose == Purpose::Shadows &&
        !(shader.shadows && item.throwsShadow && shadowIndexCount(*item.mesh, item.part)))
      continue;
    if (!item.mesh->part(item.part).count || !frustum.sees(item.mesh->bounds(item.part), item.world)) continue;
    if (purpose == Purpose::Shadows &&
        !picture.sees(item.mesh->bounds(item.part), item.world, reachOfShadow(item, toSun)))
      continue;
    const Pass pass = passOf(*item.material);
    const auto order = static_cast<uint64_t>(static_cast<uint32_t>(item.order) ^ 0x80000000u);
    const uint64_t kind = kindOf(*item.mesh, purpose);
    const bool isFar = forms.isFar(item, kind);
    uint64_t group = purpose == Purpose::Picture ? pictureGroupOf(item, isFar)
                                                 : kind << 8 ^ static_cast<uint64_t>(item.part) << 1 ^ isFar;
    if (pass == Pass::Overlay) group = i;
    if (pass == Pass::Transparent) {
      const glm::vec4 position = viewProjection * item.world[3];
      const float distance = std::max(0.0f, position.w);
      group = static_cast<uint64_t>(~std::bit_cast<uint32_t>(distance)) << 32 | i;
    }
    // Larger things are drawn first: the soft shade at the foot of small ones must find the ground already drawn.
    uint64_t smaller = 0;
    if (pass <= Pass::Solid && purpose == Purpose::Picture) {
      const glm::vec3 half = item.mesh->bounds().half();
      smaller = ~std::bit_cast<uint32_t>(half.x * half.z) >> 8 & 0xffffff;
    }
    const uint64_t rank = purpose == Purpose::Shadows ? 0 : order << 24 | smaller;
    const uint64_t sortOrder = purpose == Purpose::Shadows ? 0 : static_cast<uint64_t>(pass) << 56 | rank;
    keys_.push_back({sortOrder, group, static_cast<uint32_t>(i), isFar});
  }
  std::sort(keys_.begin(), keys_.end(), [](const Key& a, const Key& b) {
    // Without branches: the processor could not predict them.
    return (a.order < b.order) |
           ((a.order == b.order) & ((a.group < b.group) | ((a.group == b.group) & (a.item < b.item))));
  });
  if (purpose == Purpose::Picture) pairTransparent(keys_, items, viewProjection);
}

void RenderQueue::plan(std::span<const DrawItem> items, const View& view, const glm::mat4& viewProjection,
                       Purpose purpose, std::vector<Batch>& batches, std::vector<Instance>& instances) {
  selectVisible(items, view, viewProjection, purpose);
  const size_t firstBatch = batches.size();
  const DrawItem* last = nullptr;
  const DrawItem* lastSolid = nullptr;
  bool wasAlone = false, wasFar = false;
  for (const Key& key : keys_) {
    const DrawItem& item = items[key.item];
    const bool isAlone = item.material->shader().single && (item.rendererValues || item.slotValues);
    Instance& instance = instances.emplace_back();
    if (purpose == Purpose::Picture) {
      instance.read(item);
    } else {
      instance.place(item.world);
    }
    const bool isSameMesh =
        last && (last->mesh == item.mesh || kindOf(*last->mesh, purpose) == kindOf(*item.mesh, purpose));
    const bool matchesLast =
        isSameMesh && last->part == item.part && wasFar == key.isFar &&
        (purpose == Purpose::Shadows || (last->order == item.order && last->material == item.material));
    const Mesh::Part& part = item.mesh->part(item.part);
    if (matchesLast && !isAlone && !wasAlone) {
      ++batches.back().instanceCount;
    } else if (last && purpose == Purpose::Picture && areNeighbouringParts(*last, item)) {
      batches.back().indexCount = part.first + part.count - batches.back().firstIndex;
      instances.pop_back();  // one instance serves all parts
    } else {
      Batch batch{&item, static_cast<uint32_t>(instances.size() - 1), 1};
      batch.firstIndex = key.isFar ? part.farFirst : part.first;
      batch.indexCount =
          purpose == Purpose::Shadows
              ? shadowIndexCount(*item.mesh, item.part, key.isFar ? MeshForm::Simplified : MeshForm::Full)
          : key.isFar ? part.farCount
                      : part.count;
      batch.far = key.isFar;
      if (item.material->variants() & kInterfaceVariant && purpose == Purpose::Picture) {
        batch.clearDepth = !lastSolid || lastSolid->order != item.order;
        lastSolid = &item;
      }
      batches.push_back(batch);
    }
    last = &item;
    wasAlone = isAlone;
    wasFar = key.isFar;
  }
  if (purpose == Purpose::Picture) moveSolidPartsFirst(batches, firstBatch);
}

// Puts solid things first, since they hide what is behind them before it is computed: houses, then the ground below
// them. Transparent parts follow in their order.
void RenderQueue::moveSolidPartsFirst(std::vector<Batch>& batches, size_t first) {
  ordered_.clear();
  for (size_t i = batches.size(); i-- > first;) {
    Batch& batch = batches[i];
    const Material& material = *batch.item->material;
    if (!isSplit(material)) continue;
    if (batch.far) continue;  // too small to hide enough to be worth a call
    Batch solid = batch;
    const uint32_t size = batch.item->mesh->part(batch.item->part).count;
    solid.indexCount = batch.item->mesh->solidIndexCount(batch.item->part);
    if (solid.indexCount == size) solid.indexCount = batch.indexCount;  // for a landscape this may span several parts
    solid.solid = true;
    if (solid.indexCount) ordered_.push_back(solid);
    batch.firstIndex += solid.indexCount;
    batch.indexCount -= solid.indexCount;
  }
  const Batch* last = nullptr;
  for (size_t i = first; i < batches.size(); ++i) {
    const Batch& batch = batches[i];
    if (!batch.indexCount) continue;
    if (last && haveEqualTransparentParts(*last, batch)) {
      ordered_.back().instanceCount += batch.instanceCount;
    } else {
      ordered_.push_back(batch);
    }
    last = &batch;
  }
  batches.resize(first);
  batches.insert(batches.end(), ordered_.begin(), ordered_.end());
}

}  // namespace engine
