// Routines of the engine as tasks, and the reverse.
#pragma once

#include <optional>

#include "base/tasks/cancel.h"
#include "base/text/date.h"
#include "engine/scene/routine.h"

namespace sdk {

class KilnTaskUtil {
 public:
  static constexpr int MaxKilnCoroutines = 256;

  // Runs the routine on an object that survives scene loads. The task ends with it, faults with what a step throws, and
  // is cancelled at once with its token. Main thread only.
  static base::Task<> RunKilnCoroutine(engine::Routine routine, base::CancelToken token = {});

  // A routine that lasts until the task ends or the time is over; the task itself goes on.
  template <class T>
  static engine::Routine ToKilnCoroutine(base::Task<T> task, std::optional<base::TimeSpan> timeout = std::nullopt) {
    return until([task] { return task.ended(); }, timeout);
  }

  static void Cleanup();  // ends all routines; their tasks never end

 private:
  static engine::Routine until(std::function<bool()> ended, std::optional<base::TimeSpan> timeout);
};

}  // namespace sdk
