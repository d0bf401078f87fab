// Scenes change behind a cover: it closes, the work is done, it opens again. Further requests wait in a queue.
//
//   scenes.LoadScene({.Scene = "Fair", .Mode = engine::SceneMode::Additive, .Finished = [this] { begin(); }});
#pragma once

#include <deque>
#include <string>

#include "engine/scene/scenes.h"
#include "game/data/observable/observable.h"
#include "game/view/tween/tween.h"

namespace game {

class IProtoDatabase;

struct TransitionArgs {
  bool keepMusic = false;
};

class LoadingScreenSystem {
 public:
  LoadingScreenSystem(engine::SceneObject& host, const IProtoDatabase& db) : host_(host), db_(db) {}

  Observable<bool> Showing{false};                   // true from the first cover until the last is gone
  Observable<float> Ratio{0.0f}, TargetRatio{0.0f};  // 1: covers everything
  // `during` runs once everything is covered, and has to end with `HideLoadingScreen`.
  void ShowLoadingScreen(std::function<void()> during, std::function<void()> after, TransitionArgs args = {});
  void HideLoadingScreen();
  const TransitionArgs* Current() const { return isRunning_ ? &transitions_.front().args : nullptr; }

 private:
  struct Transition {
    std::function<void()> during, after;
    TransitionArgs args;
  };
  void startNext();
  void fade(float to, std::function<void()> onDone);

  engine::SceneObject& host_;
  const IProtoDatabase& db_;
  std::deque<Transition> transitions_;  // the first one is running
  bool isRunning_ = false;
  Sequence fade_;
};

// One change of scenes. Each of the callbacks is optional.
struct SceneTransition {
  std::string Scene;
  engine::SceneMode Mode = engine::SceneMode::Additive;  // for a load
  std::function<void()> Before;                          // once everything is covered
  std::function<void(const engine::Scene&)> After;       // once the scene is loaded or unloaded
  std::function<void()> Finished;                        // once the cover is open again
  TransitionArgs Args = {};
};

class SceneTransitionHelper {
 public:
  // Routines run on `host`. Without a cover the work begins at once.
  SceneTransitionHelper(engine::SceneObject& host, game::LoadingScreenSystem* cover)
      : host_(host), loadingScreen_(cover) {}

  game::LoadingScreenSystem* Cover() const { return loadingScreen_; }

  std::vector<std::string> LoadedScenes;  // by these calls, in order
  Observable<bool> AnyScene{false};

  void LoadScene(SceneTransition change);
  void UnloadScene(SceneTransition change);
  void ReloadScene(SceneTransition change);

 private:
  using Work = std::function<engine::Routine(std::function<void()> onDone)>;
  void transition(const SceneTransition& change, Work work);
  void updateAnyScene() { AnyScene.SetValue(!LoadedScenes.empty()); }

  engine::SceneObject& host_;
  game::LoadingScreenSystem* const loadingScreen_;
};

}  // namespace game
