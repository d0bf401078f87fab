/*
 * Computes rectangles from their anchors, pivot and extra size, and passes changes down to
 * followers and child rectangles. The first read of a size computes it, asking the rectangles
 * above for theirs; until then setters merely store values, and afterwards they update at once.
 * The transform holds the position, and anchorOrigin_ the share of it that comes from the anchors,
 * so anchored is the difference of the two.
 */
#include "engine/ui/rect.h"

#include <glm/common.hpp>

#include "base/text/text.h"
#include "engine/draw/camera.h"
#include "engine/scene/asset_file.h"
#include "engine/scene/object.h"
#include "engine/ui/canvas.h"
#include "engine/ui/write_only.h"

namespace engine {

static bool isMirrored = false;
void mirrorInterface(bool on) { AssetFileReader::mirrorsRotations = isMirrored = on; }
bool interfaceMirrored() { return isMirrored; }

Rect* Rect::above() const {
  SceneObject* parent = object().parent();
  return parent ? parent->get<Rect>() : nullptr;
}

void Rect::ensureSize() const {
  // Templates are left out, so their size stays unknown and their transform untouched.
  if (!isSizeKnown_ && !object().isTemplate()) const_cast<Rect*>(this)->updateSize();
}

void Rect::updateSize(Keep keep) {
  const Rect* outer = above();
  const Box area = outer ? outer->box() : Box{};
  // In a parent 400 wide with its pivot in the middle, anchors 0 and 1 and a size delta of -40
  // give a width of 360. With this rectangle's pivot at 0.5, the reference is -200 + 400 * 0.5 =
  // 0.
  const glm::vec2 size = area.size() * (anchorMax_ - anchorMin_) + sizeDelta_;
  const glm::vec2 reference = area.low + area.size() * glm::mix(anchorMin_, anchorMax_, pivot_);
  const bool isResized = !isSizeKnown_ || size != size_;
  // Must be set before the dependents are told: they read box, which would otherwise start this
  // calculation again.
  isSizeKnown_ = true;
  size_ = size;
  // The transform may also be moved directly, so only the change caused by the anchors is added.
  if (keep == Keep::Local)
    transform().setLocalPosition(transform().localPosition() + glm::vec3(reference - anchorOrigin_, 0));
  anchorOrigin_ = reference;
  // A mere move needs no update below, since children are placed in this rectangle's own space.
  if (isResized) updateDependents();
}

void Rect::updateDependents() {
  for (size_t i = 0; i < object().components().size(); ++i) {
    if (auto* follower = detail::cast<RectFollower>(*object().components()[i])) follower->onResized();
  }
  for (size_t i = 0; i < object().children().size(); ++i) {
    Rect* inner = object().children()[i]->get<Rect>();
    // Children without a known size are skipped; they compute it from the current box when it is
    // first read.
    if (inner && inner->isSizeKnown_) inner->updateSize();
  }
}

void Rect::onCreated() { ensureSize(); }
void Rect::onParentChanged(Keep keep) {
  if (isSizeKnown_) updateSize(keep);
}
void Rect::onPlaceReset() { setAnchored(glm::vec3(0)); }

glm::vec3 Rect::anchored() const { return transform().localPosition() - glm::vec3(anchorOrigin_, 0); }
void Rect::setAnchored(const glm::vec3& position) {
  transform().setLocalPosition(position + glm::vec3(anchorOrigin_, 0));
}

void Rect::setAnchorMin(const glm::vec2& anchor) {
  anchorMin_ = anchor;
  if (isSizeKnown_) updateSize();
}

void Rect::setAnchorMax(const glm::vec2& anchor) {
  anchorMax_ = anchor;
  if (isSizeKnown_) updateSize();
}

void Rect::setPivot(const glm::vec2& pivot) {
  if (pivot == pivot_) return;
  pivot_ = pivot;
  if (!isSizeKnown_) return;
  updateSize();
  // The size is the same, so updateSize tells nobody, yet the box has shifted around its pivot: at
  // width 100, a pivot going from 0.5 to 0 turns -50..50 into 0..100.
  updateDependents();
}

void Rect::setSizeDelta(const glm::vec2& size) {
  if (size == sizeDelta_) return;
  sizeDelta_ = size;
  if (isSizeKnown_) updateSize();
}

void Rect::setOffsets(const glm::vec2& min, const glm::vec2& max) {
  setSizeDelta(max - min);
  setAnchored(glm::vec3(glm::mix(min, max, pivot_), anchored().z));
}

Box Rect::box() const {
  ensureSize();
  return {-pivot_ * size_, (1.0f - pivot_) * size_};
}

glm::vec2 Rect::size() const {
  ensureSize();
  return size_;
}

void Rect::setSize(int axis, float size) {
  ensureSize();
  glm::vec2 delta = sizeDelta_;
  // Adding the difference leaves the anchors' share alone: a width of 360 with delta -40 becomes
  // 300 with delta -100.
  delta[axis] += size - size_[axis];
  setSizeDelta(delta);
}

void Rect::setSlot(int axis, float from, float size) {
  ensureSize();
  const bool countsFromEnd = axis || isMirrored;  // rows count from the top
  const float edge = countsFromEnd ? 1.0f : 0.0f;
  glm::vec2 min = anchorMin_, max = anchorMax_, delta = sizeDelta_;
  min[axis] = max[axis] = edge;
  delta[axis] = size;
  glm::vec3 position = anchored();
  // A row 30 high that starts 10 below the top, with its pivot at 0.5, gets -10 - 15 = -25 and so
  // covers -40 to -10.
  position[axis] = countsFromEnd ? -from - size * (1 - pivot_[axis]) : from + size * pivot_[axis];
  if (min != anchorMin_ || max != anchorMax_) {
    // Anchors and size are stored together so that followers hear of one change, not of each step.
    anchorMin_ = min;
    anchorMax_ = max;
    sizeDelta_ = delta;
    updateSize();
  } else {
    setSizeDelta(delta);
  }
  setAnchored(position);
}

std::array<glm::vec3, 4> Rect::corners() const {
  const Box area = box();
  const Transform& space = transform();
  return {space.toWorld({area.low, 0}), space.toWorld({area.low.x, area.high.y, 0}), space.toWorld({area.high, 0}),
          space.toWorld({area.high.x, area.low.y, 0})};
}

bool Rect::contains(const glm::vec3& worldPoint) const {
  // Depth is ignored: the point counts as if moved straight onto the rectangle's plane.
  return box().contains(glm::vec2(transform().toLocal(worldPoint)));
}

void Rect::setAnchors(const std::string& words) {
  // Each axis starts in the centre, and a later word overrides an earlier one on its axis. "fill
  // top" gives (0, 1) to (1, 1), a line along the upper edge with its pivot at (0.5, 1). An
  // unknown word throws before any member has changed.
  glm::vec2 min{0.5f}, max{0.5f};
  for (const std::string& word : base::split(words, " ", base::EmptyParts::Drop)) {
    if (word == "fill") {
      min = {0, 0};
      max = {1, 1};
    } else if (word == "wide") {
      min.x = 0;
      max.x = 1;
    } else if (word == "tall") {
      min.y = 0;
      max.y = 1;
    } else if (word == "left") {
      min.x = max.x = isMirrored ? 1 : 0;
    } else if (word == "right") {
      min.x = max.x = isMirrored ? 0 : 1;
    } else if (word == "top") {
      min.y = max.y = 1;
    } else if (word == "bottom") {
      min.y = max.y = 0;
    } else if (word != "centre") {
      throw base::BadFormat("\"" + word +
                            "\" is not an anchor; use fill, wide, tall, left, right, top, bottom, centre");
    }
  }
  anchorMin_ = min;
  anchorMax_ = max;
  pivot_ = (min + max) * 0.5f;
  sizeDelta_ = {0, 0};
  if (isSizeKnown_) updateSize();
}

void Rect::setInset(const glm::vec4& inset) {
  const float left = isMirrored ? inset.z : inset.x, right = isMirrored ? inset.x : inset.z;
  // Insets point inwards, so right and top change sign: 20, 100, 20, 40 becomes the offsets (20,
  // 100) and (-20, -40).
  setOffsets({left, inset.y}, {-right, -inset.w});
}

std::optional<glm::vec2> screenToRect(const Rect& rect, const glm::vec2& screenPoint) {
  const Camera* camera = cameraOf(rect.object());
  if (!camera) return std::nullopt;
  // Where the ray through the point meets the plane of the rectangle.
  const Ray ray = camera->ray(screenPoint);
  const glm::mat4 toLocal = rect.transform().inverse();
  // The 1 lets the start point take part in the shift of the matrix; the 0 keeps it out of the
  // direction.
  const glm::vec3 from = toLocal * glm::vec4(ray.from, 1), along = toLocal * glm::vec4(ray.direction, 0);
  // A ray parallel to the plane does not meet it, and the division below would fail.
  if (std::abs(along.z) < 1e-9f) return std::nullopt;
  // Goes along the ray until z is 0: from z = 10 with a direction of -2, that takes 5 steps. The
  // point may lie outside the rectangle.
  return glm::vec2(from - along * (from.z / along.z));
}

}  // namespace engine

// `ownPivot` is for copying.
CITY_TABLE_OF(engine, Rect, prop<&T::anchorMin, &T::setAnchorMin>("anchorMin"),
              prop<&T::anchorMax, &T::setAnchorMax>("anchorMax"), prop<&T::pivot, &T::setPivot>("ownPivot"),
              prop<&T::sizeDelta, &T::setSizeDelta>("size"),
              prop<&T::anchored, static_cast<void (T::*)(const glm::vec3&)>(&T::setAnchored)>("anchored"),
              writeOnly<&T::setAnchors>("anchors"), writeOnly<&T::setAuthoredPivot>("pivot"),
              writeOnly<&T::setPlace>("place"), writeOnly<&T::setInset>("inset"));
