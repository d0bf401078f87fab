/*
 * Drives a routine and its nested ones from a single outer coroutine, so that an exception at any
 * depth ends up in one callback.
 */
#include "game/forms/content_names.h"

#include "engine/scene/object.h"

namespace game {

static engine::Routine run(engine::Routine routine, CoroutineExtension::Callback callback) {
  // Stack of routines in progress: the innermost is last, and its caller resumes once it is
  // popped.
  std::vector<std::shared_ptr<engine::Routine>> open{std::make_shared<engine::Routine>(std::move(routine))};
  std::exception_ptr error;
  while (!open.empty() && !error) {
    bool goesOn = false;
    try {
      goesOn = open.back()->step();
    } catch (...) {
      error = std::current_exception();
    }
    // Ends the loop, so no outer routine goes on after a failure.
    if (error) continue;
    engine::Wait wait = goesOn ? open.back()->takeWait() : engine::Wait();
    if (!goesOn) {
      open.pop_back();
    } else if (wait.nested()) {
      open.push_back(wait.nested());
    } else {
      co_yield std::move(wait);
    }
  }
  while (!open.empty()) open.pop_back();  // the innermost first
  if (callback) callback(!error, error);
}

engine::RoutineRef CoroutineExtension::StartCoroutine(engine::SceneObject& host, engine::Routine routine,
                                                      Callback callback) {
  return host.start(run(std::move(routine), std::move(callback)));
}

}  // namespace game
