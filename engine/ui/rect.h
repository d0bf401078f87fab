// Places a piece of the interface within its parent's rectangle. Its corners are attached to the anchors, which are
// shares of that rectangle (0 to 1); all values are correct whenever they are read, even in the middle of an update.
//
//   "Rect": {"anchors": "top left", "place": [20, -20], "size": [440, 104]}       measured from that corner
//   "Rect": {"anchors": "fill", "inset": [20, 100, 20, 40]}                       left, bottom, right, top
//
// `anchors` also sets the pivot and resets the size to 0, so write it first.
#pragma once

#include <array>
#include <glm/vec4.hpp>
#include <optional>
#include <string>

#include "base/data/field_table.h"
#include "engine/draw/box.h"
#include "engine/scene/component.h"
#include "engine/scene/transform.h"

namespace engine {

// For right-to-left languages: templates read after this call are mirrored, rows begin at the right, and bars fill from
// there.
void mirrorInterface(bool on);
bool interfaceMirrored();
// 1, or -1 if lines run to the left. Multiply horizontal offsets and movements along the line by it.
inline float readingDirection() { return interfaceMirrored() ? -1.0f : 1.0f; }

class Rect final : public Component {
 public:
  const glm::vec2& anchorMin() const { return anchorMin_; }
  const glm::vec2& anchorMax() const { return anchorMax_; }
  const glm::vec2& pivot() const { return pivot_; }
  const glm::vec2& sizeDelta() const { return sizeDelta_; }  // size beyond the distance between the anchors
  glm::vec3 anchored() const;                                // from the anchors to the pivot
  void setAnchorMin(const glm::vec2& anchor);
  void setAnchorMax(const glm::vec2& anchor);
  void setPivot(const glm::vec2& pivot);
  void setSizeDelta(const glm::vec2& size);
  void setAnchored(const glm::vec3& position);
  void setAnchored(const glm::vec2& position) { setAnchored(glm::vec3(position, anchored().z)); }

  // The offset from the lower left anchor to the lower left corner; offsetMax is the same for the upper right.
  glm::vec2 offsetMin() const { return glm::vec2(anchored()) - sizeDelta_ * pivot_; }
  glm::vec2 offsetMax() const { return glm::vec2(anchored()) + sizeDelta_ * (1.0f - pivot_); }
  void setOffsets(const glm::vec2& min, const glm::vec2& max);

  Box box() const;  // in its own space, the pivot at 0
  glm::vec2 size() const;
  void setSize(int axis, float size);  // works with any anchors
  // Sets position and size along one axis, counted from the left or from the top. For layouts.
  void setSlot(int axis, float from, float size);
  std::array<glm::vec3, 4> corners() const;  // in the world: bottom-left, top-left, top-right, bottom-right
  bool contains(const glm::vec3& worldPoint) const;
  Rect* above() const;

  void setAnchors(const std::string& words);  // "top left", "top", "fill", "fill top", "centre", ...
  void setInset(const glm::vec4& inset);

  void onCreated() override;
  void onParentChanged(Keep keep) override;
  void onPlaceReset() override;

 private:
  friend struct base::Fields<Rect>;
  void setPlace(const glm::vec2& position) { setAnchored(position * glm::vec2(readingDirection(), 1)); }
  void setAuthoredPivot(const glm::vec2& pivot) {
    setPivot(interfaceMirrored() ? glm::vec2(1 - pivot.x, pivot.y) : pivot);
  }
  void ensureSize() const;  // computes the size before its first use
  // After a change here or above. With Keep::World, the object stays where it is on the screen.
  void updateSize(Keep keep = Keep::Local);
  void updateDependents();

  glm::vec2 anchorMin_{0.5f}, anchorMax_{0.5f}, pivot_{0.5f}, sizeDelta_{100};
  // Where the anchors put the pivot, in the space of the object above; 0 until that is known. The transform holds the
  // rest.
  glm::vec2 anchorOrigin_{0};
  glm::vec2 size_{0};
  bool isSizeKnown_ = false;
};

// For components that must be told when their rectangle changes size.
class RectFollower {
 public:
  virtual ~RectFollower() = default;
  virtual void onResized() = 0;
};

// Converts a screen point to a rectangle's space, through the camera that draws it. Empty if no camera shows the point.
std::optional<glm::vec2> screenToRect(const Rect& rect, const glm::vec2& screenPoint);

}  // namespace engine

CITY_FIELDS_OF(engine, Rect);
