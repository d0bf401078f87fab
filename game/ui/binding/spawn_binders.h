// Binders that create copies of templates: a single one, one for each element of a list, or screens. Also a binder that
// runs others one after the other.
#pragma once

#include "game/ui/binding/binder.h"

namespace game {

// Creates one copy. The host can set the template, and change it.
class UIPrefabSpawnBinder final : public ViewModelBinder {
 public:
  engine::Ref<engine::SceneObject> prefabToSpawn;
  engine::Ref<engine::SceneObject> spawnAnchor;  // parent of the copy; null: this object
  BoundProperty bindProperty;                    // the template's path
  bool clearPrefabToSpawnOnBind = false;         // read the path again at each bind
  bool onlyRespawnOnChange = false;              // only when the path has changed
  bool BindIsToggle = false;                     // binding again removes the copy
  bool KeepInstance = false;                     // never replace the copy
  bool destroyOnUnload = false;                  // remove the copy when the binder is disabled
  bool shouldChangeCameraMask = false;           // point the copy's camera at the copy's new layer
  bool initializeSpawnedViewModel = false;       // only with `initializeBindProperty`, not with `bindProperties`
  BoundProperty initializeBindProperty;
  base::Event<> OnSpawned;

  void FreeInstance();
  void onDisabled() override;

 protected:
  void HandlePropertyChanged(std::string_view name) override;
  void OnSpawn() override;

 private:
  engine::Ref<engine::SceneObject> instance_;
  std::string previousPath_;
  bool isLoadedByPath_ = false;  // the template was loaded by path
};

// Creates one copy that fills the rectangle. It gets its values once all of them are available.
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
  std::string lastPath_;
};

// Opens a screen without code, such as a help page behind a small "i":
//
//   "UIDialogSpawnBinder": {"dialogName": "ContestHelp", "spawnEvent": "Gesture"}
class UIDialogSpawnBinder final : public ViewModelBinder {
 public:
  std::string dialogName;        // the id of the screen
  BoundProperty bindProperty;    // overrides `dialogName`
  ReadProperty enabledProperty;  // if set, only opens while this is true
  bool closeDialog = false;      // closes the screen around it
  // Does nothing if that screen is already open.
  bool OnlyOpenOneAtATime = false;
  static base::Event<const UIDialogSpawnBinder&, const std::string&>& ScreenRequested();  // raised to request a screen

  void ForceSpawn() { OnSpawn(); }
  void onCreated() override;

 protected:
  void HandlePropertyChanged(std::string_view) override {}  // property changes must not open screens
  void OnSpawn() override;
};

// Chooses the template for an element; null: the default one. Offered by the host as a property.
using PrefabProvider = std::function<engine::Ref<engine::SceneObject>(const base::Any& element)>;

// Creates a copy for each element of a list. Its view model is initialised with the element and its position, starting
// at 1.
class UILayoutViewModelBinder final : public UIBinderBase {
 public:
  UILayoutViewModelBinder() { bindEvents = BindEvents::Start; }
  engine::Ref<engine::SceneObject> prefabToSpawn;
  BoundProperty bindProperty;
  ReadProperty prefabProviderProperty;
  bool reuseObjects = false;  // keep the copies of unchanged elements
  bool dontBindIfInActive = false;
  bool manualBind = false;  // do not bind when the property changes

  // Scrolls the surrounding list to one of the copies, by an index that starts at 0.
  bool isScrollToTargetIndexPosition = false;
  ReadProperty targetIndexToScrollProperty;
  bool firstScrollToTarget = true;  // after each bind; false: only when the number of copies has changed
  bool dontChangeScrollPositions = false;
  bool resetScrollOnRebind = true;  // this and the next are only read for older templates, and have no effect
  int32_t bindIndex = -1;

  void ScrollToPosition(int32_t index, int32_t count);
  void onCreated() override;

 protected:
  void HandlePropertyChanged(std::string_view name) override;
  void OnBind() override;

 private:
  struct ListCopy {
    base::Any element;
    engine::Ref<engine::SceneObject> object;
  };
  engine::SceneObject& spawn(const engine::SceneObject& original, size_t index);
  void scrollToTarget();
  static engine::Routine scroll(engine::Ref<UILayoutViewModelBinder> self, size_t index);
  std::vector<ListCopy> copies_;
  int32_t previousTotalNumberOfValuesDisplayed_ = -1;
};

// Runs other binders one after the other, each after a pause, or when the previous one has finished, so that things
// appear in turn.
class UITimedBindQueueBinder final : public UIBinderBase {
 public:
  BoundProperty bindProperty;  // if set, only runs while this is true
  std::vector<engine::Ref<UIBinderBase>> BinderQueue;
  std::vector<float> BindDurations;  // pause after each binder, in seconds
  float startDelay = 0;

 protected:
  void OnBind() override;

 private:
  static engine::Routine run(engine::Ref<UITimedBindQueueBinder> self);
  engine::RoutineRef bindRoutine_;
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
