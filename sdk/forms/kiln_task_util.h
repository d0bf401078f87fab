// Routines of the engine as tasks, and the reverse. Main thread only.
//
// TaskUtil's callers reach the same by name, so that they need no engine: without it nothing happens.
//
//   forms::TaskUtil::RunKilnCoroutine(std::make_shared<engine::Routine>(fade(icon)));
#pragma once

#include <any>
#include <optional>
#include <span>

#include "base/tasks/cancel.h"
#include "base/text/date.h"
#include "engine/scene/component.h"
#include "engine/scene/routine.h"
#include "sdk/forms/work_line.h"
#include "sdk/tasks/task_util.h"

namespace sdk {

// What runs the routines: a component that survives scene loads.
class KilnTaskRunner : public engine::Component {
 public:
  engine::RoutineRef RunCoroutine(engine::Routine routine) { return start(std::move(routine)); }
};
using KilnTaskRunnerComponent = KilnTaskRunner;
struct KilnTaskRunnerProvider {
  static KilnTaskRunner& GetOrCreateInstance();
  static void Cleanup();
};

class KilnTaskUtil {
 public:
  static constexpr int MaxKilnCoroutines = 256;  // of both kinds together

  // Runs the routine on an object that survives scene loads. The task ends with it, faults with what a step throws, and
  // is cancelled at once with its token.
  static base::Task<> RunKilnCoroutine(engine::Routine routine, base::CancelToken token = {});

  // A routine that lasts until the task ends or the time is over; the task itself goes on. Started, or to be started by
  // the caller. Beyond the limit the first throws and the second ends at once.
  template <class T>
  static engine::RoutineRef ToKilnCoroutine(base::Task<T> task, std::optional<base::TimeSpan> timeout = std::nullopt) {
    return start([task] { return task.ended(); }, timeout);
  }
  template <class T>
  static engine::Routine ToKilnCoroutineInternal(base::Task<T> task,
                                                 std::optional<base::TimeSpan> timeout = std::nullopt) {
    return until([task] { return task.ended(); }, timeout);
  }

  static void PumpKilnCoroutines();  // a step of each, whatever it waits for
  static void Cleanup();             // ends all routines; their tasks never end
  static KilnTaskRunner& Runner() { return KilnTaskRunnerProvider::GetOrCreateInstance(); }

 private:
  static engine::Routine until(std::function<bool()> ended, std::optional<base::TimeSpan> timeout);
  static engine::RoutineRef start(std::function<bool()> ended, std::optional<base::TimeSpan> timeout);
};

namespace forms {

struct TaskUtil : sdk::TaskUtil {
  using RoutinePtr = std::shared_ptr<engine::Routine>;
  static engine::RoutineRef ToKilnCoroutine(const base::Task<>& task, std::optional<base::TimeSpan> timeout = {}) {
    return HandOffToKilnTaskUtil<engine::RoutineRef>("ToKilnCoroutine", {task, timeout});
  }
  static RoutinePtr ToKilnCoroutineInternal(const base::Task<>& task, std::optional<base::TimeSpan> timeout = {}) {
    return HandOffToKilnTaskUtil<RoutinePtr>("ToKilnCoroutineInternal", {task, timeout});
  }
  static void PumpKilnCoroutines() { HandOffToKilnTaskUtil("PumpKilnCoroutines", {}); }
  static base::Task<> RunKilnCoroutine(const RoutinePtr& routine) {
    return HandOffToKilnTaskUtil<base::Task<>>("RunKilnCoroutine", {routine, base::CancelToken()});
  }

  // One after another with the same id; without an id those of the same place in the code.
  static constexpr size_t MaxExclusiveTasks = ExclusiveTasks::kMost;
  template <class F>
  static auto RunExclusively(F taskCreator, const std::string& id = std::string(base::typeName<F>())) {
    return ExclusiveTasks::Run(std::move(taskCreator), id);
  }

  static std::any HandOffToKilnTaskUtil(const std::string& methodName, const std::vector<std::any>& args);
  template <class T>
  static T HandOffToKilnTaskUtil(const std::string& methodName, const std::vector<std::any>& args) {
    const std::any result = HandOffToKilnTaskUtil(methodName, args);
    return result.has_value() ? std::any_cast<T>(result) : T();
  }
};

// The engine's side of it: what TaskUtil finds from now on.
void registerKilnTaskUtil();

}  // namespace forms

}  // namespace sdk
