// How objects end:
//   doomed    it was passed to `destroy`
//   dying     it or one of its parents is doomed: references to it are null at once
//   removed   its last hooks are being called, at the end of the frame; nothing can move out of it or into it any more
//   retired   it has left the tree, and is freed as soon as no hook can be running
#include <algorithm>

#include "base/data/per_run.h"
#include "engine/scene/app.h"
#include "engine/scene/faults.h"
#include "engine/scene/world.h"

namespace engine {

void World::spreadDying(SceneObject& object) {
  const bool isDying = object.isDoomed_ || (object.parent_ && object.parent_->dying());
  if (isDying == object.dying()) return;
  object.setDying(isDying);
  for (const auto& component : object.components_) component->setDying(isDying || component->isDoomed_);
  for (SceneObject* child : object.children_) spreadDying(*child);
}

void World::destroy(SceneObject& object) {
  if (object.isTemplate_) return reportWarning(object.name() + " is a template and cannot be destroyed.");
  if (object.isDoomed_ || object.isRemoved_) return;
  object.isDoomed_ = true;
  doomedObjects_.push_back(&object);
  spreadDying(object);
}

void World::endRoutines(SceneObject& object) { App::current().routines().stopAllOf(object); }

void World::destroy(Component& component) {
  if (component.object_->isTemplate_ || component.isDoomed_ || component.hasEnded_) return;
  component.isDoomed_ = true;
  component.setDying(true);
  doomedComponents_.push_back(&component);
}

void World::destroyNow(SceneObject& object) {
  destroy(object);
  if (object.isDoomed_) callLastHooks(object);
}

static void gather(SceneObject& object, std::vector<SceneObject*>& objects) {
  objects.push_back(&object);
  for (SceneObject* child : object.children()) gather(*child, objects);
}

void World::callLastHooks(Component& component) {
  if (component.isActivated_) {
    component.isActivated_ = false;
    guarded(component.type().name, [&] { component.onDisabled(); });
  }
  if (component.hasEnded_) return;
  component.hasEnded_ = true;
  component.listenSubscriptions_.end();
  guarded(component.type().name, [&] { component.onDestroyed(); });
}

void World::callLastHooks(SceneObject& root) {
  if (root.isRemoved_) return;
  std::vector<SceneObject*> objects;
  gather(root, objects);
  for (SceneObject* object : objects) {
    for (size_t i = 0; i < object->components_.size(); ++i) {
      Component& component = *object->components_[i];
      if (!component.isActivated_ || !component.gone()) continue;  // moved out by an earlier hook: it lives on
      component.isActivated_ = false;
      guarded(component.type().name, [&] { component.onDisabled(); });
    }
    if (object->dying()) endRoutines(*object);
  }
  // From here on nothing moves out any more. Hooks may still add to the tree; that ends with it.
  for (bool hasMore = true; hasMore;) {
    hasMore = false;
    objects.clear();
    gather(root, objects);
    std::erase_if(objects, [](const SceneObject* object) { return object->isRemoved_; });
    for (SceneObject* object : objects) object->isRemoved_ = true;
    for (SceneObject* object : objects) {
      hasMore = true;
      for (size_t i = 0; i < object->components_.size(); ++i) callLastHooks(*object->components_[i]);
    }
  }
  if (root.retired()) return;  // a hook has destroyed the parent, and this object with it
  SceneObject* parent = root.parent_;
  root.unlink();
  retireTree(root);
  SceneObject::notifyChildrenChanged(parent);
}

void World::retireTree(SceneObject& object) {
  for (SceneObject* child : object.children_) retireTree(*child);
  for (const auto& component : object.components_) {
    updates_.remove(*component);
    lateUpdates_.remove(*component);
    hasLostEntry_ |= component->type().updateOrder == UpdateOrder::Entry;
    component->retire();
  }
  object.unlistName();
  object.retire();
  --count_;
  deadObjects_.emplace_back(&object);
}

static bool isEntry(const SceneObject* object) {
  return std::ranges::any_of(object->components(),
                             [](const auto& component) { return component->type().updateOrder == UpdateOrder::Entry; });
}

// Hooks and destructors of other objects still use the systems of the entry object. So scene objects go first, then
// persistent ones, and the entry object once all others are freed.
void World::removeDestroyed() {
  std::vector<Ref<SceneObject>> entryObjects;
  while (!doomedObjects_.empty() || !doomedComponents_.empty() || !deadObjects_.empty() || !deadComponents_.empty() ||
         !entryObjects.empty()) {
    std::vector<Component*> components;
    components.swap(doomedComponents_);
    for (Component* component : components) {
      if (component->object_->isRemoved_) continue;
      callLastHooks(*component);
      App::current().routines().stopAllOf(*component);
      updates_.remove(*component);
      lateUpdates_.remove(*component);
      component->retire();
      auto& list = component->object_->components_;
      const auto found =
          std::find_if(list.begin(), list.end(), [&](const auto& entry) { return entry.get() == component; });
      deadComponents_.push_back(std::move(*found));
      list.erase(found);
    }
    std::vector<SceneObject*> objects;
    objects.swap(doomedObjects_);
    const auto others = std::stable_partition(objects.begin(), objects.end(), isEntry);
    entryObjects.insert(entryObjects.end(), objects.begin(), others);
    objects.erase(objects.begin(), others);
    std::stable_partition(objects.begin(), objects.end(),
                          [](const SceneObject* object) { return !object->persistent(); });
    for (SceneObject* object : objects) callLastHooks(*object);
    if (!doomedObjects_.empty() || !doomedComponents_.empty()) continue;  // their hooks may still use removed objects
    if (deadObjects_.empty() && deadComponents_.empty()) {
      for (const auto& entry : std::exchange(entryObjects, {})) {
        if (SceneObject* object = entry.getUntilRemoved()) callLastHooks(*object);
      }
      continue;
    }

    // Destructors may end more.
    const auto deadComponents = std::move(deadComponents_);
    const auto deadObjects = std::move(deadObjects_);
    deadComponents_.clear();
    deadObjects_.clear();
  }
  if (hasLostEntry_) {
    hasLostEntry_ = false;
    base::endRun();
  }
}

void World::destroyAll() {
  const std::vector<SceneObject*> roots(roots_.begin(), roots_.end());
  for (SceneObject* root : roots) destroy(*root);
}

void World::destroyAllButPersistent() {
  const std::vector<SceneObject*> roots(roots_.begin(), roots_.end());
  for (SceneObject* root : roots) {
    if (!root->isPersistent_) destroy(*root);
  }
}

void destroy(const Ref<SceneObject>& object) {
  if (SceneObject* living = object.get()) World::current().destroy(*living);
}

void destroy(const Ref<Component>& component) {
  if (Component* living = component.get()) World::current().destroy(*living);
}

void destroyNow(const Ref<SceneObject>& object) {
  if (SceneObject* living = object.get()) World::current().destroyNow(*living);
}

void destroyLater(const Ref<SceneObject>& object, double seconds) {
  App::current().delayedCalls().add(object, {}, frameTime().now + seconds, {});
}

// Destroyed before they are detached: otherwise the rows of a hidden list would become active for a moment.
void destroyChildren(SceneObject& parent) {
  if (parent.gone()) return;  // they go with it
  const std::vector<SceneObject*> children(parent.children().begin(), parent.children().end());
  for (SceneObject* child : children) {
    destroy(child);
    child->setParent(nullptr);
  }
}

}  // namespace engine
