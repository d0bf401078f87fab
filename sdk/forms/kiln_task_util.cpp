#include "sdk/forms/kiln_task_util.h"

#include "sdk/core/preconditions.h"
#include "sdk/core/time_util.h"
#include "sdk/device/host.h"
#include "sdk/tasks/task_util.h"

namespace sdk {
namespace {

class KilnTaskRunnerComponent : public engine::Component {};

engine::Ref<engine::Component>& runner() {
  static engine::Ref<engine::Component> runner;
  return runner;
}

int live = 0;

// Counts a routine for as long as its frame exists.
std::shared_ptr<void> counted() {
  ++live;
  return std::shared_ptr<void>(nullptr, [](void*) { --live; });
}

// The last parameter lives as long as the routine does.
engine::Routine run(engine::Routine routine, base::TaskSource<> source, base::CancelToken token,
                    std::shared_ptr<void>) {
  for (;;) {
    bool more = false;
    try {
      more = !token.cancelled() && routine.step();
    } catch (...) {
      source.tryFault(std::current_exception());
      co_return;
    }
    if (!more) break;
    co_yield routine.current();
  }
  source.tryDone();
}

}  // namespace

base::Task<> KilnTaskUtil::RunKilnCoroutine(engine::Routine routine, base::CancelToken token) {
  if (!Preconditions::False(live >= MaxKilnCoroutines, "Too many Kiln coroutines are created {0}", live)) {
    return base::faulted(base::BadOperation("Too many Kiln coroutines are created."));
  }
  static base::Subscription cleanup = TaskUtil::OnCleanup().on([] { Cleanup(); });
  if (!runner()) runner() = makeHost<KilnTaskRunnerComponent>("Kiln Task Runner");
  base::TaskSource<> source;
  const auto cancelled = std::make_shared<base::Subscription>(token.onCancel([source] { source.tryCancel(); }));
  source.task().onEnd([cancelled] { cancelled->end(); });
  runner()->start(run(std::move(routine), source, std::move(token), counted()));
  return source.task();
}

engine::Routine KilnTaskUtil::until(std::function<bool()> ended, std::optional<base::TimeSpan> timeout) {
  const base::Date start = TimeUtil::CurrentDateTime();
  while (!ended()) {
    co_yield engine::NextFrame();
    if (timeout && TimeUtil::CurrentDateTime() - start > *timeout) break;
  }
}

void KilnTaskUtil::Cleanup() {
  if (runner()) engine::destroyNow(engine::Ref<engine::SceneObject>(runner()->object()));
  runner() = nullptr;
}

}  // namespace sdk
