// Binders that put copies of templates below a view model: one, one for each element of a list, or a row of other
// binders one after the other.
#pragma once

#include "game/ui/binding/binder.h"

namespace game {

// One copy; the host may name the template, and change it.
class UIPrefabSpawnBinder final : public ViewModelBinder {
 public:
  engine::Ref<engine::SceneObject> prefabToSpawn;
  engine::Ref<engine::SceneObject> spawnAnchor;  // it stands below this one, else below its own object
  BoundProperty bindProperty;                    // the template's path
  bool clearPrefabToSpawnOnBind = false;         // the path is read anew each time
  bool onlyRespawnOnChange = false;              // of the path
  bool BindIsToggle = false;                     // the next bind takes it away
  bool KeepInstance = false;                     // it stays for good
  bool destroyOnUnload = false;                  // it goes when the binder is switched off
  bool initializeSpawnedViewModel = false;       // with this value alone, instead of `bindProperties`
  BoundProperty initializeBindProperty;
  base::Event<> OnSpawned;

  void FreeInstance();
  void onDisabled() override;

 protected:
  void HandlePropertyChanged(std::string_view name) override;
  void OnSpawn() override;

 private:
  engine::Ref<engine::SceneObject> instance_;
  std::string oldName_;
};

// One copy that fills the rectangle, and gets its values once all of them are there.
class SimplePrefabSpawnBinder final : public ViewModelBinder {
 public:
  engine::Ref<engine::SceneObject> prefabToSpawn;
  BoundProperty PrefabProperty;
  void onCreated() override;

 protected:
  void HandlePropertyChanged(std::string_view name) override;
  void OnBind() override;
  void OnSpawn() override;

 private:
  engine::Ref<engine::SceneObject> instance_;
  std::string lastName_;
};

// Chooses the template of an element; a host offers it as a property.
using PrefabProvider = std::function<engine::Ref<engine::SceneObject>(const base::Any& element)>;

// A copy for each element of a list. The copy's view model is initialized with the element and its place, counted from
// 1.
class UILayoutViewModelBinder final : public UIBinderBase {
 public:
  UILayoutViewModelBinder() { bindEvents = BindEvents::Start; }
  engine::Ref<engine::SceneObject> prefabToSpawn;
  BoundProperty bindProperty;
  ReadProperty prefabProviderProperty;
  bool reuseObjects = false;  // elements that stay keep their copies
  bool dontBindIfInActive = false;
  bool manualBind = false;  // changes of the property alone do nothing
  void onCreated() override;

 protected:
  void HandlePropertyChanged(std::string_view name) override;
  void OnBind() override;

 private:
  struct Made {
    base::Any element;
    engine::Ref<engine::SceneObject> object;
  };
  std::vector<Made> made_;
};

// Makes other binders bind one after the other, each after a pause: things appear in turn.
class UITimedBindQueueBinder final : public UIBinderBase {
 public:
  BoundProperty bindProperty;  // given: only while it is true
  std::vector<engine::Ref<UIBinderBase>> BinderQueue;
  std::vector<float> BindDurations;  // after each of them
  float startDelay = 0;

 protected:
  void OnBind() override;

 private:
  static engine::Routine run(engine::Ref<UITimedBindQueueBinder> self);
  engine::RoutineRef running_;
};

}  // namespace game

BINDABLE(UIPrefabSpawnBinder, ViewModelBinder, prefabToSpawn, spawnAnchor, bindProperty, clearPrefabToSpawnOnBind,
         onlyRespawnOnChange, BindIsToggle, KeepInstance, destroyOnUnload, initializeSpawnedViewModel,
         initializeBindProperty);
BINDABLE(SimplePrefabSpawnBinder, ViewModelBinder, prefabToSpawn, PrefabProperty);
BINDABLE(UILayoutViewModelBinder, UIBinderBase, prefabToSpawn, bindProperty, prefabProviderProperty, reuseObjects,
         dontBindIfInActive, manualBind);
BINDABLE(UITimedBindQueueBinder, UIBinderBase, bindProperty, BinderQueue, BindDurations, startDelay);
