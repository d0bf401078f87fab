// Lets routines of the SDK wait for what the engine's routines wait for, and run as one of them.
#pragma once

#include "engine/scene/routine.h"
#include "sdk/forms/custom_coroutine.h"

namespace sdk {

// One of the engine's waits, as a routine of the SDK sees it.
class YieldInstructionWrapper : public ICoroutineWait {
 public:
  YieldInstructionWrapper(engine::Wait wait, engine::Component& runner);
  bool IsDone() const override { return state_->done; }
  void Cancel() override { routine_.stop(); }
  void NotifyWhenDone(std::function<void()> callback, ThreadDispatcherBase&) override {
    state_->callback = std::move(callback);
  }
  void FinishNow();

  // For all of them, around the time that the engine waits. The number tells them apart.
  static base::Event<int64_t>& CoroutineStarted();
  static base::Event<int64_t>& CoroutineEnded();

 private:
  struct State {
    bool done = false;
    std::function<void()> callback;
  };
  const std::shared_ptr<State> state_ = std::make_shared<State>();
  engine::RoutineRef routine_;
};

struct KilnCoroutines {
  // `co_yield nullptr` then waits for the next frame, and engine::Wait, Seconds, RealSeconds, NextFrame, AfterDraw and
  // operations (loads, requests) do what they do in the engine. Main thread only.
  static std::shared_ptr<ICoroutineAdapter> CreateAdapter();

  // An engine routine that lasts as long as this one, which it starts with its own first step.
  static engine::Routine ToKiln(Coroutines& coroutines, std::shared_ptr<RoutineBody> rawCoroutine);
};

}  // namespace sdk
