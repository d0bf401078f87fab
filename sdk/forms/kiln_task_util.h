// Converts engine routines to tasks and back. Main thread only.
//
// TaskUtil reaches these functions by name, so that its callers do not depend on the engine; without it, nothing
// happens.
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

// Runs the routines; survives scene loads.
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

  // Runs the routine on an object that survives scene loads. The task ends with the routine, faults if a step throws,
  // and is cancelled immediately with its token.
  static base::Task<> RunKilnCoroutine(engine::Routine routine, base::CancelToken token = {});

  // A routine that lasts until the task ends or the timeout is over; the task itself continues. The first function
  // starts it, the second leaves that to the caller. At the limit the first throws and the second ends immediately.
  template <class T>
  static engine::RoutineRef ToKilnCoroutine(base::Task<T> task, std::optional<base::TimeSpan> timeout = std::nullopt) {
    return start([task] { return task.ended(); }, timeout);
  }
  template <class T>
  static engine::Routine ToKilnCoroutineInternal(base::Task<T> task,
                                                 std::optional<base::TimeSpan> timeout = std::nullopt) {
    return until([task] { return task.ended(); }, timeout);
  }

  static void PumpKilnCoroutines();  // runs one step of each, whatever it waits for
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

  // Runs tasks with the same id one after another; without an id, those created at the same place in the code.
  static constexpr size_t MaxExclusiveTasks = ExclusiveTasks::kMaxLines;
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

// Makes these functions available to TaskUtil.
void registerKilnTaskUtil();

}  // namespace forms

}  // namespace sdk
