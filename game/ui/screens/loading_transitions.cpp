/*
 * Changes scenes behind a cover, one transition at a time. `ShowLoadingScreen` queues a request;
 * `startNext` closes the cover and then runs its `during`; `HideLoadingScreen` opens the cover,
 * runs `after` and starts the next. `SceneTransitionHelper` passes a load, unload or reload
 * routine as `during`, and the end of that routine hides the cover. Without a cover the routine
 * starts directly and ends with `Finished`.
 */
#include "game/ui/screens/loading_transitions.h"

#include <algorithm>

#include "engine/scene/app.h"
#include "game/data/records/i_proto_database.h"
#include "game/shell/crash_reporting.h"

namespace game {

namespace {

// An empty callback is skipped. `type_identity_t` leaves the argument types to be deduced from the
// function alone, so arguments only need to convert to them.
template <class... Args>
void call(const std::function<void(Args...)>& action, const std::type_identity_t<Args>&... args) {
  if (action) action(args...);
}

// The parameters are taken by value because the routine goes on after its caller has returned;
// references could dangle after the first `co_yield`.
engine::Routine load(SceneTransition change, std::function<void()> onDone) {
  call(change.Before);
  const auto loaded = engine::App::current().scenes().load(change.Scene, change.Mode);
  co_yield loaded;
  co_yield engine::NextFrame{};
  call(change.After, loaded->scene());
  // What `After` sets up gets two frames before `onDone` opens the cover.
  co_yield engine::NextFrame{};
  co_yield engine::NextFrame{};
  call(onDone);
}

engine::Routine unload(SceneTransition change, std::function<void(const engine::Scene&)> onDone) {
  engine::Scenes& scenes = engine::App::current().scenes();
  if (!scenes.find(change.Scene).isLoaded()) {
    JXCrashReportingManager::LeaveBreadcrumb("USC bad scene " + change.Scene);
    co_yield engine::NextFrame{};
  }
  call(change.Before);
  const auto unloaded = scenes.unload(change.Scene);
  co_yield unloaded;
  onDone(unloaded->scene());
  co_yield engine::NextFrame{};
}

engine::Routine reload(SceneTransition change, std::function<void()> onDone) {
  call(change.Before);
  engine::Scenes& scenes = engine::App::current().scenes();
  co_yield scenes.unload(change.Scene);
  const auto loaded = scenes.load(change.Scene, change.Mode);
  co_yield loaded;
  co_yield engine::NextFrame{};
  call(change.After, loaded->scene());
  call(onDone);
}

}  // namespace

void LoadingScreenSystem::ShowLoadingScreen(std::function<void()> during, std::function<void()> after,
                                            TransitionArgs args) {
  transitions_.push_back({std::move(during), std::move(after), args});
  startNext();
}

void LoadingScreenSystem::startNext() {
  if (!isRunning_ && !transitions_.empty()) {
    isRunning_ = true;
    fade(1, [this] { call(std::exchange(transitions_.front().during, nullptr)); });
  }
  // Set after the next transition has begun, so `Showing` stays true between two queued ones.
  Showing.SetValue(isRunning_);
}

void LoadingScreenSystem::HideLoadingScreen() {
  if (!isRunning_) return;
  fade(0, [this] {
    // The entry stays in front and `isRunning_` stays true while `after` runs. A request made in
    // there is therefore only queued, and `startNext` takes it up below.
    const Transition transition = std::move(transitions_.front());
    call(transition.after);
    transitions_.pop_front();
    isRunning_ = false;
    startNext();
  });
}

// Starts from the current value: a cover that is half closed only closes the other half.
void LoadingScreenSystem::fade(float to, std::function<void()> onDone) {
  TargetRatio.SetValue(to);
  fade_.Reset();
  // The setting is the time for any distance: from 0.5 to 1 takes as long as from 0 to 1.
  fade_.Number(
      host_, Ratio.Value(), to, db_.SettingAsFloat("LoadingScreenDuration"), Ease::EaseInOutCubic,
      [this](float ratio) { Ratio.SetValue(ratio); }, 0, std::move(onDone));
}

void SceneTransitionHelper::transition(const SceneTransition& change, Work work) {
  if (!loadingScreen_) return void(host_.start(work(change.Finished)));
  const auto workThenUncover = [this, work = std::move(work)] {
    host_.start(work([this] { loadingScreen_->HideLoadingScreen(); }));
  };
  loadingScreen_->ShowLoadingScreen(workThenUncover, change.Finished, change.Args);
}

void SceneTransitionHelper::LoadScene(SceneTransition change) {
  // The name is listed once everything is covered but before the load begins, so `LoadedScenes`
  // also holds a scene that is still loading.
  change.Before = [this, name = change.Scene, before = std::move(change.Before)] {
    LoadedScenes.push_back(name);
    updateAnyScene();
    call(before);
  };
  transition(change, [change](std::function<void()> onDone) { return load(change, std::move(onDone)); });
}

void SceneTransitionHelper::UnloadScene(SceneTransition change) {
  if (change.Scene.empty()) {
    JXCrashReportingManager::LeaveBreadcrumb("UnloadScene, sceneName is null");
  } else if (std::find(LoadedScenes.begin(), LoadedScenes.end(), change.Scene) == LoadedScenes.end()) {
    JXCrashReportingManager::LeaveBreadcrumb("UnloadScene, sceneName is unknown: " + change.Scene);
  }
  transition(change, [this, change](std::function<void()> onDone) {
    return unload(change, [this, change, onDone = std::move(onDone)](const engine::Scene& scene) {
      // Removes one entry only: a scene that was loaded twice stays listed once. `After` already
      // sees the shortened list, while `AnyScene` follows after `onDone`.
      const auto found = std::find(LoadedScenes.begin(), LoadedScenes.end(), change.Scene);
      if (found != LoadedScenes.end()) LoadedScenes.erase(found);
      call(change.After, scene);
      call(onDone);
      updateAnyScene();
    });
  });
}

// `LoadedScenes` is left alone, as the same scene comes back.
void SceneTransitionHelper::ReloadScene(SceneTransition change) {
  transition(change, [change](std::function<void()> onDone) { return reload(change, std::move(onDone)); });
}

}  // namespace game
