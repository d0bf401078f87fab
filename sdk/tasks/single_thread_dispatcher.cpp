/*
 * Runs jobs one after another on a thread that starts with the first job. Callers put jobs into
 * the queue, and the thread runs them without holding the lock; counters and conditions tell the
 * callers when there is room and what is done. The detached thread shares ownership of this state
 * and ends when the dispatcher is gone and the queue is empty.
 */
#include "sdk/tasks/single_thread_dispatcher.h"

#include <condition_variable>

#include "sdk/core/preconditions.h"

namespace sdk {

// Shared with the thread, whose current action may destroy the dispatcher.
struct SingleThreadDispatcher::Core {
  std::mutex lock;
  std::condition_variable arrived, room, finished;
  std::deque<base::Job> queue;
  const int capacity;
  int open = 0;  // queued or running
  int64_t queued = 0, done = 0;
  std::thread::id thread;  // set once it runs
  bool hasStarted = false, hasEnded = false;

  explicit Core(int capacity) : capacity(capacity) {}
};

// At least 1, since with a capacity of 0 every caller would wait forever.
SingleThreadDispatcher::SingleThreadDispatcher(int maxCapacity)
    : ThreadDispatcherBase(Log<SingleThreadDispatcher>::Instance()),
      core_(std::make_shared<Core>(std::max(maxCapacity, 1))) {}

SingleThreadDispatcher::~SingleThreadDispatcher() {
  WaitToFinish();
  const std::lock_guard guard(core_->lock);
  core_->hasEnded = true;
  core_->arrived.notify_all();
}

void SingleThreadDispatcher::invoke(base::Job action) {
  std::unique_lock guard(core_->lock);
  // Queueing here could block forever: with a capacity of 1, the running action itself takes up
  // the only place.
  if (core_->thread == std::this_thread::get_id()) {
    guard.unlock();
    return run(action);
  }
  core_->room.wait(guard, [&] { return core_->open < core_->capacity; });
  core_->queue.push_back(std::move(action));
  ++core_->open;
  ++core_->queued;
  core_->arrived.notify_one();
  if (std::exchange(core_->hasStarted, true)) return;
  std::thread([core = core_, &log = log_] {
    std::unique_lock guard(core->lock);
    core->thread = std::this_thread::get_id();
    for (;;) {
      core->arrived.wait(guard, [&] { return core->hasEnded || !core->queue.empty(); });
      if (core->queue.empty()) return;
      {
        // The inner scope destroys the job before the lock is taken again, because destructors of
        // captured objects may call the dispatcher.
        base::Job action = std::move(core->queue.front());
        core->queue.pop_front();
        guard.unlock();
        run(action, log);
      }
      guard.lock();
      --core->open;
      ++core->done;
      core->room.notify_one();
      core->finished.notify_all();
    }
  }).detach();
}

int SingleThreadDispatcher::Count() const {
  const std::lock_guard guard(core_->lock);
  return core_->open > 0;
}

void SingleThreadDispatcher::WaitToFinish() {
  std::unique_lock guard(core_->lock);
  if (core_->thread == std::this_thread::get_id()) return;
  // The target is fixed at the call: with five queued and three done, it waits for two more, even
  // if a sixth arrives.
  core_->finished.wait(guard, [&, upTo = core_->queued] { return core_->done >= upTo; });
}

}  // namespace sdk
