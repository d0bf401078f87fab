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
  bool shouldChangeCameraMask = false;           // a camera on it looks at the layer that it has come to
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
  bool loaded_ = false;  // the template came by its path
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

// Opens a screen without a line of code, such as a page of words behind a small "i":
//
//   "UIDialogSpawnBinder": {"dialogName": "ContestHelp", "spawnEvent": "Gesture"}
class UIDialogSpawnBinder final : public ViewModelBinder {
 public:
  std::string dialogName;                                                       // the id of the screen
  BoundProperty bindProperty;                                                   // names it instead
  ReadProperty enabledProperty;                                                 // given: only while it is true
  bool closeDialog = false;                                                     // the one around this object makes way
  bool OnlyOpenOneAtATime = false;                                              // not while that screen is open
  static base::Event<const UIDialogSpawnBinder&, const std::string&>& Asked();  // for who can open screens

  void ForceSpawn() { OnSpawn(); }
  void onCreated() override;

 protected:
  void HandlePropertyChanged(std::string_view) override {}  // only taps and the like open screens
  void OnSpawn() override;
};

// Chooses the template of an element; none: the default one. A host offers it as a property.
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

  // The list around it goes to one of the copies, counted from 0.
  bool isScrollToTargetIndexPosition = false;
  ReadProperty targetIndexToScrollProperty;
  bool firstScrollToTarget = true;  // after each bind; else only when there are more or fewer of them
  bool dontChangeScrollPositions = false;
  bool resetScrollOnRebind = true;  // older templates say this and the next; the list stays where it is
  int32_t bindIndex = -1;

  void ScrollToPosition(int32_t index, int32_t count);
  void onCreated() override;

 protected:
  void HandlePropertyChanged(std::string_view name) override;
  void OnBind() override;

 private:
  struct Made {
    base::Any element;
    engine::Ref<engine::SceneObject> object;
  };
  engine::SceneObject& spawn(const engine::SceneObject& original, size_t place);
  static engine::Routine scroll(engine::Ref<UILayoutViewModelBinder> self, size_t index);
  std::vector<Made> made_;
  int32_t previousTotalNumberOfValuesDisplayed_ = -1;
};

// Makes other binders bind one after the other, each after a pause, or once the one before has arrived: things appear
// in turn.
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
         initializeBindProperty, shouldChangeCameraMask);
BINDABLE(UIDialogSpawnBinder, ViewModelBinder, dialogName, bindProperty, enabledProperty, closeDialog,
         OnlyOpenOneAtATime);
BINDABLE(SimplePrefabSpawnBinder, ViewModelBinder, prefabToSpawn, PrefabProperty);
BINDABLE(UILayoutViewModelBinder, UIBinderBase, prefabToSpawn, bindProperty, prefabProviderProperty, reuseObjects,
         dontBindIfInActive, manualBind, isScrollToTargetIndexPosition, targetIndexToScrollProperty,
         firstScrollToTarget, dontChangeScrollPositions, resetScrollOnRebind, bindIndex);
BINDABLE(UITimedBindQueueBinder, UIBinderBase, bindProperty, BinderQueue, BindDurations, startDelay);
