// The one layout pass of a frame. Groups ask their children how large they want to be, from the leaves up, then give
// them their places, from the root down: first all widths, then all heights, since a text needs its width to know its
// height.
#pragma once

#include "engine/scene/ref.h"
#include "engine/ui/arrange.h"

namespace engine {

class Component;
class SceneObject;

// What has a size of its own: a text, a picture, a group.
class HasSizeWish {
 public:
  virtual ~HasSizeWish() = default;
  virtual SizeWish sizeWish(int axis) = 0;
  virtual int rank() const { return 0; }  // if an object has several, the highest rank decides
};

// Sets sizes and places of its children, or of its own object.
class Arranger {
 public:
  virtual ~Arranger() = default;
  virtual void measure(int axis) = 0;  // called after its children were measured
  virtual void place(int axis) = 0;    // called after its own rectangle was placed
  virtual bool placesChildren() const { return true; }
};

SizeWish sizeWishOf(const SceneObject& object, int axis, const SizeWish& otherwise = {});

// Call when something under this object wants another size: its groups are laid out at the end of the frame.
void markLayout(SceneObject& object);
void sizeWishChanged(Component& component);
void layoutNow(SceneObject& object);  // this subtree, at once
void runLayout();                     // all marked subtrees; called once a frame

}  // namespace engine
