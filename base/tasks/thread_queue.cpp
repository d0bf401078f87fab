/*
 * Runs jobs either on shared pool threads or on a loop that one thread drains by hand. A
 * thread-local pointer tells which loop the calling thread owns; a thread without one counts as
 * part of the pool, and `ThreadQueue::current` chooses accordingly. Both kinds of queue hold their
 * lock just to move jobs in or out, so a running job may post more. The pool also counts
 * unfinished jobs, including those on their own threads, for `waitUntilIdle`.
 */
#include "base/tasks/thread_queue.h"

#include <atomic>
#include <condition_variable>
#include <system_error>
#include <thread>

#include "base/tasks/pool.h"
#include "base/tasks/without_queue.h"

namespace base {
namespace {

thread_local std::weak_ptr<LoopQueue> ownLoop;
thread_local const LoopQueue* ownLoopAddress = nullptr;

class PoolQueue : public ThreadQueue {
 public:
  void post(Job job) override {
    {
      std::lock_guard guard(lock_);
      jobs_.push_back(std::move(job));
      ++unfinishedJobs_;
      // Threads that were woken but have not run yet still count as idle.
      if (jobs_.size() > static_cast<size_t>(idleThreads_) && threads_ < limit()) {
        // Two jobs and one idle thread start another thread; two jobs and two idle threads do not.
        ++threads_;
        std::thread([this] { run(); }).detach();
      }
    }
    arrived_.notify_one();
  }
  bool isCurrent() const override { return ownLoopAddress == nullptr; }

  void postOnOwnThread(Job job) {
    {
      std::lock_guard guard(lock_);
      // Counted before the thread starts, so that `waitUntilIdle` cannot miss a job that is about
      // to run.
      ++unfinishedJobs_;
    }
    // Shared, so that the job is still here for the pool if the thread cannot be started.
    const auto sharedJob = std::make_shared<Job>(std::move(job));
    try {
      std::thread([this, sharedJob] {
        work(*sharedJob);
        std::lock_guard guard(lock_);
        countFinished();
      }).detach();
    } catch (const std::system_error&) {  // no more threads available: use the pool
      // `post` counts the job a second time. The first count is given back after that, so the
      // number cannot touch 0 in between.
      post(std::move(*sharedJob));
      std::lock_guard guard(lock_);
      countFinished();
    }
  }

  void waitUntilIdle() {
    std::unique_lock guard(lock_);
    becameIdle_.wait(guard, [&] { return unfinishedJobs_ == 0; });
  }

 private:
  // `hardware_concurrency` may return 0 if the number is unknown; 0 or 2 gives 4 threads, 8 gives
  // 8.
  static int limit() { return static_cast<int>(std::max(4u, std::thread::hardware_concurrency())); }

  void run() {
    std::unique_lock guard(lock_);
    for (;;) {
      ++idleThreads_;
      arrived_.wait(guard, [&] { return !jobs_.empty(); });
      --idleThreads_;
      {
        Job job = std::move(jobs_.front());
        jobs_.pop_front();
        guard.unlock();
        work(job);
      }
      guard.lock();
      countFinished();
    }
  }
  static void work(Job& job) {
    try {
      job();
    } catch (...) {
      unseenFaults().raiseGuarded(nullptr, std::current_exception());
    }
    // Frees what the job captured before it counts as finished, so that destructors have run when
    // `waitUntilIdle` returns.
    job = {};
  }
  void countFinished() {
    if (--unfinishedJobs_ == 0) becameIdle_.notify_all();
  }

  std::mutex lock_;
  std::condition_variable arrived_, becameIdle_;
  std::deque<Job> jobs_;
  int threads_ = 0, idleThreads_ = 0, unfinishedJobs_ = 0;
};

const std::shared_ptr<PoolQueue>& pool() {
  // Never destroyed, because detached threads keep using it until the process ends.
  static auto* pool = new std::shared_ptr<PoolQueue>(std::make_shared<PoolQueue>());
  return *pool;
}

std::atomic<bool> mainExists{false};

}  // namespace

void Pool::post(Job job) { pool()->post(std::move(job)); }
void Pool::postOnOwnThread(Job job) { pool()->postOnOwnThread(std::move(job)); }
void Pool::waitUntilIdle() { pool()->waitUntilIdle(); }

std::shared_ptr<ThreadQueue> ThreadQueue::current() {
  if (ownLoopAddress) {
    if (auto loop = ownLoop.lock()) return loop;
  }
  return pool();
}

std::shared_ptr<LoopQueue> LoopQueue::make() {
  std::shared_ptr<LoopQueue> queue = makeUnowned();
  queue->adopt();
  return queue;
}

std::shared_ptr<LoopQueue> LoopQueue::makeUnowned() { return std::shared_ptr<LoopQueue>(new LoopQueue); }

LoopQueue::~LoopQueue() {
  if (ownLoopAddress == this) ownLoopAddress = nullptr;
}

void LoopQueue::adopt() {
  ownLoop = weak_from_this();
  ownLoopAddress = this;
}

// Holds the loop so that it outlives this object. A nested WithoutQueue finds no loop and restores
// nothing; the outer one brings it back.
WithoutQueue::WithoutQueue() : previousQueue_(ownLoopAddress ? ownLoop.lock() : nullptr) { ownLoopAddress = nullptr; }
WithoutQueue::~WithoutQueue() {
  if (previousQueue_) previousQueue_->adopt();
}

void LoopQueue::post(Job job) {
  {
    std::lock_guard guard(lock_);
    jobs_.push_back(std::move(job));
  }
  arrived_.notify_one();
}

bool LoopQueue::isCurrent() const { return ownLoopAddress == this; }

bool LoopQueue::run() {
  bool hasRunJobs = false;
  for (;;) {
    Job job;
    {
      std::lock_guard guard(lock_);
      if (jobs_.empty()) return hasRunJobs;
      job = std::move(jobs_.front());
      jobs_.pop_front();
    }
    hasRunJobs = true;
    job();
  }
}

bool LoopQueue::wait(double seconds) {
  std::unique_lock guard(lock_);
  return arrived_.wait_for(guard, std::chrono::duration<double>(seconds), [&] { return !jobs_.empty(); });
}

void LoopQueue::clear() {
  for (;;) {
    std::deque<Job> jobs;
    {
      std::lock_guard guard(lock_);
      if (jobs_.empty()) return;
      // The jobs die at the end of each pass, outside the lock. Their destructors may queue more,
      // hence the loop until nothing is left.
      jobs.swap(jobs_);
    }
  }
}

const std::shared_ptr<LoopQueue>& MainThread::queue() {
  static auto* queue = new std::shared_ptr<LoopQueue>(LoopQueue::makeUnowned());
  return *queue;
}

void MainThread::adopt() {
  queue()->adopt();
  mainExists = true;
}

bool MainThread::isCurrent() { return queue()->isCurrent(); }
bool MainThread::exists() { return mainExists; }

}  // namespace base
