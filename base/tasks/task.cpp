/*
 * Keeps the waiters of a task and runs or drops them. `add` and `addWaiter` store a job under the
 * lock under which `publish` sets the outcome and takes the jobs out, so a job is either stored in
 * time or refused. A waiter that is run resumes its coroutine in place if inlined, otherwise
 * through the queue of the thread on which it waited. If the last source of an open task goes,
 * `dropSource` frees the stored jobs instead, and the frames they own go with them.
 */
#include "base/tasks/task.h"

namespace base {

namespace detail {
namespace {

// A queued coroutine: resumed when run, destroyed when dropped with the queue.
class Resume {
 public:
  explicit Resume(std::coroutine_handle<> frame) : frame_(frame) {}
  Resume(Resume&& other) noexcept : frame_(std::exchange(other.frame_, nullptr)) {}
  Resume& operator=(Resume&&) = delete;
  ~Resume() {
    if (frame_) frame_.destroy();
  }
  // The handle is cleared before the frame runs: the coroutine may finish and free itself, and the
  // destructor must not destroy it again.
  void operator()() { std::exchange(frame_, nullptr).resume(); }

 private:
  std::coroutine_handle<> frame_;
};

}  // namespace

void Waiter::operator()() {
  const auto frame = std::exchange(frame_, nullptr);
  if (isInlined_) {
    frame.resume();
  } else {
    queue_->post(Resume(frame));
  }
}

void Waiter::destroy(std::coroutine_handle<> frame, const std::shared_ptr<ThreadQueue>& queue) {
  if (queue->isCurrent()) {
    frame.destroy();
  } else {
    destroySoon(frame, queue);
  }
}

void destroySoon(std::coroutine_handle<> frame, const std::shared_ptr<ThreadQueue>& queue) {
  // Running this job destroys the frame: the temporary takes the handle and dies with the
  // statement.
  queue->post([resume = Resume(frame)]() mutable { Resume(std::move(resume)); });
}

TaskState::~TaskState() {
  if (outcome_.load(std::memory_order_relaxed) != Outcome::Faulted || areErrorsSeen_.load(std::memory_order_relaxed))
    return;
  for (const auto& error : errors_) unseenFaults().raiseGuarded(nullptr, error);
}

bool TaskState::add(Job& job) {
  Job never;  // freed after the lock
  std::lock_guard guard(lock_);
  if (outcome() != Outcome::Pending) return false;
  if (isAbandoned_) {
    never = std::move(job);
  } else if (!first_) {
    first_ = std::move(job);
  } else {
    otherJobs_.push_back(std::move(job));
  }
  return true;
}

bool TaskState::addWaiter(std::coroutine_handle<> frame, bool inlined) {
  Waiter waiter(frame, inlined);
  {
    // Once the lock is released, another thread may resume or destroy the frame and with it this state.
    std::lock_guard guard(lock_);
    if (outcome() != Outcome::Pending) {
      // The waiter would otherwise destroy the frame as it leaves; returning false lets the
      // coroutine go on at once.
      waiter.releaseFrame();
      return false;
    }
    if (!isAbandoned_) {
      if (!first_) {
        first_ = Job(std::move(waiter));
      } else {
        otherJobs_.push_back(Job(std::move(waiter)));
      }
      return true;
    }
  }
  waiter.releaseFrame();
  destroySoon(frame, ThreadQueue::current());
  return true;
}

void TaskState::publish(Outcome end) {
  Job first;
  std::vector<Job> others;
  {
    std::lock_guard guard(lock_);
    // Pairs with the acquire load in `outcome`: whoever sees the end also sees the value or errors
    // stored before it.
    outcome_.store(end, std::memory_order_release);
    first = std::move(first_);
    others.swap(otherJobs_);
  }
  const auto run = [](Job& job) {
    try {
      job();
    } catch (...) {  // the other waiters must still run, and the code that ends the task is not to blame
      unseenFaults().raiseGuarded(nullptr, std::current_exception());
    }
  };
  if (first) run(first);
  for (Job& job : others) run(job);
}

void TaskState::dropSource() {
  // With two sources the first drop reads 2 and returns; the second reads 1 and abandons the task
  // if it is still open.
  if (sourceCount_.fetch_sub(1, std::memory_order_acq_rel) != 1 || outcome() != Outcome::Pending) return;
  // Declared outside the locked block, so that the jobs' destructors, which may destroy whole
  // coroutines, run without the lock.
  Job first;
  std::vector<Job> others;
  {
    std::lock_guard guard(lock_);
    isAbandoned_ = true;
    first = std::move(first_);
    others.swap(otherJobs_);
  }
}

void TaskState::throwUnlessDone() {
  switch (outcome()) {
    case Outcome::Done:
      return;
    case Outcome::Cancelled:
      throw Cancelled("The task was cancelled.");
    case Outcome::Faulted:
      std::rethrow_exception(errors().front());
    case Outcome::Pending:
      throw BadOperation("The task has not finished yet.");
  }
}

}  // namespace detail
}  // namespace base
