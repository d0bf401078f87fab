// A piece of behaviour on a scene object. The scene calls its hooks, each guarded: an exception is reported and the
// frame continues. `onCreated` is called once, while the object is created; `onEnabled` and `onDisabled` alternate;
// `onStarted` is called once, at the next opportunity while active, before the first update; `onDestroyed` exactly once
// for every component, even if it was never active.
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

enum class Keep { Local, World };  // which pose is kept when the parent changes

class Component : public Referable {
 public:
  Component();
  ~Component() override;

  SceneObject& object() const { return *object_; }  // good until the end of the frame that destroys it
  Transform& transform() const;
  const ComponentType& type() const { return *type_; }

  void setEnabled(bool on);  // calls the hooks
  bool enabled() const { return isEnabled_; }
  bool active() const { return isActivated_ && !gone(); }  // enabled, on an active object
  enum class Updates { None, Update, LateUpdate, Both };
  void setUpdates(Updates hooks);  // which update hooks are called; pointer events and routines continue
  bool started() const { return wasStarted_; }

  // Hosted by the object: switching only this component off does not end it.
  RoutineRef start(Routine body);
  void stopRoutines();  // those that this component has started

  // Listens to an event until this component is destroyed. Exceptions in `call` are reported under the component's name
  // and go no further: a fault in a view must not fail the player's action that raised the event. `call` may omit the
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

  // For components that follow changes of the tree, such as layout.
  virtual void onParentChanged(Keep) {}  // the object got another parent; not called while it is created
  virtual void onChildrenChanged() {}    // a child was added, removed, moved or switched
  virtual void onPlaceReset() {}         // the object's pose was reset, as for a new child; may come before `onCreated`
  virtual void onFieldChanged() {}       // a Watched field has another value

 private:
  friend class World;
  friend class SceneObject;
  friend class TickList;
  template <class T>
  friend class Watched;
  void fieldChanged();
  base::Subscriptions listenSubscriptions_;
  SceneObject* object_ = nullptr;
  const ComponentType* type_ = nullptr;
  int tickPlace_[2] = {-1, -1};
  bool isEnabled_ = true, wantsUpdate_ = true, wantsLateUpdate_ = true;
  bool isActivated_ = false, wasCreated_ = false, wasStarted_ = false, isStartPending_ = false;
  bool isDoomed_ = false, hasEnded_ = false;
  Component* copy_ = nullptr;  // see SceneObject::copy_
};

template <class E, class F>
void Component::listen(E& event, F call) {
  listenSubscriptions_ += event.on([this, call = std::move(call)](auto&&... args) mutable {
    if (gone()) return;
    guarded(type().name, [&] { base::inform(call, std::forward<decltype(args)>(args)...); });
  });
}

}  // namespace engine
