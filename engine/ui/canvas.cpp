/*
 * Turns a tree of interface objects into draw items, and finds the objects under a finger. `addTo`
 * walks the tree, hands clip and opacity down to the children, and joins successive graphics of
 * equal texture, material and clip into batches. A batch's vertices are rebuilt only if its pieces
 * differ from those it was last built from. A model closes the open batch, so that order numbers
 * follow the tree. `findHits` walks the same tree with the same clips and reverses its finds, so
 * that what is drawn last comes first.
 */
#include "engine/ui/canvas.h"

#include <algorithm>
#include <glm/geometric.hpp>
#include <map>
#include <tuple>

#include "engine/device/facts.h"
#include "engine/draw/camera.h"
#include "engine/scene/faults.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/layers.h"
#include "engine/scene/object.h"
#include "engine/ui/opacity_group.h"
#include "engine/ui/text/glyph_atlas.h"

namespace engine {

namespace {

constexpr size_t kFullBatchVertices = 1024;  // small enough that one changed label sends little

// A clip has its low corner in x and y and its high corner in z and w. Rectangles that do not
// overlap intersect to one with low beyond high, which counts as empty here.
bool isEmpty(const glm::vec4& clip) { return clip.x >= clip.z || clip.y >= clip.w; }

glm::vec4 clippedTo(const glm::vec4& clip, const Rect& rect) {
  // Sorting the two corners keeps low before high even if the rectangle is mirrored.
  const auto corners = rect.corners();
  const glm::vec3 low = glm::min(corners[0], corners[2]), high = glm::max(corners[0], corners[2]);
  return {std::max(clip.x, low.x), std::max(clip.y, low.y), std::min(clip.z, high.x), std::min(clip.w, high.y)};
}

// What the components of an object mean to a canvas.
struct Roles {
  Graphic* graphic = nullptr;
  Mask* mask = nullptr;
  OpacityGroup* opacity = nullptr;
  explicit Roles(const SceneObject& object) {
    for (const auto& component : object.components()) {
      // Inactive components play no role; of several of one kind, the last one counts.
      if (!component->active()) continue;
      if (auto* found = detail::cast<Graphic>(*component))
        graphic = found;
      else if (auto* found = detail::cast<Mask>(*component))
        mask = found;
      else if (auto* found = detail::cast<OpacityGroup>(*component))
        opacity = found;
    }
  }
};

// Models and particles in panels are drawn in panel order with the interface's light; a copy of their material does
// this, so that authors need not set it.
const Material* litForInterface(const Material* material, bool isFaded) {
  constexpr std::string_view kInterfaceKeyword = "_VARIANT_UI", kFadeKeyword = "_VARIANT_FADE";
  if (!material || material->shader().pass == Pass::Overlay) return material;
  // A material that already has the needed keywords is used as it is, without a copy.
  if (material->enabled(kInterfaceKeyword) && (!isFaded || material->enabled(kFadeKeyword))) return material;
  struct Lit {
    std::unique_ptr<Material> material;
    uint32_t version = 0;  // of the original's values
    int64_t frame = 0;
  };
  static std::map<std::pair<uint64_t, bool>, Lit> litMaterials;
  const int64_t now = frameTime().frame;
  // Faded and unfaded uses have separate copies, because their keywords differ.
  Lit& lit = litMaterials[{material->id(), isFaded}];
  lit.frame = now;
  if (!lit.material) {
    // Copies unused for over 600 frames are dropped, but only when a new one is made. The new
    // entry survives, since its frame was set just above.
    std::erase_if(litMaterials, [now](const auto& entry) { return entry.second.frame + 600 < now; });
    lit.material = std::make_unique<Material>(*material);
    lit.material->enable(kInterfaceKeyword);
    if (isFaded) lit.material->enable(kFadeKeyword);
  } else if (lit.version != material->values.version()) {
    lit.material->values = material->values;
  }
  lit.version = material->values.version();
  return lit.material.get();
}

}  // namespace

std::shared_ptr<Material> interfaceMaterial(const std::shared_ptr<Texture>& texture,
                                            const std::shared_ptr<Material>& customMaterial, std::string_view shader) {
  using Key = std::tuple<const Texture*, const Material*, std::string_view>;
  static std::map<Key, std::weak_ptr<Material>> materials;
  // The cache holds weak pointers, so a material lives only as long as someone uses it. The
  // reference stays valid during the cleanup below, which spares this entry, as a map does not
  // move its other nodes.
  std::weak_ptr<Material>& cached = materials[{texture.get(), customMaterial.get(), shader}];
  // A custom material may have its own texture.
  const std::shared_ptr<Texture>& shownTexture = texture          ? texture
                                                 : customMaterial ? customMaterial->mainTexture()
                                                                  : whiteTexture();
  // The texture is compared too, because a custom material can change its own texture while the
  // key stays the same.
  if (auto found = cached.lock(); found && found->mainTexture() == shownTexture) return found;
  std::erase_if(materials, [&](const auto& entry) { return &entry.second != &cached && entry.second.expired(); });
  auto material =
      customMaterial ? std::make_shared<Material>(*customMaterial) : std::make_shared<Material>(shader, "Interface");
  material->setMainTexture(shownTexture);
  material->values.set(propertyId("_Letters"), GlyphAtlas::shared().texture());
  cached = material;
  return material;
}

void assignQuads(Mesh& mesh, std::vector<Vertex> vertices) {
  std::vector<uint32_t> corners;
  corners.reserve(vertices.size() / 4 * 6);
  // Each four vertices become two triangles that share the edge from i to i + 2, so 8 vertices
  // give 12 corners. An incomplete group at the end is left out.
  for (uint32_t i = 0; i + 3 < vertices.size(); i += 4)
    corners.insert(corners.end(), {i, i + 1, i + 2, i, i + 2, i + 3});
  mesh.assign(std::move(vertices), std::move(corners));
}

float Canvas::unitsPerPixel() const {
  const glm::vec2 pixels = screenSize();
  if (design.x <= 0 || design.y <= 0) return 1;
  // The larger ratio makes the whole design fit. A design of 800 x 600 on 1600 x 900 pixels gives
  // .5 and .667; with .667 the canvas is 1067 x 600 units, wider than designed but never smaller.
  return std::max(design.x / pixels.x, design.y / pixels.y);
}

Camera* cameraOf(const SceneObject& object) {
  const Canvas* canvas = object.above<Canvas>();
  return canvas ? canvas->camera() : Camera::forLayer(object.layer());
}

Camera* Canvas::camera() const { return Camera::forLayer(object().layer()); }

ActiveList<Canvas>& Canvas::all() {
  static ActiveList<Canvas> canvases;
  return canvases;
}

void Canvas::onEnabled() {
  all().add(*this);
  show();
  fitToScreen();
}

void Canvas::onDisabled() {
  all().remove(*this);
  hide();
}

void Canvas::fitToScreen() {
  const glm::vec2 size = glm::vec2(screenSize()) * unitsPerPixel();
  object().getOrAdd<Rect>().setSizeDelta(size);
  if (Camera* ownCamera = camera(); ownCamera && ownCamera->parallel) ownCamera->height = size.y;
}

// ---- drawing ------------------------------------------------------------------------------------------------------

void Canvas::addTo(Frame& frame) {
  usedBatches_ = 0;
  isBatchOpen_ = lastWasModel_ = false;
  rebuiltCount_ = 0;
  // Leaves 100,000 order numbers to each canvas before those of the next higher `order` begin.
  nextOrder_ = order * 100000;
  // Cleared at the start of a frame rather than at the end, since the draw items point to these
  // clips.
  clips_.clear();
  addTree(object(), {}, frame);
  finishBatch(frame);
  // Frees surplus batches, as they keep textures and materials alive.
  while (batches_.size() > usedBatches_ + 4) batches_.pop_back();
}

// `inherited` is a copy, so what an object changes reaches its descendants but not its siblings.
void Canvas::addTree(SceneObject& object, Inherited inherited, Frame& frame) {
  if (!object.active() || object.gone()) return;
  const Roles roles(object);
  if (roles.opacity) inherited.opacity *= std::clamp(roles.opacity->alpha, 0.0f, 1.0f);
  if (roles.graphic) {
    roles.graphic->claim();
    add(*roles.graphic, inherited, frame);
  }
  for (const auto& component : object.components()) {
    Visible* model = component->active() ? detail::cast<Visible>(*component) : nullptr;
    // The canvas itself is passed over, as drawing it here would start the walk again, and so is
    // the graphic that was added above.
    if (model && model != this && model != roles.graphic) addModel(*model, inherited, frame);
  }
  // Applied after the object's own graphic and models, so a mask cuts only its children.
  if (roles.mask) inherited.clip = clippedTo(inherited.clip, object.getOrAdd<Rect>());
  // Index and size are read afresh at each step, so no iterator is held if the list changes while
  // a child is drawn.
  for (size_t i = 0; i < object.children().size(); ++i) addTree(*object.children()[i], inherited, frame);
}

// Whether a graphic is scrolled completely out of a list. The margin is for shadows and for text too long for its
// rectangle. Only vertical scrolling counts, since single lines may extend sideways by any distance.
static bool isScrolledAway(const Graphic& graphic, const glm::vec4& clip) {
  constexpr float kMinMargin = 200;
  // A lower edge this far down is taken to mean that no mask limits the height.
  if (clip.y <= -1e9f) return false;
  const auto corners = graphic.rect().corners();
  const auto [low, high] = std::minmax({corners[0].y, corners[1].y, corners[2].y, corners[3].y});
  // A graphic 50 units high in a clip from 0 to 400 is dropped once its top is below -200 or its
  // bottom above 600.
  const float reach = std::max(kMinMargin, high - low);
  return high + reach < clip.y || low - reach > clip.w;
}

void Canvas::add(Graphic& graphic, const Inherited& inherited, Frame& frame) {
  if (inherited.opacity <= 0 || isEmpty(inherited.clip) || isScrolledAway(graphic, inherited.clip)) return;
  const Painter& painter = graphic.paintIfStale();
  for (size_t i = 0; i < painter.parts.size(); ++i) {
    const auto& [texture, first] = painter.parts[i];
    const size_t end = painter.endOf(i);
    // An empty part must not open or close a batch.
    if (first == end) continue;
    if (isBatchOpen_) {
      const Batch& batch = batches_[usedBatches_ - 1];
      // A part without a texture fits any batch, and a batch without one accepts the first that
      // comes: none, A, none stay together, while A, B are split. The size is checked before
      // adding, so a batch of 1000 vertices may still take 200 more.
      const bool joinsBatch = (!texture || !batch.texture || texture == batch.texture) &&
                              batch.ownMaterial == graphic.material && batch.clip == inherited.clip &&
                              batch.size < kFullBatchVertices;
      if (!joinsBatch) finishBatch(frame);
    }
    if (!isBatchOpen_) {
      // Models leave `nextOrder_` at the number they used, so the first batch after them has to
      // step past it.
      if (std::exchange(lastWasModel_, false)) ++nextOrder_;
      if (usedBatches_ == batches_.size()) batches_.emplace_back();
      // Batches are reused by position. `pieces` is left alone here, since `finishBatch` compares
      // it with the new list to see whether the mesh still fits.
      Batch& newBatch = batches_[usedBatches_++];
      newBatch.nextPieces.clear();
      newBatch.graphics.clear();
      newBatch.texture = nullptr;
      newBatch.ownMaterial = graphic.material;
      newBatch.clip = inherited.clip;
      newBatch.size = 0;
      isBatchOpen_ = true;
    }
    Batch& batch = batches_[usedBatches_ - 1];
    if (texture) batch.texture = texture;
    batch.size += end - first;
    // The versions stand in for the vertices: a graphic painted anew or a moved transform changes
    // its piece and so causes a rebuild.
    batch.nextPieces.push_back({graphic.id(), graphic.version(), graphic.transform().version(),
                                static_cast<uint32_t>(first), static_cast<uint32_t>(end), inherited.opacity});
    batch.graphics.push_back(&graphic);
  }
}

void Canvas::finishBatch(Frame& frame) {
  if (!isBatchOpen_) return;
  isBatchOpen_ = false;
  Batch& batch = batches_[usedBatches_ - 1];
  if (batch.nextPieces != batch.pieces) {
    std::vector<Vertex> vertices;
    vertices.reserve(batch.size);
    for (size_t i = 0; i < batch.nextPieces.size(); ++i) {
      const Piece& piece = batch.nextPieces[i];
      const std::vector<Vertex>& painted = batch.graphics[i]->paintIfStale().vertices;
      const glm::mat4& matrix = batch.graphics[i]->transform().matrix();
      for (uint32_t v = piece.first; v < piece.end; ++v) {
        Vertex& vertex = vertices.emplace_back(painted[v]);
        // The matrix's third column is left out, as the painted vertices are treated as flat, with
        // z = 0.
        vertex.position =
            glm::vec3(matrix[0]) * vertex.position.x + glm::vec3(matrix[1]) * vertex.position.y + glm::vec3(matrix[3]);
        // The added half rounds to the nearest value: 255 at opacity .5 becomes 128.
        if (piece.opacity < 1)
          vertex.color.a = static_cast<uint8_t>(static_cast<float>(vertex.color.a) * piece.opacity + 0.5f);
      }
    }
    assignQuads(batch.mesh, std::move(vertices));
    // Remembers what the mesh now shows. The old list is cleared when the batch is opened again,
    // which keeps its memory in use.
    batch.pieces.swap(batch.nextPieces);
    ++rebuiltCount_;
  }
  // Only now is the batch's texture settled. The batch must hold the material, because the cache
  // in `interfaceMaterial` does not keep it alive.
  batch.material = interfaceMaterial(batch.texture, batch.ownMaterial);
  DrawItem item;
  item.mesh = &batch.mesh;
  item.material = batch.material.get();
  item.layer = static_cast<uint8_t>(object().layer());
  item.order = nextOrder_++;
  item.throwsShadow = false;
  item.clip = &clips_.emplace_back(batch.clip);
  frame.items.push_back(item);
}

void Canvas::addModel(Visible& model, const Inherited& inherited, Frame& frame) {
  // A model with a layer of its own belongs to another camera's world, and is only attached here. The default layer
  // counts as the canvas's own.
  const int layer = dynamic_cast<Component&>(model).object().layer();
  const Camera* ownCamera = camera();
  if (ownCamera && layer != Layer::Board && !ownCamera->draws(layer)) return;
  model.claim();
  if (inherited.opacity <= 0 || isEmpty(inherited.clip)) return;
  // Graphics that come before the model in the tree must get their order number first, or they
  // would be drawn over it.
  finishBatch(frame);
  // Items from here on are the model's own; they are adjusted below, after it has added them.
  const size_t first = frame.items.size();
  frame.layerOverride = object().layer();
  guarded(dynamic_cast<Component&>(model).type().name, [&] { model.addTo(frame); });
  frame.layerOverride = -1;
  // A model that added nothing uses no clip and does not set the models apart from the next batch.
  if (first == frame.items.size()) return;
  const glm::vec4& clip = clips_.emplace_back(inherited.clip);
  for (size_t i = first; i < frame.items.size(); ++i) {
    frame.items[i].material = litForInterface(frame.items[i].material, inherited.opacity < 1);
    frame.items[i].opacity = inherited.opacity;
    frame.items[i].layer = static_cast<uint8_t>(object().layer());
    frame.items[i].order = nextOrder_;
    frame.items[i].clip = &clip;
  }
  lastWasModel_ = true;  // models that follow without a panel in between share one depth range
}

// ---- touching -----------------------------------------------------------------------------------------------------

// How far beside the box the point is; empty if further than a finger reaches. For fingers, small boxes answer within 9
// mm on a phone, which shows 800 units, even if a neighbour leaves room on one side only. A mouse needs no margin.
static std::optional<float> distanceBeside(const Rect& rect, const glm::vec2& point) {
  constexpr float kMinTouchSize = 107, kMinScale = 0.5f;  // smaller ones are just appearing
  const float maxMargin = deviceFacts().touchScreen ? 46 : 0;
  const float scale = std::max(glm::length(glm::vec3(rect.transform().matrix()[0])), kMinScale);
  const Box box = rect.box();
  const glm::vec2 away = glm::max(glm::max(box.low - point, point - box.high), glm::vec2(0));
  // The box is measured in its own units, hence the division by the scale. At scale 1 a box of 80
  // units gets 27 on each side, one of 60 is limited to 46, and from 107 on there is no margin.
  const glm::vec2 margin = glm::clamp(kMinTouchSize / scale - box.size(), 0.0f, maxMargin / scale);
  return away.x <= margin.x && away.y <= margin.y ? std::optional(std::max(away.x, away.y)) : std::nullopt;
}

static void gatherHits(SceneObject& object, glm::vec4 clip, const glm::vec2& screen, const glm::vec2& world,
                       std::vector<Canvas::Touched>& found) {
  if (!object.active() || object.gone()) return;
  const Roles roles(object);
  // This shuts out the whole subtree, not just the object.
  if (roles.opacity && !roles.opacity->takesTouches) return;
  const bool isInClip = world.x >= clip.x && world.y >= clip.y && world.x <= clip.z && world.y <= clip.w;
  // The object is tested against the clip from above and not its own mask, just as it is drawn.
  if (isInClip && roles.graphic && roles.graphic->touchTarget) {
    const Rect& rect = roles.graphic->rect();
    const auto point = screenToRect(rect, screen);
    const auto distance = point ? distanceBeside(rect, *point) : std::nullopt;
    if (distance) found.push_back({&object, *distance});
  }
  if (roles.mask) clip = clippedTo(clip, object.getOrAdd<Rect>());
  for (SceneObject* child : object.children()) gatherHits(*child, clip, screen, world, found);
}

void Canvas::findHits(const glm::vec2& screenPoint, std::vector<Touched>& found) const {
  const Camera* ownCamera = camera();
  if (!ownCamera || !active()) return;
  const size_t first = found.size();
  // The depth passed is the distance from the camera to z = 0: a camera at z = -10 gives 10. The
  // clips are compared there, in world units.
  const glm::vec3 world = ownCamera->screenToWorld({screenPoint, -ownCamera->transform().position().z});
  gatherHits(object(), Inherited{}.clip, screenPoint, glm::vec2(world), found);
  // Only this canvas's finds are reversed; entries that the caller already had in the list keep
  // their places.
  std::reverse(found.begin() + static_cast<std::ptrdiff_t>(first), found.end());
}

}  // namespace engine

CITY_TABLE_OF(engine, Canvas, field<&T::order>("order"), field<&T::design>("design"));
