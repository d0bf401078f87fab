#include "sdk/tasks/task_util.h"

#include "base/tasks/thread_queue.h"
#include "sdk/core/preconditions.h"
#include "sdk/tasks/logging/type_registry.h"

namespace sdk {
namespace detail {

void WorkLine::add(base::Job work) {
  const std::lock_guard guard(lock_);
  if (!dropped_) waiting_.push_back(std::move(work));
}

void WorkLine::drop() {
  std::deque<base::Job> waiting;  // freed without the lock
  const std::lock_guard guard(lock_);
  dropped_ = true;
  waiting.swap(waiting_);
}

bool WorkLine::idle() {
  const std::lock_guard guard(lock_);
  return !running_ && waiting_.empty();
}

void WorkLine::go() {
  std::unique_lock guard(lock_);
  if (running_) return;
  running_ = starting_ = true;
  do {
    endedMeanwhile_ = false;
    if (waiting_.empty()) {
      running_ = false;
      break;
    }
    base::Job work = std::move(waiting_.front());
    waiting_.pop_front();
    guard.unlock();
    work();
    guard.lock();
  } while (endedMeanwhile_);
  starting_ = false;
  const bool idle = !running_;
  guard.unlock();
  if (idle && becameIdle_) becameIdle_();
}

void WorkLine::ended() {
  {
    const std::lock_guard guard(lock_);
    if (starting_) {
      endedMeanwhile_ = true;  // `go` sees it when the work returns
      return;
    }
    running_ = false;
  }
  go();
}

}  // namespace detail

namespace {

struct Shared {
  std::mutex lock;
  std::map<std::string, std::shared_ptr<detail::WorkLine>> exclusive;
  std::shared_ptr<ThreadDispatcherBase> dispatcher;
};

Shared& shared() {
  static auto* one = new Shared;
  return *one;
}

std::shared_ptr<ThreadDispatcherBase> cachedDispatcher() {
  const std::lock_guard guard(shared().lock);
  return shared().dispatcher;
}

void cache(std::shared_ptr<ThreadDispatcherBase> given) {
  {
    const std::lock_guard guard(shared().lock);
    if (given) shared().dispatcher.swap(given);  // the old one goes without the lock
    if (shared().dispatcher) return;
  }
  auto made = TypeRegistry::TryResolve<ThreadDispatcherBase>("Qorvane.Core.KilnUtil.KilnThreadDispatcher");
  if (!made) made = std::make_shared<ImmediateThreadDispatcher>();
  const std::lock_guard guard(shared().lock);
  if (!shared().dispatcher) shared().dispatcher = made;
}

}  // namespace

void TaskUtil::checkAll(bool valid) {
  if (!valid) throw base::BadArgument("The tasks argument included a null value.");
}

Task<> TaskUtil::Delay(base::TimeSpan delay, base::CancelToken cancellationToken,
                       std::shared_ptr<ThreadDispatcherBase> threadDispatcher) {
  cache(std::move(threadDispatcher));
  const Task<> waited = base::delay(delay, std::move(cancellationToken));
  TaskSource<> source;
  const Task<> result = source.task();
  waited.onEnd([waited, source] {
    const auto end = [waited, source] { source.follow(waited); };
    const auto dispatcher = cachedDispatcher();  // perhaps another one by now
    if (dispatcher && !dispatcher->IsDisposed()) return dispatcher->Invoke(end);
    // Whoever waits may outlive the dispatcher, but never leaves the thread to which he belongs.
    if (base::MainThread::exists() && !base::MainThread::isCurrent()) return base::MainThread::post(end);
    end();
  });
  return result;
}

std::shared_ptr<detail::WorkLine> TaskUtil::lineFor(const std::string& id,
                                                    const std::function<void(detail::WorkLine&)>& add) {
  std::unique_lock guard(shared().lock);
  auto& lines = shared().exclusive;
  auto found = lines.find(id);
  if (found == lines.end()) {
    if (lines.size() >= MaxExclusiveTasks) {
      guard.unlock();
      Preconditions::False(true, "Too many exclusive tasks are created {0}", MaxExclusiveTasks);
      return nullptr;
    }
    found = lines.emplace(id, std::make_shared<detail::WorkLine>([id] { forgetIdle(id); })).first;
  }
  add(*found->second);  // under the lock, or the line could be forgotten in between
  return found->second;
}

void TaskUtil::forgetIdle(const std::string& id) {
  const std::lock_guard guard(shared().lock);
  const auto found = shared().exclusive.find(id);
  if (found != shared().exclusive.end() && found->second->idle()) shared().exclusive.erase(found);
}

base::Event<>& TaskUtil::OnCleanup() {
  static auto* event = new base::Event<>;
  return *event;
}

void TaskUtil::Cleanup() {
  OnCleanup().raise();
  std::map<std::string, std::shared_ptr<detail::WorkLine>> dropped;
  std::shared_ptr<ThreadDispatcherBase> dispatcher;
  {
    const std::lock_guard guard(shared().lock);
    dropped.swap(shared().exclusive);
    dispatcher.swap(shared().dispatcher);
  }
  for (const auto& [id, line] : dropped) line->drop();
}

}  // namespace sdk
