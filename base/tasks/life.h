// A function that waits may outlive what it works for. `co_await within(life, task)` goes on only while the owner of
// `life` lives, also when the task had already ended; otherwise the function is destroyed and its scope guards release
// locks and pauses. Declare the Life as the last member: it then ends first, while the others still stand.
#pragma once

#include "base/tasks/task.h"

namespace base {

namespace detail {

// A wait that two may end: the task, or the end of the owner. Only the first gets the frame.
class Parked {
 public:
  explicit Parked(std::coroutine_handle<> frame) : frame_(frame.address()), queue_(ThreadQueue::current()) {}
  void resume();   // through the queue; there the end of the owner may still come first
  void destroy();  // on its own thread

 private:
  friend struct ParkedResume;
  std::coroutine_handle<> claim() {
    void* frame = frame_.exchange(nullptr, std::memory_order_acq_rel);
    return frame ? std::coroutine_handle<>::from_address(frame) : nullptr;
  }
  std::atomic<void*> frame_;
  std::atomic<bool> starting_{true};  // inside `park`
  std::shared_ptr<ThreadQueue> queue_;
  std::weak_ptr<Parked> self_;
  friend class LifeCore;
};

class LifeCore {
 public:
  bool alive() const { return alive_.load(std::memory_order_acquire); }
  // Parks the frame until `add` (given the continuation) brings it back. False: the wait is over already.
  bool park(std::coroutine_handle<> frame, TaskState& task);
  void end();
  static const std::shared_ptr<LifeCore>& ended();  // of an owner that never was

 private:
  SpinLock lock_;
  std::atomic<bool> alive_{true};
  std::vector<std::weak_ptr<Parked>> parked_;
};

}  // namespace detail

// A look at an owner that may be gone.
class LifeRef {
 public:
  LifeRef() = default;
  explicit LifeRef(std::shared_ptr<detail::LifeCore> core) : core_(std::move(core)) {}
  explicit operator bool() const { return core_ && core_->alive(); }
  const std::shared_ptr<detail::LifeCore>& core() const { return core_; }

 private:
  std::shared_ptr<detail::LifeCore> core_;
};

class Life {
 public:
  Life() : core_(std::make_shared<detail::LifeCore>()) {}
  ~Life() { end(); }
  Life(const Life&) = delete;
  Life& operator=(const Life&) = delete;
  void end() { core_->end(); }
  LifeRef ref() const { return LifeRef(core_); }
  operator LifeRef() const { return ref(); }

 private:
  std::shared_ptr<detail::LifeCore> core_;
};

template <class T>
class Within {
 public:
  Within(LifeRef life, Task<T> task)
      : life_(std::move(life)), task_(std::move(task)), await_(task_.operator co_await()) {}
  bool await_ready() const { return life_ && await_.await_ready(); }
  bool await_suspend(std::coroutine_handle<> frame) const {
    const auto life = life_.core()
                          ? life_.core()
                          : detail::LifeCore::ended();  // the frame, and this with it, may be gone when `park` returns
    const auto state = await_.state;
    return life->park(frame, *state);
  }
  T await_resume() const { return await_.await_resume(); }

 private:
  LifeRef life_;
  Task<T> task_;
  decltype(std::declval<const Task<T>&>().operator co_await()) await_;
};

template <class T>
Within<T> within(LifeRef life, Task<T> task) {
  return Within<T>(std::move(life), std::move(task));
}

}  // namespace base
