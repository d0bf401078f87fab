/*
 * Keeps one queue per id and runs the jobs of a queue one after another. lineFor finds or creates
 * the queue and adds work to it, go starts the first job, and ended, called when a job is over,
 * leads back to go for the next one. The table of queues and each queue have their own mutex;
 * where both are held, the table's is taken first.
 */
#include "sdk/forms/work_line.h"

#include "sdk/core/preconditions.h"
#include "sdk/tasks/task_util.h"

namespace sdk {
namespace detail {

void WorkLine::add(base::Job work) {
  const std::lock_guard guard(lock_);
  if (!dropped_) waiting_.push_back(std::move(work));
}

void WorkLine::drop() {
  std::deque<base::Job> waiting;  // destroyed after the lock is released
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
  // If the job is still unfinished when work() returns, the loop stops with running_ left true,
  // and the later call of ended goes on with the queue.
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
  // Called without the lock, because forgetIdle calls idle, which locks the same mutex.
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
  std::map<std::string, std::shared_ptr<detail::WorkLine>> lines;
};

Shared& shared() {
  // Never deleted, so it can still be locked while static objects are destroyed.
  static auto* one = new Shared;
  return *one;
}

// At the end of the SDK: work that still waits never runs.
void dropAll() {
  std::map<std::string, std::shared_ptr<detail::WorkLine>> dropped;
  {
    const std::lock_guard guard(shared().lock);
    dropped.swap(shared().lines);
  }
  for (const auto& [id, line] : dropped) line->drop();
}

}  // namespace

std::shared_ptr<detail::WorkLine> ExclusiveTasks::lineFor(const std::string& id,
                                                          const std::function<void(detail::WorkLine&)>& add) {
  static base::Subscription cleanupSubscription = TaskUtil::OnCleanup().on(dropAll);
  std::unique_lock guard(shared().lock);
  auto& lines = shared().lines;
  auto found = lines.find(id);
  if (found == lines.end()) {
    if (lines.size() >= kMaxLines) {
      guard.unlock();
      Preconditions::False(true, "Too many exclusive tasks are created {0}", kMaxLines);
      return nullptr;
    }
    found = lines.emplace(id, std::make_shared<detail::WorkLine>([id] { forgetIdle(id); })).first;
  }
  add(*found->second);  // under the lock, or the queue could be removed in between
  return found->second;
}

void ExclusiveTasks::forgetIdle(const std::string& id) {
  const std::lock_guard guard(shared().lock);
  const auto found = shared().lines.find(id);
  // Asks idle again, because work may have been added since go released its lock.
  if (found != shared().lines.end() && found->second->idle()) shared().lines.erase(found);
}

}  // namespace sdk
