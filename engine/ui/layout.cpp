/*
 * Collects subtrees whose layout is out of date and arranges them together. markLayout climbs from
 * a changed object to the top of an unbroken chain of groups and stores that root; runLayout takes
 * the stored roots and hands the outermost ones to layoutNow. There arrangers measure and then
 * place, axis by axis. While that runs, isArranging is set and new marks are ignored, because the
 * sizes being set would otherwise request yet another layout.
 */
#include "engine/ui/layout.h"

#include <algorithm>

#include "base/data/per_run.h"
#include "engine/scene/faults.h"
#include "engine/scene/object.h"

namespace engine {

namespace {

// Holds each root at most once, since markLayout searches the list before adding. An object may be
// gone by the time the list is used.
std::vector<Ref<SceneObject>>& markedRoots() {
  static std::vector<Ref<SceneObject>> roots;
  return roots;
}
bool isArranging = false;

// Components that size their own rectangle run before those that place children in it, whatever their order in the
// file.
template <class F>
void eachArranger(SceneObject& object, F&& call) {
  // An arranger that sizes its own rectangle must finish first, as a group on the same object
  // divides up that rectangle.
  for (const bool placesChildren : {false, true}) {
    // The count is read again at each step, so the loop stays valid when a call adds a component,
    // as getOrAdd may.
    for (size_t i = 0; i < object.components().size(); ++i) {
      Component& component = *object.components()[i];
      auto* arranger = component.active() ? detail::cast<Arranger>(component) : nullptr;
      if (arranger && arranger->placesChildren() == placesChildren)
        guarded(component.type().name, [&] { call(*arranger); });
    }
  }
}

void measureAll(SceneObject& object, int axis) {
  if (!object.active() || object.gone()) return;
  for (size_t i = 0; i < object.children().size(); ++i) measureAll(*object.children()[i], axis);
  eachArranger(object, [axis](Arranger& arranger) { arranger.measure(axis); });
}

void placeAll(SceneObject& object, int axis) {
  if (!object.active() || object.gone()) return;
  eachArranger(object, [axis](Arranger& arranger) { arranger.place(axis); });
  for (size_t i = 0; i < object.children().size(); ++i) placeAll(*object.children()[i], axis);
}

enum class Arranged : uint8_t { Anything, Children };

bool arranges(const SceneObject& object, Arranged what) {
  for (const auto& component : object.components()) {
    if (!component->active()) continue;
    const auto* arranger = detail::cast<Arranger>(*component);
    if (arranger && (what == Arranged::Anything || arranger->placesChildren())) return true;
  }
  return false;
}

int depthOf(const SceneObject* object) {
  int depth = 0;
  for (; object; object = object->parent()) ++depth;
  return depth;
}

}  // namespace

// The first wish found replaces `otherwise`, since ranks start from -1. A higher rank then
// replaces the result, and an equal rank merges by the larger value: likes of 80 and 50 at rank 0
// give 80, but 50 at rank 1 beats both.
SizeWish sizeWishOf(const SceneObject& object, int axis, const SizeWish& otherwise) {
  SizeWish out = otherwise;
  int rank = -1;
  for (const auto& component : object.components()) {
    if (!component->active()) continue;
    auto* element = detail::cast<HasSizeWish>(*component);
    if (!element) continue;
    const SizeWish sizeWish = element->sizeWish(axis);
    if (element->rank() > rank) {
      out = sizeWish;
      rank = element->rank();
    } else if (element->rank() == rank) {
      out = {std::max(out.least, sizeWish.least), std::max(out.liked, sizeWish.liked),
             std::max(out.stretch, sizeWish.stretch)};
    }
  }
  return out;
}

void markLayout(SceneObject& object) {
  if (isArranging) return;
  // The topmost of directly nested groups lays out all below it.
  SceneObject* root = arranges(object, Arranged::Anything) ? &object : nullptr;
  // The climb ends at the first parent that places no children. With group A above group B above a
  // text, a change to the text marks A; a plain object between A and B makes B the root.
  for (SceneObject* ancestor = object.parent(); ancestor && arranges(*ancestor, Arranged::Children);
       ancestor = ancestor->parent())
    root = ancestor;
  if (root && std::find(markedRoots().begin(), markedRoots().end(), Ref<SceneObject>(root)) == markedRoots().end())
    markedRoots().push_back(root);
}

void sizeWishChanged(Component& component) {
  if (!isArranging && component.active()) markLayout(component.object());
}

// The former flag is put back instead of false, so a call made from within an arranger does not
// end the protection of the outer one.
void layoutNow(SceneObject& object) {
  const bool wasArranging = std::exchange(isArranging, true);
  for (const int axis : {0, 1}) {
    measureAll(object, axis);
    placeAll(object, axis);
  }
  isArranging = wasArranging;
}

void runLayout() {
  std::vector<Ref<SceneObject>> roots;
  roots.swap(markedRoots());
  // The sorting and the checks below dereference the objects, so empty references have to go
  // first.
  std::erase_if(roots, [](const Ref<SceneObject>& root) { return !root; });
  // Outermost first; anything below one that was laid out is skipped.
  std::stable_sort(roots.begin(), roots.end(),
                   [](const auto& a, const auto& b) { return depthOf(a.get()) < depthOf(b.get()); });
  for (size_t i = 0; i < roots.size(); ++i) {
    const auto isInside = [&](const Ref<SceneObject>& other) { return roots[i]->isBelow(*other); };
    // Looking at earlier entries is enough, because an ancestor has a smaller depth and is sorted
    // before its descendants.
    if (std::none_of(roots.begin(), roots.begin() + static_cast<std::ptrdiff_t>(i), isInside)) layoutNow(*roots[i]);
  }
}

}  // namespace engine
