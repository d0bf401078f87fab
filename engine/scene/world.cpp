/*
 * Creates, copies, switches and ticks the objects of the one running world, and makes and frees
 * templates. A live tree is built in full before it is linked, listed and activated, so its hooks
 * meet a finished tree. Activation calls onCreated, then onEnabled, and queues onStarted for
 * startPending; update hooks wait until that has run. Hooks may create or destroy objects, so the
 * loops around them go by index, over lists of their own or over Refs.
 */
#include "engine/scene/world.h"

#include <algorithm>

#include "base/data/per_run.h"
#include "base/error/error.h"
#include "base/tasks/thread_queue.h"
#include "engine/scene/copying.h"
#include "engine/scene/faults.h"
#include "engine/scene/names.h"

namespace engine {

static World* runningWorld = nullptr;

World::World() {
  if (runningWorld) throw base::BadOperation("Only one world can exist at a time.");
  if (!base::MainThread::isCurrent()) base::MainThread::adopt();
  runningWorld = this;
}

World::~World() {
  // The world stays current until everything is gone, so code that runs during the destruction can
  // still call current().
  destroyAll();
  removeDestroyed();
  runningWorld = nullptr;
}

World& World::current() {
  if (!runningWorld) throw base::BadOperation("No game is running.");
  return *runningWorld;
}

// ---- making and copying -------------------------------------------------------------------------------------------

void World::addToWorld(SceneObject& object) {
  object.isBeingBuilt_ = false;
  object.listName();
  ++count_;
  for (const auto& component : object.components_) addToTickLists(*component);
  for (SceneObject* child : object.children_) addToWorld(*child);
}

void World::addToTickLists(Component& component) {
  // Membership depends on the class alone. The component's own wantsUpdate_ and wantsLateUpdate_
  // are tested at each walk, so changing them needs no change to the lists.
  if (component.type_->updates) updates_.add(component);
  if (component.type_->updatesLate) lateUpdates_.add(component);
}

SceneObject& World::begin(SceneObject& object, SceneObject* parent) {
  object.scene_ = scene_;
  // Linking comes first because spreadActive reads the parent's state. spreadDying also has to
  // precede activate, since callCreated and applyEnabled pass over components that are gone.
  object.link(parent);
  addToWorld(object);
  spreadDying(object);
  activate(object, Created::Now);
  SceneObject::notifyChildrenChanged(parent);
  return object;
}

SceneObject& World::make(std::string_view name, SceneObject* parent) {
  if (parent && parent->isTemplate_) throw base::BadArgument("A live object cannot be placed below a template.");
  return begin(*new SceneObject(detail::takeName(name), SceneObject::Use::Live), parent);
}

// Numbers each copy operation. A copy_ pointer on an original counts only while its copyRun_
// equals the current number, so pointers left by earlier copies need no clearing.
static uint64_t copyRuns = 0;

// Copies a subtree without linking it or activating anything. Each original is left with a pointer
// to its copy, which redirectRefs needs afterwards: until then, references in the copied fields
// still lead to the original tree.
SceneObject& World::cloneTree(const SceneObject& original, SceneObject::Use use, uint64_t run) {
  SceneObject& object = *new SceneObject(detail::takeName(original.name_), use);
  object.isBeingBuilt_ = use == SceneObject::Use::Live;
  object.isActiveSelf_ = original.isActiveSelf_;
  object.layer_ = original.layer_;
  object.isPersistent_ = original.isPersistent_;
  object.transform_.copyPose(original.transform_);
  object.components_.reserve(original.components_.size());
  for (const auto& component : original.components_) {
    // A live original may contain parts that are already being destroyed; these are left out, as
    // are such children below. Templates are not asked.
    if (!original.isTemplate_ && component->gone()) continue;
    Component& copied = object.add(component->type());
    copied.isEnabled_ = component->isEnabled_;
    copied.wantsUpdate_ = component->wantsUpdate_;
    copied.wantsLateUpdate_ = component->wantsLateUpdate_;
    if (const base::Record* record = component->type().record) {
      detail::copyFields(*record, component->type().recordAddress(copied), component->type().recordAddress(*component));
    }
    component->copy_ = &copied;
  }
  object.children_.reserve(original.children_.size());
  for (const SceneObject* child : original.children_) {
    if (!original.isTemplate_ && child->gone()) continue;
    SceneObject& copied = cloneTree(*child, use, run);
    copied.parent_ = &object;
    object.children_.push_back(&copied);
  }
  original.copy_ = &object;
  original.copyRun_ = run;
  return object;
}

// Makes references inside the copy point at its own parts: if a button refers to a label in the
// same panel, the copied button must refer to the copied label. It can run only when the whole
// tree has been cloned, as a reference may lead to any part of it.
void World::redirectRefs(SceneObject& object, uint64_t run) {
  const auto counterpart = [](void* context, Referable* target) -> Referable* {
    const uint64_t run = *static_cast<uint64_t*>(context);
    if (target->kind() == Referable::Kind::Object) {
      const auto* targetObject = static_cast<SceneObject*>(target);
      return targetObject->copyRun_ == run ? targetObject->copy_ : nullptr;
    }
    if (target->kind() == Referable::Kind::Component) {
      const auto* targetComponent = static_cast<Component*>(target);
      // A component has no run number of its own and goes by that of its object.
      return targetComponent->object_->copyRun_ == run ? targetComponent->copy_ : nullptr;
    }
    return nullptr;  // assets are shared
  };
  for (const auto& component : object.components_) {
    const ComponentType& type = component->type();
    if (type.record) detail::redirect(*type.record, type.recordAddress(*component), &run, counterpart);
  }
  for (SceneObject* child : object.children_) redirectRefs(*child, run);
}

// Objects below that have a layer of their own keep it.
static void moveToLayer(SceneObject& object, int layer) {
  // Read before the layer is overwritten, because the children are compared with it. A child on
  // another layer ends the descent, so objects below that child stay put even if they are on the
  // old layer.
  const int before = object.layer();
  object.setLayer(layer);
  for (SceneObject* child : object.children()) {
    if (child->layer() == before) moveToLayer(*child, layer);
  }
}

SceneObject& World::copy(const SceneObject& original, SceneObject* parent, Attach mode) {
  if (parent && parent->isTemplate_) throw base::BadArgument("A copy cannot be placed below a template.");
  const uint64_t run = ++copyRuns;
  SceneObject& clone = cloneTree(original, SceneObject::Use::Live, run);
  redirectRefs(clone, run);
  // The new name is derived from the old entry, which may therefore be dropped only afterwards.
  detail::NameEntry* name = detail::takeCloneName(clone.name_);
  detail::dropName(clone.name_);
  clone.name_ = name;
  if (mode == Attach::Fresh) {
    // This also calls onPlaceReset on the components, at a point where the clone has neither its
    // parent nor its onCreated call yet.
    clone.transform_.reset();
    if (parent) moveToLayer(clone, parent->layer_);
  }
  return begin(clone, parent);
}

void World::copyChildren(const SceneObject& original, int scene) {
  // Stays set after the call, so objects that begin() adds later belong to this scene too.
  scene_ = scene;
  const uint64_t run = ++copyRuns;
  std::vector<SceneObject*> clones;
  // All children are cloned under one run number before any reference is redirected, so that
  // references from one root to another also find their copies.
  for (const SceneObject* child : original.children_) clones.push_back(&cloneTree(*child, SceneObject::Use::Live, run));
  for (SceneObject* root : clones) {
    redirectRefs(*root, run);
    root->scene_ = scene;
    root->link(nullptr);
    addToWorld(*root);
  }
  // Waits until every root is linked and listed, so that the first hook can already find objects
  // of the other roots.
  activate(clones, Created::Now);
}

std::vector<SceneObject*> World::rootsOf(int scene) const {
  std::vector<SceneObject*> found;
  std::copy_if(roots_.begin(), roots_.end(), std::back_inserter(found),
               [&](auto* root) { return root->scene_ == scene && !root->gone(); });
  return found;
}

SceneObject& World::makeTemplate(std::string_view name, SceneObject* parent) {
  // Goes through neither addToWorld nor activate, so a template is not counted or ticked and none
  // of its hooks are called here.
  SceneObject& object = *new SceneObject(detail::takeName(name), SceneObject::Use::Template);
  object.link(parent);
  return object;
}

SceneObject& World::copyIntoTemplate(const SceneObject& original, SceneObject* parent) {
  const uint64_t run = ++copyRuns;
  SceneObject& clone = cloneTree(original, SceneObject::Use::Template, run);
  redirectRefs(clone, run);
  clone.link(parent);
  return clone;
}

void World::deleteTemplate(SceneObject& original) {
  if (!original.isTemplate_) throw base::BadArgument("Only templates can be unloaded; destroy live objects instead.");
  original.unlink();
  const auto free = [](auto& self, SceneObject* object) -> void {
    // Children go first, because the list that leads to them is part of the parent. The lambda is
    // handed to itself since it has no other way to recurse.
    for (SceneObject* child : object->children_) self(self, child);
    delete object;
  };
  free(free, &original);
}

// ---- switching on and off -----------------------------------------------------------------------------------------

void World::spreadActive(SceneObject& object, std::vector<SceneObject*>& changed) {
  const bool isActive = object.isActiveSelf_ && (!object.parent_ || object.parent_->isActive_);
  // The state of everything below depends on this one and on switches that have not been touched,
  // so the descent can end here. Switching on a child of an inactive parent thus changes nothing
  // yet.
  if (isActive == object.isActive_) return;
  object.isActive_ = isActive;
  changed.push_back(&object);
  for (SceneObject* child : object.children_) spreadActive(*child, changed);
}

// Goes by the objects' own switches and ignores what is above the root, so a new tree placed below
// an inactive parent still gets its onCreated calls.
static void gatherSwitchedOn(SceneObject& object, std::vector<SceneObject*>& found) {
  if (!object.activeSelf()) return;
  found.push_back(&object);
  for (SceneObject* child : object.children()) gatherSwitchedOn(*child, found);
}

static bool switchedOnWithin(const SceneObject& object, std::span<SceneObject* const> roots) {
  // Asked again before each call, since an earlier hook may have switched off or moved an object.
  // Parents above the activated root do not matter.
  for (const SceneObject* node = &object; node; node = node->parent()) {
    if (!node->activeSelf()) return false;
    if (std::find(roots.begin(), roots.end(), node) != roots.end()) return true;
  }
  return false;  // moved away, where its new place decides
}

// Hooks may do anything, but memory stays until the end of the frame: the lists hold, and flags are read before each
// call.
void World::activate(std::span<SceneObject* const> roots, Created created) {
  const bool areNew = created == Created::Now;
  std::vector<SceneObject*> changed, born;
  for (SceneObject* root : roots) {
    spreadActive(*root, changed);
    if (areNew) gatherSwitchedOn(*root, born);
  }
  // Every onCreated of this activation is attempted before the first onEnabled, so onEnabled can
  // rely on its neighbours having been set up. For objects that are not new, this catches up on
  // those that were switched off until now.
  for (SceneObject* object : areNew ? born : changed) {
    for (size_t i = 0; i < object->components_.size(); ++i) {
      if (object->isActive_ || (areNew && switchedOnWithin(*object, roots))) callCreated(*object->components_[i]);
    }
  }
  for (SceneObject* object : changed) {
    for (size_t i = 0; i < object->components_.size(); ++i) applyEnabled(*object->components_[i]);
    if (!object->isActive_) endRoutines(*object);
  }
}

void World::callCreated(Component& component) {
  if (component.wasCreated_ || component.gone()) return;
  // Set before the call, so that a nested activation started by the hook cannot call it a second
  // time.
  component.wasCreated_ = true;
  guarded(component.type().name, [&] { component.onCreated(); });
}

void World::applyEnabled(Component& component) {
  if (component.hasEnded_) return;
  // Works out the state the component should have and compares it with the one it was last told,
  // so it can be called after any change and calls a hook only on a real difference. A component
  // that is gone can still be switched off, but not on.
  const bool isOn = component.isEnabled_ && component.wasCreated_ && component.object_->isActive_;
  if (isOn == component.isActivated_ || (isOn && component.gone())) return;
  // Recorded before either hook runs: a hook that switches the component again then compares
  // against the new state.
  component.isActivated_ = isOn;
  if (!isOn) {
    guarded(component.type().name, [&] { component.onDisabled(); });
    return;
  }
  awaitStart(component);
  guarded(component.type().name, [&] { component.onEnabled(); });
}

void World::awaitStart(Component& component) {
  // wasStarted_ rules out a second onStarted for good, while isStartPending_ keeps a component
  // that is switched off and on again from being queued twice.
  if (component.wasStarted_ || component.isStartPending_) return;
  component.isStartPending_ = true;
  pendingStarts_.push_back(&component);
}

// After an object was moved out of a dying parent: calls the hooks it missed meanwhile.
void World::applyEnabledBelow(SceneObject& object) {
  for (size_t i = 0; i < object.components_.size(); ++i) {
    Component& component = *object.components_[i];
    applyEnabled(component);
    // startPending may have dropped this component's start while its parent was dying. If it
    // stayed activated all along, applyEnabled sees no difference, so the start has to be queued
    // again here.
    if (component.active()) awaitStart(component);
  }
  for (size_t i = 0; i < object.children_.size(); ++i) applyEnabledBelow(*object.children_[i]);
}

// ---- steps of the frame -------------------------------------------------------------------------------------------

void World::startPending() {
  std::vector<Ref<Component>> waiting;
  // Starts queued by the hooks below go into the now empty member and wait for the next round. The
  // Refs are needed because a hook can remove components that are still waiting.
  waiting.swap(pendingStarts_);
  for (const Ref<Component>& ref : waiting) {
    Component* component = ref.getUntilRemoved();
    if (!component) continue;
    // Cleared before the checks: if it stayed set on a component that is passed over, awaitStart
    // would never queue it again.
    component->isStartPending_ = false;
    if (!component->isActivated_ || component->gone())
      continue;  // again when switched on, or moved out of a dying parent
    component->wasStarted_ = true;
    guarded(component->type().name, [&] { component->onStarted(); });
  }
}

void World::startAllPending() {
  constexpr int kMaxRounds = 100;  // starting objects may create others, but not endlessly: the rest waits a frame
  // If each started object creates one more, a call gets through 100 of them, in rounds 0 to 99,
  // and leaves the next in the queue.
  for (int round = 0; !pendingStarts_.empty(); ++round) {
    if (round == kMaxRounds) return reportWarning("Objects keep creating new objects when they start.");
    startPending();
  }
}

// Like `guarded`, but called thousands of times a frame: the name is only looked up after an exception.
template <class F>
static void callHook(const Component& component, F&& hook) {
  try {
    hook();
  } catch (...) {
    reportFault(component.type().name, std::current_exception());
  }
}

void World::update() {
  updates_.walk([](Component& component) {
    // Read when the component's turn comes, so one that an earlier hook in the same walk has
    // switched off or destroyed is passed over.
    if (component.isActivated_ && component.wasStarted_ && component.wantsUpdate_ && !component.gone())
      callHook(component, [&] { component.onUpdate(); });
  });
}

void World::lateUpdate() {
  lateUpdates_.walk([](Component& component) {
    if (component.isActivated_ && component.wasStarted_ && component.wantsLateUpdate_ && !component.gone())
      callHook(component, [&] { component.onLateUpdate(); });
  });
}

void World::callOnAll(void (*call)(Component&)) {
  // Gathered before the first call, so components created by the calls are not visited, and those
  // destroyed on the way are dropped when their Ref is read.
  std::vector<Ref<Component>> members;
  for (Component* component : all<Component>(Search::All)) members.push_back(component);
  for (const Ref<Component>& ref : members) {
    if (Component* component = ref.get(); component && component->wasCreated_)
      guarded(component->type().name, [&] { call(*component); });
  }
}

// Looks up the last part of the path by name and checks the rest upwards, parent by parent. For
// "board/row/Title" it goes through the objects named Title until one has the parent "row" and
// above that "board". The path need not begin at a root, so "row/Title" finds the same object.
Found<SceneObject> World::find(std::string_view name) const {
  // Most names have no slash, and a forward search finds that out faster.
  const size_t slash = name.find('/') == name.npos ? name.npos : name.rfind('/');
  const detail::NameEntry* entry = detail::findName(slash == std::string_view::npos ? name : name.substr(slash + 1));
  for (SceneObject* object = entry ? entry->first : nullptr; object; object = object->nextNamesake_) {
    // Passed over rather than ending the search, so an active namesake further on can still be
    // found.
    if (!object->isActive_ || object->gone()) continue;
    std::string_view rest = slash == std::string_view::npos ? std::string_view() : name.substr(0, slash);
    const SceneObject* ancestor = object->parent_;
    while (!rest.empty() && ancestor) {
      const size_t cut = rest.rfind('/');
      if (ancestor->name() != (cut == std::string_view::npos ? rest : rest.substr(cut + 1))) break;
      rest = cut == std::string_view::npos ? std::string_view() : rest.substr(0, cut);
      ancestor = ancestor->parent_;
    }
    // Something is left over if a name differed or the parents ran out; then the next namesake is
    // tried.
    if (rest.empty()) return {object, nullptr, ""};
  }
  return {nullptr, nullptr, detail::lastingPlace(name)};
}

}  // namespace engine
