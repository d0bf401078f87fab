// A node of the scene: a name, a place, a layer, components and children. Made with `makeObject` or `copy`, ended with
// `destroy`; see world.h for what happens when.
#pragma once

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/scene/component.h"
#include "engine/scene/found.h"
#include "engine/scene/transform.h"

namespace engine {

namespace detail {
struct NameEntry;
}

enum class Search { Active, All };  // whether inactive objects count

class SceneObject final : public Referable {
 public:
  ~SceneObject() override;

  const std::string& name() const;
  void rename(std::string_view name);
  Transform& transform() { return transform_; }
  const Transform& transform() const { return transform_; }

  bool activeSelf() const { return isActiveSelf_; }
  bool active() const { return isActive_; }  // it and all above it are switched on
  void setActive(bool on);
  RoutineRef start(Routine body) { return startRoutine(std::move(body), nullptr); }
  int layer() const { return layer_; }
  void setLayer(int layer) { layer_ = static_cast<uint8_t>(layer); }
  void setLayers(int layer);  // with all below
  bool persistent() const { return isPersistent_; }
  void setPersistent(bool on) { isPersistent_ = on; }  // survives the load of another scene
  bool isTemplate() const { return isTemplate_; }      // only to be copied: no hooks, not in the scene

  SceneObject* parent() const { return parent_; }
  SceneObject& root();
  std::span<SceneObject* const> children() const { return children_; }  // includes those being destroyed
  void setParent(SceneObject* parent, Keep keep = Keep::Local);         // as last child
  int siblingIndex() const;
  void setSiblingIndex(int index);
  bool isBelow(const SceneObject& other) const;  // true for itself too

  std::span<const std::unique_ptr<Component>> components() const { return components_; }
  template <class T>
  T& add() {
    return static_cast<T&>(add(ComponentType::of<T>()));
  }
  Component& add(const ComponentType& type);

  // The first component of this class, of a subclass, or with this interface. Null if there is none.
  template <class T>
  T* get() const;
  template <class T>
  T& getOrAdd() {
    T* found = get<T>();
    return found ? *found : add<T>();
  }
  template <class T>
  T* above(Search search = Search::All) const;  // the nearest, this object included
  template <class T>
  T* below(Search search = Search::Active) const;  // parents first, siblings in order, this object included
  template <class T>
  std::vector<T*> all(Search search = Search::Active) const;
  template <class T, class F>
  void each(F&& visit, Search search = Search::Active) const;

  // Below this object, inactive ones too: a name, found depth first, or a path "Panel/Row/Icon" of children.
  Found<SceneObject> find(std::string_view name) const;

  // The same for what must exist; if missing, throws a NoObject that says where. On this object, or on a child:
  // child<Label>("Body").setText(text).
  template <class T>
  T& need() const {
    return *Found<T>(get<T>(), this, "");
  }
  template <class T>
  T& child(std::string_view name) const;
  SceneObject& child(std::string_view name) const { return *find(name); }

 private:
  friend class World;
  friend class Component;
  enum class Use : uint8_t { Live, Template };
  SceneObject(detail::NameEntry* name, Use use);
  RoutineRef startRoutine(Routine body, Component* starter);
  SceneObject* findPath(std::string_view path) const;
  SceneObject* findName(std::string_view name) const;
  void listName();
  void unlistName();
  void unlink();
  void link(SceneObject* parent);
  void notifyParentChanged(Keep keep);
  static void notifyChildrenChanged(SceneObject* parent);

  Transform transform_;
  detail::NameEntry* name_;
  SceneObject *previousNamesake_ = nullptr, *nextNamesake_ = nullptr;
  SceneObject* parent_ = nullptr;
  std::vector<SceneObject*> children_;
  std::vector<std::unique_ptr<Component>> components_;
  mutable SceneObject* copy_ = nullptr;  // its latest copy, made in copy operation copyRun_
  mutable uint64_t copyRun_ = 0;
  int scene_ = 0;  // only used for roots
  uint8_t layer_ = 0;
  bool isActiveSelf_ = true, isActive_ = false, isPersistent_ = false;
  const bool isTemplate_;
  bool isDoomed_ = false, isRemoved_ = false, isBeingBuilt_ = false;
};

namespace detail {

// The offset from a component to its T part is the same for all objects of a class: computed once, then cached.
class CastTable {
 public:
  static constexpr std::ptrdiff_t kUnknown = -1, kNever = -2;
  std::ptrdiff_t& at(int type) {
    if (static_cast<size_t>(type) >= offsets_.size()) offsets_.resize(type + 16, kUnknown);
    return offsets_[type];
  }

 private:
  std::vector<std::ptrdiff_t> offsets_;
};

template <class T>
T* cast(Component& component) {
  static CastTable table;
  std::ptrdiff_t& offset = table.at(component.type().index);
  if (offset == CastTable::kUnknown) {
    T* found = dynamic_cast<T*>(&component);
    auto* wholeObject = static_cast<char*>(dynamic_cast<void*>(&component));
    offset = found ? reinterpret_cast<char*>(found) - wholeObject : CastTable::kNever;
    return found;
  }
  if (offset == CastTable::kNever) return nullptr;
  return reinterpret_cast<T*>(static_cast<char*>(dynamic_cast<void*>(&component)) + offset);
}

}  // namespace detail

template <class T>
T* SceneObject::get() const {
  for (const auto& component : components_) {
    if (T* found = detail::cast<T>(*component); found && !component->gone()) return found;
  }
  return nullptr;
}

template <class T>
T* SceneObject::above(Search search) const {
  for (const SceneObject* object = this; object; object = object->parent_) {
    if (search == Search::Active && !object->isActive_) continue;
    if (T* found = object->get<T>()) return found;
  }
  return nullptr;
}

template <class T>
T* SceneObject::below(Search search) const {
  if ((search == Search::Active && !isActive_) || gone()) return nullptr;
  if (T* found = get<T>()) return found;
  for (const SceneObject* child : children_) {
    if (T* found = child->below<T>(search)) return found;
  }
  return nullptr;
}

template <class T>
T& SceneObject::child(std::string_view name) const {
  const SceneObject* object = find(name);
  T* found = object ? object->get<T>() : nullptr;
  return *Found<T>(found, this, found ? "" : detail::lastingPlace(name));
}

template <class T, class F>
void SceneObject::each(F&& visit, Search search) const {
  if ((search == Search::Active && !isActive_) || gone()) return;
  for (size_t i = 0; i < components_.size(); ++i) {
    if (T* found = detail::cast<T>(*components_[i]); found && !components_[i]->gone()) visit(*found);
  }
  for (size_t i = 0; i < children_.size(); ++i) children_[i]->each<T>(visit, search);
}

template <class T>
std::vector<T*> SceneObject::all(Search search) const {
  std::vector<T*> found;
  each<T>([&](T& component) { found.push_back(&component); }, search);
  return found;
}

template <class T>
T& Component::child(std::string_view name) const {
  return object().child<T>(name);
}

}  // namespace engine
