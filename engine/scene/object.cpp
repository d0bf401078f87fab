/*
 * Keeps the scene tree: each linked object sits in its parent's child list or, as a live root, in
 * the world's list of roots, and owns its components. Moves go through unlink and link; a live
 * object then lets World update its dying and active state and tells its own components and both
 * parents. Templates share the tree code but skip the root list, the name lists and the hooks.
 */
#include "engine/scene/object.h"

#include <algorithm>
#include <unordered_set>

#include "base/error/error.h"
#include "engine/scene/app.h"
#include "engine/scene/faults.h"
#include "engine/scene/names.h"

namespace engine {

// Takes over one use of the name entry, already counted by the caller; the destructor gives it
// back.
SceneObject::SceneObject(detail::NameEntry* name, Use use)
    : Referable(Kind::Object), transform_(*this), name_(name), isTemplate_(use == Use::Template) {}

SceneObject::~SceneObject() { detail::dropName(name_); }

const std::string& SceneObject::name() const { return name_->text; }

void SceneObject::rename(std::string_view name) {
  // Taken before the old entry is dropped, so renaming to the same text cannot give up the last
  // use of the entry that is kept.
  detail::NameEntry* entry = detail::takeName(name);
  const bool isListed = !isTemplate_ && !isRemoved_;
  // Edits the list of the entry in name_, so it has to run before name_ changes.
  if (isListed) unlistName();
  detail::dropName(name_);
  name_ = entry;
  if (isListed) listName();
}

// Appends at the tail, so namesakes stay in the order in which they were listed.
void SceneObject::listName() {
  previousNamesake_ = name_->last;
  nextNamesake_ = nullptr;
  (name_->last ? name_->last->nextNamesake_ : name_->first) = this;
  name_->last = this;
}

// The object must be in the list of its current name. With A, B, C, taking out B joins A and C;
// taking out the only one leaves first and last null.
void SceneObject::unlistName() {
  (previousNamesake_ ? previousNamesake_->nextNamesake_ : name_->first) = nextNamesake_;
  (nextNamesake_ ? nextNamesake_->previousNamesake_ : name_->last) = previousNamesake_;
}

void SceneObject::setActive(bool on) {
  if (isActiveSelf_ == on) return;
  isActiveSelf_ = on;
  // Here only the flag is stored: neither templates nor objects still being built get hooks from
  // this call.
  if (isTemplate_ || isBeingBuilt_) return;
  World::current().activate(*this, World::Created::Earlier);
  notifyChildrenChanged(parent_);
}

void SceneObject::setLayers(int layer) {
  setLayer(layer);
  for (SceneObject* child : children_) child->setLayers(layer);
}

SceneObject& SceneObject::root() {
  SceneObject* top = this;
  while (top->parent_) top = top->parent_;
  return *top;
}

bool SceneObject::isBelow(const SceneObject& other) const {
  for (const SceneObject* object = this; object; object = object->parent_) {
    if (object == &other) return true;
  }
  return false;
}

void SceneObject::unlink() {
  // A template without a parent is in no list, as link does not enter it among the roots.
  if (isTemplate_ && !parent_) return;
  // scene_ counts only for roots, and this object may become one, so it takes the value of its old
  // root while parent_ still leads there.
  if (parent_) scene_ = root().scene_;
  auto& list = parent_ ? parent_->children_ : World::current().roots_;
  list.erase(std::find(list.begin(), list.end(), this));
  parent_ = nullptr;
}

void SceneObject::link(SceneObject* parent) {
  parent_ = parent;
  if (parent) {
    parent->children_.push_back(this);
  } else if (!isTemplate_) {
    World::current().roots_.push_back(this);
  }
  transform_.markChanged();
}

void SceneObject::setParent(SceneObject* parent, Keep keep) {
  if (parent == parent_) return;
  // isBelow is true for the object itself too, so this refuses both itself and its descendants as
  // parent; a cycle would make root() loop forever.
  if (parent && parent->isBelow(*this)) throw base::BadArgument("An object cannot be placed below itself.");
  if (parent && parent->isTemplate_ != isTemplate_)
    throw base::BadArgument("A template cannot be a parent or child of a live object: copy the template.");
  if (isRemoved_) return reportWarning(name() + " is being destroyed and can no longer be moved.");
  // World values have to be read before the move, since they depend on the old parent.
  const glm::vec3 position = transform_.position(), scale = transform_.scale();
  const glm::quat rotation = transform_.rotation();
  SceneObject* oldParent = parent_;
  unlink();
  link(parent);
  if (keep == Keep::World) {
    transform_.setPosition(position);
    transform_.setRotation(rotation);
    const glm::vec3 parentScale = parent ? parent->transform_.scale() : glm::vec3(1);
    // If the parent's scale is 0 it keeps its own scale, or it would stay invisible when the parent grows.
    const glm::vec3 localScale = transform_.localScale();
    const auto part = [](float total, float outer, float local) { return outer != 0 ? total / outer : local; };
    // Under a parent of scale 2, a total scale of 6 becomes a local scale of 3.
    transform_.setLocalScale({part(scale.x, parentScale.x, localScale.x), part(scale.y, parentScale.y, localScale.y),
                              part(scale.z, parentScale.z, localScale.z)});
  }
  if (isTemplate_) return;
  // Worked out before spreadDying, which may change the dying state: the object was dying, its new
  // place is not, and it is not doomed itself.
  const bool isRevived = dying() && !(parent && parent->dying()) && !isDoomed_;
  World::spreadDying(*this);
  notifyParentChanged(keep);
  World::current().activate(*this, World::Created::Earlier);
  if (isRevived) World::current().applyEnabledBelow(*this);
  notifyChildrenChanged(oldParent);
  notifyChildrenChanged(parent);
}

int SceneObject::siblingIndex() const {
  const auto& list = parent_ ? parent_->children_ : World::current().roots_;
  return static_cast<int>(std::find(list.begin(), list.end(), this) - list.begin());
}

void SceneObject::setSiblingIndex(int index) {
  auto& list = parent_ ? parent_->children_ : World::current().roots_;
  const auto from = std::find(list.begin(), list.end(), this);
  // A negative index means first, one past the end means last.
  const auto to = list.begin() + std::clamp(index, 0, static_cast<int>(list.size()) - 1);
  if (from == to) return;
  // Rotating shifts only the siblings in between. In A B C D, moving A to index 2 gives B C A D;
  // moving D to index 1 gives A D B C.
  if (from < to) {
    std::rotate(from, from + 1, to + 1);
  } else {
    std::rotate(to, from, from + 1);
  }
  if (!isTemplate_) notifyChildrenChanged(parent_);
}

void SceneObject::notifyParentChanged(Keep keep) {
  // Walks by index and rereads the size, because a hook may add components and make the vector
  // reallocate.
  for (size_t i = 0; i < components_.size(); ++i) {
    Component& component = *components_[i];
    guarded(component.type().name, [&] { component.onParentChanged(keep); });
  }
}

void SceneObject::notifyChildrenChanged(SceneObject* parent) {
  // A null parent stands for the root level, where no component is to be told.
  if (!parent || parent->isRemoved_ || parent->isBeingBuilt_) return;
  for (size_t i = 0; i < parent->components_.size(); ++i) {
    Component& component = *parent->components_[i];
    guarded(component.type().name, [&] { component.onChildrenChanged(); });
  }
}

Component& SceneObject::add(const ComponentType& type) {
  if (isRemoved_) throw base::NoObject(name() + " is being destroyed and takes no more components.");
  std::unique_ptr<Component> newComponent(type.make());
  // Stays valid after the move below, which hands over the pointer but leaves the component in
  // place.
  Component& component = *newComponent;
  component.object_ = this;
  component.type_ = &type;
  components_.push_back(std::move(newComponent));
  if (isTemplate_ || isBeingBuilt_) return component;
  // A component added to a dying object is dying too, so Refs to it test as empty like those to
  // the object.
  component.setDying(dying());
  World& world = World::current();
  world.addToTickLists(component);
  world.callCreated(component);
  world.applyEnabled(component);
  return component;
}

RoutineRef SceneObject::startRoutine(Routine body, Component* starter) {
  return App::current().routines().start(std::move(body), *this, starter);
}

// Takes one step of the path per level. If several children share a name, each is tried in turn:
// for "Row/Icon", a first Row without an Icon does not end the search.
SceneObject* SceneObject::findPath(std::string_view path) const {
  const size_t slash = path.find('/');
  for (SceneObject* child : children_) {
    if (child->gone() || child->name() != path.substr(0, slash)) continue;
    if (slash == std::string_view::npos) return child;
    if (SceneObject* found = child->findPath(path.substr(slash + 1))) return found;
  }
  return nullptr;
}

// Direct children first.
SceneObject* SceneObject::findName(std::string_view name) const {
  for (SceneObject* child : children_) {
    if (!child->gone() && child->name() == name) return child;
  }
  // Reached only if no direct child fits. Each child's whole subtree is searched before the next
  // child's, and those below a child that is gone are left out.
  for (const SceneObject* child : children_) {
    SceneObject* found = child->gone() ? nullptr : child->findName(name);
    if (found) return found;
  }
  return nullptr;
}

Found<SceneObject> SceneObject::find(std::string_view name) const {
  SceneObject* found = name.find('/') == std::string_view::npos ? findName(name) : findPath(name);
  return {found, this, found ? "" : detail::lastingPlace(name)};
}

// The set keeps each text once and never moves its strings, even when it grows, so the returned
// pointer lasts and can be kept in a Found.
const char* detail::lastingPlace(std::string_view path) {
  static std::unordered_set<std::string> places;  // limited by the number of paths used in the code
  return places.insert(" at " + std::string(path)).first->c_str();
}

void detail::throwMissing(const SceneObject* searched, std::string_view type, const char* where) {
  std::string path = searched ? searched->name() : "The scene";
  // Puts each ancestor in front, so the path reads from the root down.
  for (const SceneObject* parent = searched ? searched->parent() : nullptr; parent; parent = parent->parent())
    path = parent->name() + "/" + path;
  // Cuts off the namespaces: "engine::Label" becomes "Label", and the message may read "Panel has
  // no Label at Body."
  const size_t space = type.rfind(':');
  throw base::NoObject(path + " has no " + std::string(type.substr(space == std::string_view::npos ? 0 : space + 1)) +
                       where + ".");
}

// ---- components ---------------------------------------------------------------------------------------------------

Component::Component() : Referable(Kind::Component) {}
Component::~Component() = default;

Transform& Component::transform() const { return object_->transform(); }

void Component::setEnabled(bool on) {
  if (isEnabled_ == on) return;
  isEnabled_ = on;
  // Without an object yet, as in a constructor, only the flag is kept; add applies it later.
  if (object_ && !object_->isTemplate_ && !object_->isBeingBuilt_) World::current().applyEnabled(*this);
}

// Passes itself as starter, so that stopRoutines finds these routines and leaves others on the
// same object running.
RoutineRef Component::start(Routine body) { return object_->startRoutine(std::move(body), this); }
void Component::stopRoutines() { App::current().routines().stopAllOf(*this); }

void Component::fieldChanged() {
  if (object_ && !object_->isTemplate_ && !object_->isBeingBuilt_) onFieldChanged();
}

void Component::setUpdates(Updates hooks) {
  wantsUpdate_ = hooks == Updates::Update || hooks == Updates::Both;
  wantsLateUpdate_ = hooks == Updates::LateUpdate || hooks == Updates::Both;
}

}  // namespace engine
