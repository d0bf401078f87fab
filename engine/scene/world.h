// All objects of the running game, and what happens to them when:
//
//   makeObject, copy   `onCreated` (parents first) and `onEnabled` run inside the call; `onStarted` waits for the
//                      frame, so callers can still set fields
//   destroy            Refs are empty at once; the object keeps its place and stays reachable until the end of the
//                      frame, when `onDisabled` and `onDestroyed` run. A child moved out before that lives on.
//
// Memory is freed only between frames, so a hook may destroy its own object.
#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "engine/scene/object.h"
#include "engine/scene/tick_list.h"

namespace engine {

// How a copy joins its parent: with its own pose and layer, or as a fresh child without a pose, drawn on the parent's
// layer.
enum class Attach { AsIs, Fresh };

class World {
 public:
  World();
  ~World();
  World(const World&) = delete;
  static World& current();  // throws when no game runs

  SceneObject& make(std::string_view name, SceneObject* parent = nullptr);
  // Also copies living objects: their authored fields. References inside the original point into the copy.
  SceneObject& copy(const SceneObject& original, SceneObject* parent = nullptr, Attach mode = Attach::AsIs);
  void destroy(SceneObject& object);
  void destroy(Component& component);
  void destroyNow(SceneObject& object);  // its last hooks run inside the call

  // The oldest active object of that name; "Panel/Icon" matches the end of its path.
  Found<SceneObject> find(std::string_view name) const;
  std::span<SceneObject* const> roots() const { return roots_; }
  template <class T>
  std::vector<T*> all(Search search = Search::Active) const {
    std::vector<T*> found;
    for (size_t i = 0; i < roots_.size(); ++i)
      roots_[i]->each<T>([&](T& component) { found.push_back(&component); }, search);
    return found;
  }
  template <class T>
  T* first(Search search = Search::Active) const {
    for (size_t i = 0; i < roots_.size(); ++i) {
      if (T* found = roots_[i]->below<T>(search)) return found;
    }
    return nullptr;
  }
  size_t count() const { return count_; }  // of all objects

  // For scenes: the children of a template become roots of their own.
  void copyChildren(const SceneObject& original, int scene);
  std::vector<SceneObject*> rootsOf(int scene) const;

  // Steps of the frame.
  void startPending();     // calls `onStarted` of the components that wait for it now
  void startAllPending();  // also of those that are created meanwhile, until none waits
  void update();
  void lateUpdate();
  void removeDestroyed();                    // removes destroyed objects, until none is left
  void callOnAll(void (*call)(Component&));  // for pause and quit; includes inactive components
  void destroyAll();
  void destroyAllButPersistent();

  // For templates: creates an object outside the scene whose hooks never run. The caller must free it with
  // `deleteTemplate`.
  static SceneObject& makeTemplate(std::string_view name, SceneObject* parent = nullptr);
  static SceneObject& copyIntoTemplate(const SceneObject& original, SceneObject* parent);
  static void deleteTemplate(SceneObject& original);

 private:
  friend class SceneObject;
  friend class Component;

  SceneObject& begin(SceneObject& object, SceneObject* parent);  // the life of a new object
  void addToWorld(SceneObject& object);
  void addToTickLists(Component& component);
  enum class Created : uint8_t { Now, Earlier };
  void activate(std::span<SceneObject* const> roots, Created created);
  void activate(SceneObject& root, Created created) {
    SceneObject* object = &root;
    activate({&object, 1}, created);
  }
  void callCreated(Component& component);
  void applyEnabled(Component& component);  // calls `onEnabled` or `onDisabled` if the flags have changed
  void applyEnabledBelow(SceneObject& object);
  void awaitStart(Component& component);
  static SceneObject& cloneTree(const SceneObject& original, SceneObject::Use use, uint64_t run);
  static void redirectRefs(SceneObject& object, uint64_t run);
  static void endRoutines(SceneObject& object);
  static void spreadActive(SceneObject& object, std::vector<SceneObject*>& changed);
  static void spreadDying(SceneObject& object);
  void callLastHooks(SceneObject& root);
  void callLastHooks(Component& component);
  void retireTree(SceneObject& object);

  std::vector<SceneObject*> roots_;
  size_t count_ = 0;
  int scene_ = 0;  // the scene that new root objects belong to
  TickList updates_{false}, lateUpdates_{true};
  std::vector<Ref<Component>> pendingStarts_;
  std::vector<SceneObject*> doomedObjects_;
  std::vector<Component*> doomedComponents_;
  std::vector<std::unique_ptr<SceneObject>> deadObjects_;
  std::vector<std::unique_ptr<Component>> deadComponents_;
  bool hasLostEntry_ = false;
};

// Functions for game code.
inline SceneObject& makeObject(std::string_view name, SceneObject* parent = nullptr) {
  return World::current().make(name, parent);
}
inline SceneObject& copy(const SceneObject& original, SceneObject* parent = nullptr, Attach mode = Attach::AsIs) {
  return World::current().copy(original, parent, mode);
}
// Does nothing if the object is gone already, or null.
void destroy(const Ref<SceneObject>& object);
void destroy(const Ref<Component>& component);
void destroyNow(const Ref<SceneObject>& object);
void destroyLater(const Ref<SceneObject>& object, double seconds);  // of game time
void destroyChildren(SceneObject& parent);  // detached at once, so new ones can take their places

}  // namespace engine
