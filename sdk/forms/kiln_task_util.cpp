/*
 * Runs routines and waits for conditions on the engine, with a limit on how many are live at once.
 * RunKilnCoroutine puts a routine into `report`, which passes its end or exception on to a task;
 * `until` and `start` put a condition into `lasting`. `wrapped` then enters each in a shared list,
 * and `follow` lets the engine step it, while PumpKilnCoroutines steps the same wrappers from
 * outside. The functions registered at the end can be called by name through
 * HandOffToKilnTaskUtil.
 */
#include "sdk/forms/kiln_task_util.h"

#include "sdk/core/preconditions.h"
#include "sdk/core/time_util.h"
#include "sdk/device/persistent_component.h"
#include "sdk/forms/reflection.h"

namespace sdk {
namespace {

// A routine that is stepped by the engine and by `PumpKilnCoroutines`.
struct Wrapper {
  explicit Wrapper(engine::Routine routine) : routine(std::move(routine)) {}
  bool step() {
    // A routine may call PumpKilnCoroutines during its own step. The inner call then returns true,
    // for not ended, without resuming the running routine. Once ended, the routine is not touched
    // again.
    if (ended || stepping) return !ended;
    stepping = true;
    const base::Hold restore([this] { stepping = false; });
    return !(ended = !routine.step());
  }
  engine::Routine routine;
  bool ended = false, stepping = false;
};

std::vector<std::weak_ptr<Wrapper>>& wrappers() {
  // Holds weak pointers only: the `follow` routine owns the wrapper, so dropping that routine
  // frees its place.
  static std::vector<std::weak_ptr<Wrapper>> all;
  return all;
}

// Counts towards the limit until it ends or is released; null at the limit.
std::shared_ptr<Wrapper> wrapped(engine::Routine routine) {
  // Clears out ended and released wrappers first, so that they do not count towards the limit.
  std::erase_if(wrappers(), [](const auto& one) {
    const auto wrapper = one.lock();
    return !wrapper || wrapper->ended;
  });
  const auto live = static_cast<int>(wrappers().size());
  if (!Preconditions::False(live >= KilnTaskUtil::MaxKilnCoroutines, "Too many Kiln coroutines are created {0}", live))
    return nullptr;
  auto wrapper = std::make_shared<Wrapper>(std::move(routine));
  wrappers().push_back(wrapper);
  return wrapper;
}

// Ends at once for null. If a pump has finished the wrapper, the next step returns false and this
// routine ends too.
engine::Routine follow(std::shared_ptr<Wrapper> wrapper) {
  while (wrapper && wrapper->step()) co_yield wrapper->routine.current();
}

engine::Routine report(engine::Routine routine, base::TaskSource<> source, base::CancelToken token) {
  for (;;) {
    bool more = false;
    try {
      // The token is checked before each step, so a cancelled routine is not resumed again.
      more = !token.cancelled() && routine.step();
    } catch (...) {
      // The `try` forms are needed because cancelling may have settled the task already.
      source.tryFault(std::current_exception());
      co_return;
    }
    if (!more) break;
    co_yield routine.current();
  }
  source.tryDone();
}

engine::Routine lasting(std::function<bool()> ended, std::optional<base::TimeSpan> timeout) {
  const base::Date start = TimeUtil::CurrentDateTime();
  while (!ended()) {
    co_yield engine::NextFrame();
    // Checked after the yield, so an unmet condition waits at least one frame even with a zero
    // timeout. Running out of time ends the routine normally, without an exception.
    if (timeout && TimeUtil::CurrentDateTime() - start > *timeout) break;
  }
}

}  // namespace

KilnTaskRunner& KilnTaskRunnerProvider::GetOrCreateInstance() {
  // Being static, this subscribes only on the first call, however often the runner is created
  // anew.
  static base::Subscription cleanupSubscription = TaskUtil::OnCleanup().on([] { KilnTaskUtil::Cleanup(); });
  auto& runner = engine::singleton<KilnTaskRunner>;
  if (!runner) runner = MakePersistentComponent<KilnTaskRunner>("Kiln Task Runner");
  return *runner;
}

void KilnTaskRunnerProvider::Cleanup() {
  const auto& runner = engine::singleton<KilnTaskRunner>;
  if (runner) engine::destroyNow(engine::Ref<engine::SceneObject>(runner->object()));
}

base::Task<> KilnTaskUtil::RunKilnCoroutine(engine::Routine routine, base::CancelToken token) {
  base::TaskSource<> source;
  const auto wrapper = wrapped(report(std::move(routine), source, token));
  if (!wrapper) return base::faulted(base::BadOperation("Too many Kiln coroutines are created."));
  const auto cancelSubscription =
      std::make_shared<base::Subscription>(token.onCancel([source] { source.tryCancel(); }));
  // Ends the subscription with the task, so a long-lived token does not collect callbacks of
  // finished routines.
  source.task().onEnd([cancelSubscription] { cancelSubscription->end(); });
  Runner().RunCoroutine(follow(wrapper));
  return source.task();
}

engine::Routine KilnTaskUtil::until(std::function<bool()> ended, std::optional<base::TimeSpan> timeout) {
  // At the limit `wrapped` gives null, and the routine ends without asking `ended`. `start` throws
  // in that case.
  return follow(wrapped(lasting(std::move(ended), timeout)));
}

engine::RoutineRef KilnTaskUtil::start(std::function<bool()> ended, std::optional<base::TimeSpan> timeout) {
  auto wrapper = wrapped(lasting(std::move(ended), timeout));
  if (!wrapper) throw base::BadOperation("Too many Kiln coroutines are created.");
  return Runner().RunCoroutine(follow(std::move(wrapper)));
}

void KilnTaskUtil::PumpKilnCoroutines() {
  // Steps through a copy, as a step can start another routine and so change the list. Routines
  // added meanwhile wait for the next pump.
  const auto all = wrappers();
  for (const auto& one : all)
    if (const auto wrapper = one.lock()) wrapper->step();
}

void KilnTaskUtil::Cleanup() {
  KilnTaskRunnerProvider::Cleanup();
  wrappers().clear();
}

namespace forms {

static constexpr const char* kName = "Qorvane.Core.Tasks.KilnTaskUtil";

std::any TaskUtil::HandOffToKilnTaskUtil(const std::string& methodName, const std::vector<std::any>& args) {
  ReflectionHelper::Method method;
  // A name that cannot be resolved gives an empty result, not an exception.
  return ReflectionHelper::TryResolveStaticMethod(kName, methodName, method) ? method(args) : std::any();
}

// Arguments go by position, and any_cast needs the exact type: a missing timeout must be passed as
// an empty `Timeout`, not as std::nullopt.
void registerKilnTaskUtil() {
  using Arguments = std::span<const std::any>;
  using Timeout = std::optional<base::TimeSpan>;
  const auto add = [](const char* name, ReflectionHelper::Method method) {
    ReflectionHelper::AddMethod(kName, name, std::move(method));
  };
  add("ToKilnCoroutine", [](Arguments a) -> std::any {
    return KilnTaskUtil::ToKilnCoroutine(std::any_cast<base::Task<>>(a[0]), std::any_cast<Timeout>(a[1]));
  });
  add("ToKilnCoroutineInternal", [](Arguments a) -> std::any {
    // std::any only holds copyable values, so the routine travels in a shared pointer.
    return std::make_shared<engine::Routine>(
        KilnTaskUtil::ToKilnCoroutineInternal(std::any_cast<base::Task<>>(a[0]), std::any_cast<Timeout>(a[1])));
  });
  add("PumpKilnCoroutines", [](Arguments) {
    KilnTaskUtil::PumpKilnCoroutines();
    return std::any();
  });
  add("RunKilnCoroutine", [](Arguments a) -> std::any {
    // Moves the routine out of the caller's pointer, so it can be run this way only once.
    return KilnTaskUtil::RunKilnCoroutine(std::move(*std::any_cast<TaskUtil::RoutinePtr>(a[0])),
                                          std::any_cast<base::CancelToken>(a[1]));
  });
  add("Cleanup", [](Arguments) {
    KilnTaskUtil::Cleanup();
    return std::any();
  });
}

}  // namespace forms

}  // namespace sdk
