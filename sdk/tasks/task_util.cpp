#include "sdk/tasks/task_util.h"

#include "base/tasks/thread_queue.h"
#include "sdk/core/preconditions.h"
#include "sdk/tasks/logging/type_registry.h"

namespace sdk {

namespace {

struct Shared {
  std::mutex lock;
  std::shared_ptr<ThreadDispatcherBase> dispatcher;
};

Shared& shared() {
  static auto* instance = new Shared;
  return *instance;
}

std::shared_ptr<ThreadDispatcherBase> sharedDispatcher() {
  const std::lock_guard guard(shared().lock);
  return shared().dispatcher;
}

// Replaces the shared dispatcher by the given one; without either, finds the engine's.
void ensureDispatcher(std::shared_ptr<ThreadDispatcherBase> dispatcher) {
  {
    const std::lock_guard guard(shared().lock);
    if (dispatcher) shared().dispatcher.swap(dispatcher);  // the old one is released after the lock
    if (shared().dispatcher) return;
  }
  auto newDispatcher = TypeRegistry::TryResolve<ThreadDispatcherBase>("Qorvane.Core.KilnUtil.KilnThreadDispatcher");
  if (!newDispatcher) newDispatcher = std::make_shared<ImmediateThreadDispatcher>();
  const std::lock_guard guard(shared().lock);
  if (!shared().dispatcher) shared().dispatcher = newDispatcher;
}

}  // namespace

void TaskUtil::checkAll(bool isValid) {
  if (!isValid) throw base::BadArgument("The tasks argument included a null value.");
}

Task<> TaskUtil::Delay(base::TimeSpan delay, base::CancelToken cancellationToken,
                       std::shared_ptr<ThreadDispatcherBase> threadDispatcher) {
  ensureDispatcher(std::move(threadDispatcher));
  const Task<> delayTask = base::delay(delay, std::move(cancellationToken));
  TaskSource<> source;
  const Task<> result = source.task();
  delayTask.onEnd([delayTask, source] {
    const auto end = [delayTask, source] { source.follow(delayTask); };
    const auto dispatcher = sharedDispatcher();  // it may have been replaced
    if (dispatcher && !dispatcher->IsDisposed()) return dispatcher->Invoke(end);
    // A waiting coroutine may outlive the dispatcher, but must still resume on its own thread.
    if (base::MainThread::exists() && !base::MainThread::isCurrent()) return base::MainThread::post(end);
    end();
  });
  return result;
}

base::Event<>& TaskUtil::OnCleanup() {
  static auto* event = new base::Event<>;
  return *event;
}

void TaskUtil::Cleanup() {
  OnCleanup().raise();
  std::shared_ptr<ThreadDispatcherBase> dispatcher;
  {
    const std::lock_guard guard(shared().lock);
    dispatcher.swap(shared().dispatcher);
  }
}

}  // namespace sdk
