// Lets the SDK's routines use the engine's waits, and run as engine routines.
#pragma once

#include "engine/scene/routine.h"
#include "sdk/forms/custom_coroutine.h"

namespace sdk {

// Wraps one of the engine's waits for routines of the SDK.
class YieldInstructionWrapper : public ICoroutineWait {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.CustomCoroutines.YieldInstructionWrapper";
  YieldInstructionWrapper(engine::Wait wait, engine::Component& runner);
  bool IsDone() const override { return state_->done; }
  void Cancel() override { routine_.stop(); }
  void NotifyWhenDone(std::function<void()> callback, ThreadDispatcherBase&) override {
    state_->callback = std::move(callback);
  }
  void FinishNow();

  // Raised for every wait when it starts and ends, with its number.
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
  // With it, `co_yield nullptr` waits for the next frame, and engine::Wait, Seconds, RealSeconds, NextFrame, AfterDraw
  // and operations (loads, requests) work as in the engine. Main thread only.
  static std::shared_ptr<ICoroutineAdapter> CreateAdapter();

  // An engine routine that starts the given one with its first step and lasts as long.
  static engine::Routine ToKiln(Coroutines& coroutines, std::shared_ptr<RoutineBody> rawCoroutine);
};

}  // namespace sdk
