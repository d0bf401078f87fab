/*
 * Drives the game frame by frame: time advances, then the scene's own work runs interleaved with
 * the events of the phases, in a fixed order. While a frame or the pause hooks run, a quit is only
 * noted and carried out once they are done. Quitting calls the hooks of the components and then
 * destroys the objects in rounds.
 */
#include "engine/scene/app.h"

#include "base/error/error.h"
#include "base/tasks/thread_queue.h"
#include "engine/scene/faults.h"
#include "engine/scene/scene_types.h"

namespace engine {

static App* runningApp = nullptr;

App::App() {
  runningApp = this;
  registerSceneTypes();
}

App::~App() {
  quit();
  destroyEverything();  // removes what was created since
  // Cleared last, so that hooks run by the destruction above can still reach the app through
  // `current`.
  runningApp = nullptr;
}

App& App::current() {
  if (!runningApp) throw base::BadOperation("No game is running.");
  return *runningApp;
}

const FrameTime& frameTime() { return App::current().time(); }

void App::run(Phase phase) {
  static const base::Event<>::Fault report = [](std::exception_ptr error, const auto&) { reportFault("frame", error); };
  at(phase).raiseGuarded(report);
}

void App::resumeAwaits() {
  // Repeats until a run ends without an error, so that one failure does not hold back the awaits
  // behind it until the next frame.
  while (!guarded("awaited work", [] { base::MainThread::queue()->run(); })) {
  }
}

void App::frame(double seconds) {
  if (isPaused_ || isQuitting_) return;
  time_.advance(seconds);
  isInHooks_ = true;
  runPhases();
  isInHooks_ = false;
  if (isQuitPending_) quit();
}

void App::runPhases() {
  run(Phase::Input);
  run(Phase::Touches);

  guarded("scenes", [&] { scenes_.createLoaded(); });
  run(Phase::Scenes);
  world_.startPending();

  world_.update();
  run(Phase::Update);

  delayedCalls_.runDue();
  routines_.runDue();
  run(Phase::Routines);

  run(Phase::Motion);

  resumeAwaits();
  run(Phase::Awaits);

  // Objects created since the update, say by a routine, are started before their first late
  // update.
  world_.startPending();
  world_.lateUpdate();
  run(Phase::Late);

  world_.startAllPending();
  run(Phase::Layout);

  scenes_.removeOld();
  world_.removeDestroyed();
  run(Phase::Endings);

  run(Phase::Draw);

  routines_.runAfterDraw();
  run(Phase::After);
  world_.removeDestroyed();
}

void App::setPaused(bool paused) {
  if (isPaused_ == paused || isQuitting_) return;
  isPaused_ = paused;
  isInHooks_ = true;
  world_.callOnAll([](Component& component) { component.onPaused(App::current().paused()); });
  isInHooks_ = false;
  if (isQuitPending_) quit();
}

void App::quit() {
  if (isInHooks_) isQuitPending_ = true;  // postponed: quitting now would destroy the caller
  if (isQuitting_ || isInHooks_) return;
  // Set before the hooks, so that a `quit` called from `onQuitting` returns at the check above. It
  // is not reset, so `frame` and `setPaused` do nothing from now on.
  isQuitting_ = true;
  world_.callOnAll([](Component& component) { component.onQuitting(); });
  destroyEverything();
}

void App::destroyEverything() {
  constexpr int kMaxRounds = 100;  // final hooks may create objects, but not endlessly
  for (int round = 0; world_.count() > 0 && round < kMaxRounds; ++round) {
    world_.destroyAllButPersistent();  // scene objects first, as they may use persistent ones
    world_.removeDestroyed();
    world_.destroyAll();
    world_.removeDestroyed();
  }
}

}  // namespace engine
