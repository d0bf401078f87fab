/*
 * Runs coroutines over many frames. Each Run holds a stack of nested routines and the wait of the
 * innermost; it is advanced to its first wait on start, and later by the walks of runDue and
 * runAfterDraw, which also remove ended runs. A stop during a run's own step only marks it, since
 * a coroutine's frame must not be destroyed while it executes.
 */
#include "engine/scene/routine.h"

#include "engine/scene/faults.h"
#include "engine/scene/frame_time.h"
#include "engine/scene/object.h"

namespace engine {

namespace detail {

struct Run {
  std::vector<std::shared_ptr<Routine>> bodies;  // the innermost last
  const SceneObject* host = nullptr;
  const Component* starter = nullptr;
  Wait wait;
  int64_t frame = 0;  // in which the wait began
  double dueAt = 0;
  bool isStepping = false, isStopped = false, hasEnded = false;

  void end() {
    // Set first, so that a stop called by the destructor of a freed local returns at once.
    hasEnded = true;
    const Wait lastWait = std::exchange(wait, {});  // may own the innermost, and handles whose end stops others
    while (!bodies.empty()) {                       // the innermost frees its locals first
      const auto last = std::move(bodies.back());
      bodies.pop_back();
    }
  }

  void stop() {
    if (hasEnded) return;
    if (isStepping) {
      isStopped = true;
    } else {
      end();
    }
  }

  bool isDue(bool afterDraw) const {
    const FrameTime& time = frameTime();
    switch (wait.kind()) {
      case Wait::Kind::AfterDraw:
        return afterDraw;
      case Wait::Kind::Until:
        return !afterDraw && wait.ready();
      case Wait::Kind::Seconds:
        return !afterDraw && time.frame > frame && time.now >= dueAt;
      case Wait::Kind::RealSeconds:
        return !afterDraw && time.frame > frame && time.realNow >= dueAt;
      default:
        return !afterDraw && time.frame > frame;
    }
  }

  void advance() {
    isStepping = true;
    try {
      // A nested routine is stepped at once, and when it ends the outer one resumes in the same
      // call, so nesting itself costs no frame.
      while (!isStopped && !bodies.empty()) {
        const std::shared_ptr<Routine> body = bodies.back();
        if (!body->step()) {
          bodies.pop_back();
          continue;
        }
        wait = body->takeWait();
        if (wait.kind() == Wait::Kind::Nested) {
          bodies.push_back(wait.nested());
          wait = {};
          continue;
        }
        // An Until condition that already holds lets the body go on without a pause.
        if (wait.kind() != Wait::Kind::Until || !wait.ready()) break;
      }
    } catch (...) {
      // A fault ends the whole run: outer routines are not resumed and cannot catch what an inner
      // one threw.
      isStopped = true;
      reportFault("routine on " + host->name(), std::current_exception());
    }
    isStepping = false;
    if (isStopped || bodies.empty()) return end();
    const FrameTime& time = frameTime();
    frame = time.frame;
    // Seconds{0.5} begun at a game time of 10 is due at 10.5. Waits without a time have 0 seconds,
    // and isDue ignores dueAt for them.
    dueAt = wait.seconds() + (wait.kind() == Wait::Kind::RealSeconds ? time.realNow : time.now);
  }
};

}  // namespace detail

using detail::Run;

Wait::Wait(Routine nested) : kind_(Kind::Nested), nested_(std::make_shared<Routine>(std::move(nested))) {}
Wait::Wait(const RoutineRef& other) : Wait([other] { return !other.running(); }) {}

bool Routine::step() {
  if (!frame_ || frame_.done()) return false;
  frame_.resume();
  // The promise stored what the body threw; it is cleared here, so it comes out only once.
  if (auto error = std::exchange(frame_.promise().error, nullptr)) std::rethrow_exception(error);
  return !frame_.done();
}

bool RoutineRef::running() const { return run_ && !run_->hasEnded; }

void RoutineRef::stop() const {
  if (run_) std::shared_ptr(run_)->stop();  // freed locals may hold this very handle
}

RoutineRef Routines::start(Routine body, SceneObject& host, Component* starter) {
  if (host.gone()) return {};  // its components still hear events until the end of the frame
  if (!host.active()) {
    reportWarning("A routine cannot start on " + host.name() + ", which is inactive.");
    return {};
  }
  auto run = std::make_shared<Run>();
  run->bodies.push_back(std::make_shared<Routine>(std::move(body)));
  run->host = &host;
  run->starter = starter;
  // Listed before its first step, so that stopAllOf called from within that step finds it.
  runs_.push_back(run);
  run->advance();
  return run->hasEnded ? RoutineRef() : RoutineRef(std::move(run));
}

void Routines::stopAllOf(const SceneObject& host) {
  // Freed locals may start or stop other routines, so the walk uses indexes and holds its own
  // pointer to the run.
  for (size_t i = 0; i < runs_.size(); ++i) {
    if (runs_[i]->host == &host) std::shared_ptr(runs_[i])->stop();
  }
}

void Routines::stopAllOf(const Component& starter) {
  for (size_t i = 0; i < runs_.size(); ++i) {
    if (runs_[i]->starter == &starter) std::shared_ptr(runs_[i])->stop();
  }
}

void Routines::runRoutines(bool afterDraw) {
  const size_t count = runs_.size();  // routines started during the walk have already run to their first wait
  for (size_t i = 0; i < count; ++i) {
    const std::shared_ptr<Run> run = runs_[i];
    // A run that is stepping is skipped, as this walk may have been called from inside its body.
    if (run->hasEnded || run->isStepping || run->host->gone()) continue;
    bool isDue = false;
    run->isStepping = true;  // the condition it checks may stop it
    run->isStopped |= !guarded("routine on " + run->host->name(), [&] { isDue = run->isDue(afterDraw); });
    run->isStepping = false;
    if (run->isStopped) {
      run->end();
    } else if (isDue) {
      run->advance();
    }
  }
  std::vector<std::shared_ptr<Run>> endedRuns;  // freed when the list is in order: that may end more
  // Moves the pointer out and then yields true, so the emptied entry is erased.
  std::erase_if(runs_, [&](auto& run) { return run->hasEnded && (endedRuns.push_back(std::move(run)), true); });
}

void Routines::runDue() { runRoutines(false); }
void Routines::runAfterDraw() { runRoutines(true); }

size_t Routines::count() const {
  size_t running = 0;
  // Ended runs stay listed until the next walk, so the size of the list would be too high.
  for (const auto& run : runs_) running += !run->hasEnded;
  return running;
}

}  // namespace engine
