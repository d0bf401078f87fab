/*
 * Creates copies of templates below a binder's object, driven by values of the host. The two
 * prefab binders keep one copy in instance_ and make its view model their child_, so that
 * ViewModelBinder's models reach it. The layout binder matches a list with its copies, and the
 * dialog binder only raises an event with the name of a screen. The timed queue binds other
 * binders one after another. Routines hold a Ref to their binder and test it after each wait, as
 * the binder may be gone by then.
 */
#include "game/ui/binding/spawn_binders.h"

#include "base/data/per_run.h"
#include "engine/draw/camera.h"
#include "engine/scene/assets.h"
#include "engine/scene/world.h"
#include "engine/ui/rect.h"
#include "engine/ui/widgets/scroll_view.h"
#include "game/ui/binding/asynchronous_binder.h"

namespace game {

using base::Any;
using engine::Ref;
using engine::SceneObject;

// ---- single copies -------------------------------------------------------------------------------------------------

void UIPrefabSpawnBinder::HandlePropertyChanged(std::string_view name) {
  // Other followed names neither spawn nor bind here.
  if (name == bindProperty.name) OnSpawn();
}

void UIPrefabSpawnBinder::FreeInstance() {
  engine::destroy(instance_);
  child_ = nullptr;
}

void UIPrefabSpawnBinder::onDisabled() {
  if (destroyOnUnload) FreeInstance();
}

void UIPrefabSpawnBinder::OnSpawn() {
  // Returns whether a new copy should follow. KeepInstance leaves the old one in place;
  // BindIsToggle only removes it, so that plain spawns create and remove a copy in turn.
  const auto prepareReplacement = [this] {  // called if a copy exists
    if (KeepInstance) return false;
    FreeInstance();
    return !BindIsToggle;
  };
  if (instance_ && !onlyRespawnOnChange && !prepareReplacement()) return;
  // A template loaded by path is dropped, or the path would not be read again below and a change
  // would go unnoticed. One set in the template itself stays.
  if (clearPrefabToSpawnOnBind || (onlyRespawnOnChange && isLoadedByPath_)) prefabToSpawn = nullptr;
  if (!prefabToSpawn && !bindProperty.name.empty()) {
    const std::string path = text(bindProperty);
    if (instance_ && !path.empty() && onlyRespawnOnChange && path == previousPath_) return;
    if (!path.empty()) prefabToSpawn = engine::load<SceneObject>(path);
    isLoadedByPath_ = !path.empty();
    previousPath_ = path;
  }
  // An empty path gets here too: the old copy is removed and nothing replaces it, unless
  // KeepInstance is set.
  if (instance_ && onlyRespawnOnChange && !prepareReplacement()) return;
  if (prefabToSpawn) {
    SceneObject& parent = spawnAnchor ? *spawnAnchor : object();
    SceneObject& instance = engine::copy(*prefabToSpawn, &parent, engine::Attach::Fresh);
    instance.setLayers(parent.layer());  // also what has a layer of its own
    // The copy has just moved to the parent's layer, so a camera that draws layer 0 must draw that
    // one instead. With mask 5 (layers 0 and 2) and parent layer 5, the result is 4 + 32 = 36.
    if (auto* camera = shouldChangeCameraMask ? instance.get<engine::Camera>() : nullptr; camera && camera->draws(0))
      camera->mask = (camera->mask & ~1u) | 1u << parent.layer();
    instance_ = instance;
    child_ = instance.get<ViewModelBase>();
    if (initializeSpawnedViewModel && child_ && !child_->IsInitialized()) {
      std::vector<Any> arguments;
      if (!initializeBindProperty.name.empty()) arguments.push_back(value(initializeBindProperty));
      child_->Initialize(host(), arguments);
    }
    OnSpawned.raise();
  }
  // A copy not initialised above gets the models of bindProperties, after the listeners of
  // OnSpawned have run.
  if (!initializeSpawnedViewModel) ViewModelBinder::OnBind();
}

base::Event<const UIDialogSpawnBinder&, const std::string&>& UIDialogSpawnBinder::ScreenRequested() {
  // Shared by all dialog binders, so a listener subscribes once and learns from the argument which
  // binder asks.
  static base::PerRun<base::Event<const UIDialogSpawnBinder&, const std::string&>> event;
  return *event;
}

void UIDialogSpawnBinder::onCreated() {
  ViewModelBinder::onCreated();
  child_ = nullptr;  // do not initialise a view model here: the screen has its own
}

void UIDialogSpawnBinder::OnSpawn() {
  // Only a value of false stops the request; a property without a value does not.
  if (!enabledProperty.name.empty() && !value<bool>(enabledProperty).value_or(true)) return;
  const std::string boundName = text(bindProperty);
  const std::string& screen = boundName.empty() ? dialogName : boundName;
  if (!screen.empty()) ScreenRequested().raise(*this, screen);
}

void SimplePrefabSpawnBinder::onCreated() {
  ViewModelBinder::onCreated();
  child_ = nullptr;  // use only the copy's view model, not one beside this binder
}

void SimplePrefabSpawnBinder::HandlePropertyChanged(std::string_view name) {
  // While there is no view model to fill, a change of any followed property tries to spawn.
  if (name == PrefabProperty.name || !child_) {
    OnSpawn();
  } else {
    bind();
  }
}

void SimplePrefabSpawnBinder::OnSpawn() {
  if (!PrefabProperty.name.empty()) {
    const std::string path = text(PrefabProperty);
    // The same path keeps the copy. A different one removes it, even if the new path is empty and
    // nothing follows.
    if (!prefabToSpawn || path != lastPath_) {
      prefabToSpawn = path.empty() ? Ref<SceneObject>() : engine::load<SceneObject>(path);
      engine::destroy(instance_);
      instance_ = nullptr;
      child_ = nullptr;
      lastPath_ = path;
    }
  }
  if (instance_ || !prefabToSpawn) return;
  SceneObject& instance = engine::copy(*prefabToSpawn, &object(), engine::Attach::Fresh);
  instance.setLayers(object().layer());
  if (auto* rect = instance.get<engine::Rect>()) rect->setSizeDelta({0, 0});
  instance_ = instance;
  child_ = instance.get<ViewModelBase>();
  bind();
}

void SimplePrefabSpawnBinder::OnBind() {
  if (!child_) return;
  const std::vector<Any> arguments = models();
  // Waits until each model has a value. An empty list of models passes, and each later bind
  // initialises the child again.
  if (std::all_of(arguments.begin(), arguments.end(), [](const Any& model) { return static_cast<bool>(model); }))
    child_->Initialize(host(), arguments);
}

// ---- lists ---------------------------------------------------------------------------------------------------------

void UILayoutViewModelBinder::onCreated() {
  UIBinderBase::onCreated();
  engine::destroyChildren(object());  // remove examples that were placed there for design
}

void UILayoutViewModelBinder::HandlePropertyChanged(std::string_view) {
  if (!manualBind) bind();
}

void UILayoutViewModelBinder::OnBind() {
  if (dontBindIfInActive && !object().active()) return;
  // Copies that are still wanted move back into copies_; what remains in `old` is destroyed at the
  // end.
  std::vector<ListCopy> old = std::exchange(copies_, {});
  const Any list = value(bindProperty), providerValue = value(prefabProviderProperty);
  const auto* provider = providerValue.as<PrefabProvider>();
  const bool isList = list && list.type().shape == base::Shape::List;
  const base::Container* container = isList ? list.type().container : nullptr;
  // Without a list, or without any template to copy, the count is 0 and all old copies go.
  const size_t count = container && (provider || prefabToSpawn) ? container->size(list.data()) : 0;
  if (!reuseObjects) {
    for (const ListCopy& oldCopy : old) engine::destroy(oldCopy.object);
    old.clear();
  }
  for (size_t i = 0; i < count; ++i) {
    const Any element = Any::copyOf(container->element(), container->at(const_cast<void*>(list.data()), i));
    const auto reusable = std::find_if(
        old.begin(), old.end(), [&](const ListCopy& oldCopy) { return oldCopy.object && oldCopy.element == element; });
    if (reusable != old.end()) {
      // A reused view model is not initialised again, so its widgets are told to read their values
      // anew.
      if (auto* model = reusable->object->get<ViewModelBase>()) model->NotifyAllPropertiesChanged();
      copies_.push_back(*reusable);
      // Each copy is used once, so two equal elements get two copies.
      old.erase(reusable);
      continue;
    }
    Ref<SceneObject> chosen = provider ? (*provider)(element) : nullptr;
    if (!chosen) chosen = prefabToSpawn;
    // Elements without a template are left out, so copies_ can be shorter than the list.
    if (!chosen) continue;
    SceneObject& copy = spawn(*chosen, i + 1);
    if (auto* model = copy.get<ViewModelBase>(); model && !model->IsInitialized()) {
      // The second model is the position counted from 1.
      const Any models[] = {element, static_cast<int32_t>(i + 1)};
      model->Initialize(host(), models);
    }
    copies_.push_back({element, copy});
  }
  for (const ListCopy& oldCopy : old) engine::destroy(oldCopy.object);
  // New copies were created behind the reused ones. If [A, B] becomes [C, A], C is created after A
  // and must be moved in front of it.
  for (size_t i = 0; reuseObjects && i < copies_.size(); ++i)
    if (copies_[i].object) copies_[i].object->setSiblingIndex(static_cast<int>(i));
  scrollToTarget();
}

void UILayoutViewModelBinder::scrollToTarget() {
  const auto shownCount = static_cast<int32_t>(copies_.size());
  // The count is stored before any return, so the next bind compares with this one even if nothing
  // scrolls now.
  const bool hasCountChanged = std::exchange(previousTotalNumberOfValuesDisplayed_, shownCount) != shownCount;
  if (!isScrollToTargetIndexPosition || dontChangeScrollPositions || shownCount < 2) return;
  const auto target = value<int32_t>(targetIndexToScrollProperty);
  if (target && *target < shownCount && (firstScrollToTarget || hasCountChanged)) ScrollToPosition(*target, shownCount);
}

// A copy of another template gets the size and position of the default one.
SceneObject& UILayoutViewModelBinder::spawn(const SceneObject& original, size_t index) {
  SceneObject& copy = engine::copy(original, &object());
  copy.setLayers(object().layer());
  const std::string number = std::to_string(index);
  // Index 3 gives "_03", and 12 gives "_12".
  copy.rename(original.name() + (number.size() < 2 ? "_0" : "_") + number);
  if (!prefabToSpawn || prefabToSpawn.get() == &original) return copy;
  const auto* defaultRect = prefabToSpawn->get<engine::Rect>();
  if (auto* rect = copy.get<engine::Rect>(); rect && defaultRect) {
    rect->setAnchored(defaultRect->anchored());
  } else {
    copy.transform().setLocalPosition(prefabToSpawn->transform().localPosition());
  }
  copy.transform().setLocalRotation(prefabToSpawn->transform().localRotation());
  copy.transform().setLocalScale(prefabToSpawn->transform().localScale());
  return copy;
}

void UILayoutViewModelBinder::ScrollToPosition(int32_t index, int32_t count) {
  if (object().active() && index >= 0 && index < count) start(scroll(this, static_cast<size_t>(index)));
}

engine::Routine UILayoutViewModelBinder::scroll(Ref<UILayoutViewModelBinder> self, size_t index) {
  co_yield engine::AfterDraw{};  // wait for the layout of the copies
  // Another bind may have replaced the copies during the wait, so the index is checked again.
  if (!self || index >= self->copies_.size() || !self->copies_[index].object) co_return;
  if (auto* list = self->object().above<engine::ScrollView>()) list->centreOn(*self->copies_[index].object);
}

// ---- timed queue ---------------------------------------------------------------------------------------------------

void UITimedBindQueueBinder::OnBind() {
  // A bind while the queue is running does not restart it.
  if (!bindRoutine_.running() && object().active()) bindRoutine_ = start(run(this));
}

engine::Routine UITimedBindQueueBinder::run(Ref<UITimedBindQueueBinder> self) {
  // Here a property without a value counts as false, and the queue does not start.
  if (!self->bindProperty.name.empty() && !self->value<bool>(self->bindProperty).value_or(false)) co_return;
  co_yield engine::Seconds{self->startDelay};
  for (size_t i = 0; self && i < self->BinderQueue.size(); ++i) {
    if (self->BinderQueue[i]) self->BinderQueue[i]->ForceBind();
    // Pauses belong to binders by position. With three binders and the single duration 0.5, the
    // first is followed by half a second, and the others only by the wait for their completion.
    const float pause = i < self->BindDurations.size() ? self->BindDurations[i] : 0;
    if (pause > 0) {
      co_yield engine::Seconds{pause};
      continue;
    }
    // Ordinary binders and empty places count as complete at once. The lambda refers into the
    // queue of `self`, so the loop tests `self` before calling it.
    const auto isBound = [&binder = self->BinderQueue[i]] {
      const auto* slow = binder ? dynamic_cast<const IAsynchronousBinder*>(binder.get()) : nullptr;
      return !slow || slow->IsBindComplete();
    };
    while (self && !isBound()) co_yield engine::NextFrame{};
  }
}

}  // namespace game
