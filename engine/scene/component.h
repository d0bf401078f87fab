// A piece of behaviour on a scene object. The scene calls its hooks, each guarded: an exception is reported and the
// frame goes on. `created` comes once, inside the call that makes the object; `enabled` and `disabled` alternate;
// `started` comes once, at the next point for it while active, before the first update; `destroyed` exactly once for
// every component, also if it was never active.
#pragma once

#include <string_view>

#include "base/data/event.h"
#include "base/data/inform.h"
#include "engine/scene/component_type.h"
#include "engine/scene/faults.h"
#include "engine/scene/ref.h"
#include "engine/scene/routine.h"

namespace engine {

class SceneObject;
class Transform;

enum class Keep { Local, World };  // which pose survives a change of parents

class Component : public Referable {
 public:
  Component();
  ~Component() override;

  SceneObject& object() const { return *object_; }  // good until the end of the frame that destroys it
  Transform& transform() const;
  const ComponentType& type() const { return *type_; }

  void enable(bool on);  // with hooks
  bool enabled() const { return enabled_; }
  bool active() const { return on_ && !gone(); }  // enabled, on an active object
  void tick(bool update, bool late);              // no hooks; pointer events and routines go on
  bool started() const { return started_; }

  // Hosted by the object: switching only this component off does not end it.
  RoutineRef start(Routine body);
  void stopRoutines();  // those that this component has started

  // Listens to an event until this component ends. What goes wrong in `call` is reported under our name and stays here:
  // whoever raised the event, a player's action for instance, must not fail because of a view. `call` may leave out the
  // arguments.
  template <class E, class F>
  void listen(E& event, F call);

  // A part of our object that must be there, by name or path.
  template <class T>
  T& child(std::string_view name) const;

  virtual void onCreated() {}
  virtual void onEnabled() {}
  virtual void onStarted() {}
  virtual void onUpdate() {}
  virtual void onLateUpdate() {}
  virtual void onDisabled() {}
  virtual void onDestroyed() {}
  virtual void onPaused(bool) {}
  virtual void onQuitting() {}

  // For what keeps itself in step with the tree, such as layout.
  virtual void onParentChanged(Keep) {}  // of its object; not called while the object is made
  virtual void onChildrenChanged() {}    // one came, went, moved or was switched
  virtual void onPlaceReset() {}         // its object lost its pose, as a fresh child; also before `created`
  virtual void onFieldChanged() {}       // a Watched field has another value

 private:
  friend class World;
  friend class SceneObject;
  friend class TickList;
  template <class T>
  friend class Watched;
  void fieldChanged();
  base::Subscriptions followed_;
  SceneObject* object_ = nullptr;
  const ComponentType* type_ = nullptr;
  int tickPlace_[2] = {-1, -1};
  bool enabled_ = true, update_ = true, late_ = true;
  bool on_ = false, created_ = false, started_ = false, pending_ = false;
  bool doomed_ = false, ended_ = false;
  Component* copy_ = nullptr;  // see SceneObject::copy_
};

template <class E, class F>
void Component::listen(E& event, F call) {
  followed_ += event.on([this, call = std::move(call)](auto&&... args) mutable {
    if (gone()) return;
    guarded(type().name, [&] { base::inform(call, std::forward<decltype(args)>(args)...); });
  });
}

}  // namespace engine
