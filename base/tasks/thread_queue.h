// Where the coroutines of a thread resume after a wait. The main thread drains its queue in a fixed phase of each
// frame, the backend in its own loop; every other thread continues on the pool.
#pragma once

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>

#include "base/tasks/job.h"

namespace base {

class ThreadQueue {
 public:
  virtual ~ThreadQueue() = default;
  virtual void post(Job job) = 0;
  virtual bool isCurrent() const = 0;  // does the calling thread belong to it

  static std::shared_ptr<ThreadQueue> current();
};

// A queue that its thread drains by hand. It belongs to the thread that creates it or calls `adopt`.
class LoopQueue : public ThreadQueue, public std::enable_shared_from_this<LoopQueue> {
 public:
  static std::shared_ptr<LoopQueue> make();
  static std::shared_ptr<LoopQueue> makeUnowned();  // until a thread calls `adopt`
  ~LoopQueue() override;
  void adopt();

  void post(Job job) override;
  bool isCurrent() const override;

  // Runs what is queued, and what that queues, until nothing is left. Exceptions reach the caller; the rest stays
  // queued.
  bool run();
  // Blocks until something is queued or the time is over.
  bool wait(double seconds);
  // Drops all queued jobs; suspended coroutines are destroyed and their locals freed.
  void clear();

 private:
  LoopQueue() = default;
  std::mutex lock_;
  std::condition_variable arrived_;
  std::deque<Job> jobs_;
};

// The one thread that owns the scene and the game's state.
class MainThread {
 public:
  static void adopt();  // the calling thread becomes it
  static bool isCurrent();
  static bool exists();
  static const std::shared_ptr<LoopQueue>& queue();
  static void post(Job job) { queue()->post(std::move(job)); }
};

}  // namespace base
