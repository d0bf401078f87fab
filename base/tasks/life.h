// A coroutine may outlive the object it works for. `co_await within(life, task)` continues only while the owner of
// `life` lives, even if the task had already ended; otherwise the coroutine is destroyed and its scope guards release
// locks and pauses. Declare the Life as the last member: it is then destroyed first, while the others are still valid.
#pragma once

#include "base/tasks/task.h"

namespace base {

namespace detail {

// A wait that can end in two ways: the task ends, or its owner. Only the first one gets the frame.
class Parked {
 public:
  explicit Parked(std::coroutine_handle<> frame) : frame_(frame.address()), queue_(ThreadQueue::current()) {}
  void resume();   // through the queue; until it runs, the owner may still end first
  void destroy();  // on its own thread

 private:
  friend struct ParkedResume;
  std::coroutine_handle<> claim() {
    void* frame = frame_.exchange(nullptr, std::memory_order_acq_rel);
    return frame ? std::coroutine_handle<>::from_address(frame) : nullptr;
  }
  std::atomic<void*> frame_;
  std::atomic<bool> isStarting_{true};  // while `park` runs
  std::shared_ptr<ThreadQueue> queue_;
  std::weak_ptr<Parked> self_;
  friend class LifeCore;
};

class LifeCore {
 public:
  bool alive() const { return isAlive_.load(std::memory_order_acquire); }
  // Parks the frame until the task ends. Returns false if it has ended already.
  bool park(std::coroutine_handle<> frame, TaskState& task);
  void end();
  static const std::shared_ptr<LifeCore>& ended();  // for an empty LifeRef: an owner that has already ended

 private:
  SpinLock lock_;
  std::atomic<bool> isAlive_{true};
  std::vector<std::weak_ptr<Parked>> parked_;
};

}  // namespace detail

// A weak reference to an owner, for callbacks that may outlive it:
//   request.onEnd([this, alive = life_.ref()] { if (alive) show(); });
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
    // Copied first: `park` may destroy the frame and this object.
    const auto life = life_.core() ? life_.core() : detail::LifeCore::ended();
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
