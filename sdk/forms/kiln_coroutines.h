// Lets routines of the SDK wait for what the engine's routines wait for, and run as one of them.
#pragma once

#include "engine/scene/routine.h"
#include "sdk/forms/custom_coroutine.h"

namespace sdk {

struct KilnCoroutines {
  // `co_yield nullptr` then waits for the next frame, and engine::Wait, Seconds, RealSeconds, NextFrame and AfterDraw
  // do what they do in the engine. Main thread only.
  static std::shared_ptr<ICoroutineAdapter> CreateAdapter();

  // An engine routine that lasts as long as this one, which it starts.
  static engine::Routine ToKiln(Coroutines& coroutines, std::shared_ptr<RoutineBody> rawCoroutine);
};

}  // namespace sdk
