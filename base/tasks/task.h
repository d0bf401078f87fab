// A Task is the shared result of work that ends later; a function that returns one may use co_await.
//
//   Task<int> size(Url url) {
//     auto fetching = fetch(url);      // make it in a statement of its own: see tools/check_traps
//     const Page page = co_await fetching;
//     co_return page.size;
//   }
//
// The body runs inside the call up to its first real wait. After that it resumes through the queue of the thread on
// which it waited (ThreadQueue), never inside the completion; use `inlined()` and `onEnd` if it must run there. When
// the last TaskSource of an open task is destroyed, the task never ends: the coroutines that wait for it are destroyed
// on their own threads and their locals freed.
#pragma once

#include <atomic>
#include <coroutine>
#include <exception>
#include <memory>
#include <optional>
#include <span>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/data/event.h"
#include "base/error/error.h"
#include "base/tasks/job.h"
#include "base/tasks/thread_queue.h"

namespace base {

enum class Outcome : uint8_t { Pending, Done, Cancelled, Faulted };

namespace detail {

// A suspended coroutine. It owns the frame: run resumes it; dropping it destroys the frame on its own thread.
class Waiter {
 public:
  Waiter(std::coroutine_handle<> frame, bool inlined)
      : frame_(frame), queue_(ThreadQueue::current()), isInlined_(inlined) {}
  Waiter(Waiter&& other) noexcept
      : frame_(std::exchange(other.frame_, nullptr)), queue_(std::move(other.queue_)), isInlined_(other.isInlined_) {}
  Waiter& operator=(Waiter&&) = delete;
  ~Waiter() {
    if (frame_) destroy(std::exchange(frame_, nullptr), queue_);
  }
  void operator()();
  void releaseFrame() { frame_ = nullptr; }  // it does not wait after all

  static void destroy(std::coroutine_handle<> frame, const std::shared_ptr<ThreadQueue>& queue);

 private:
  std::coroutine_handle<> frame_;
  std::shared_ptr<ThreadQueue> queue_;
  bool isInlined_;
};

// For a frame that was suspended just now: its caller may still be using it.
void destroySoon(std::coroutine_handle<> frame, const std::shared_ptr<ThreadQueue>& queue);

class TaskState {
 public:
  virtual ~TaskState();

  Outcome outcome() const { return outcome_.load(std::memory_order_acquire); }
  bool add(Job& job);  // false, and the job untouched, when the task has ended
  bool addWaiter(std::coroutine_handle<> frame, bool inlined);
  void addSource() { sourceCount_.fetch_add(1, std::memory_order_relaxed); }
  void dropSource();

  // Only the first claim wins; the winner stores the result, then publishes.
  bool claim() { return !isClaimed_.exchange(true, std::memory_order_acq_rel); }
  void publish(Outcome end);
  void fault(std::vector<std::exception_ptr> errors) { errors_ = std::move(errors); }
  std::span<const std::exception_ptr> errors() {
    areErrorsSeen_.store(true, std::memory_order_relaxed);
    return errors_;
  }
  void throwUnlessDone();

 private:
  std::atomic<Outcome> outcome_{Outcome::Pending};
  std::atomic<bool> isClaimed_{false}, areErrorsSeen_{false};
  std::atomic<int> sourceCount_{0};
  SpinLock lock_;
  bool isAbandoned_ = false;  // its last source has gone: it never ends
  Job first_;
  std::vector<Job> otherJobs_;
  std::vector<std::exception_ptr> errors_;
};

struct Nothing {};
template <class T>
struct TaskValue final : TaskState {
  std::optional<std::conditional_t<std::is_void_v<T>, Nothing, T>> value;
};

template <class T>
class PromiseBase;
template <class T>
class Promise;

}  // namespace detail

template <class T = void>
class TaskSource;

template <class T = void>
class Task {
 public:
  using Value = T;
  using promise_type = detail::Promise<T>;

  Task() = default;  // no task at all; only to be assigned
  explicit operator bool() const { return state_ != nullptr; }

  Outcome outcome() const { return state_->outcome(); }
  bool ended() const { return outcome() != Outcome::Pending; }
  bool succeeded() const { return outcome() == Outcome::Done; }

  // The result; throws the first error, Cancelled, or BadOperation while the task is open.
  decltype(auto) value() const {
    state_->throwUnlessDone();
    if constexpr (!std::is_void_v<T>) return static_cast<const T&>(*state_->value);
  }
  // Empty unless faulted. Reading marks the fault as seen.
  std::span<const std::exception_ptr> errors() const {
    return ended() ? state_->errors() : std::span<const std::exception_ptr>();
  }

  // Runs inside the completion, where a fault goes to `unseenFaults`, or at once if the task has ended.
  void onEnd(Job call) const {
    if (!state_->add(call)) call();
  }

  auto operator co_await() const { return Await{state_, false}; }
  auto inlined() const { return Await{state_, true}; }  // resumes inside the completion

  friend bool operator==(const Task& a, const Task& b) { return a.state_ == b.state_; }

 private:
  friend class TaskSource<T>;
  using State = detail::TaskValue<T>;
  explicit Task(std::shared_ptr<State> state) : state_(std::move(state)) {}

  struct Await {
    std::shared_ptr<State> state;
    bool inlined;
    bool await_ready() const { return state->outcome() != Outcome::Pending; }
    bool await_suspend(std::coroutine_handle<> frame) const { return state->addWaiter(frame, inlined); }
    T await_resume() const {
      state->throwUnlessDone();
      if constexpr (std::is_void_v<T>) {
        return;
      } else if constexpr (std::is_copy_constructible_v<T>) {
        return *state->value;
      } else {
        return std::move(*state->value);  // results that cannot be copied are moved to the waiter
      }
    }
  };

  std::shared_ptr<State> state_;
};

template <class T>
inline constexpr bool isTask = false;
template <class T>
inline constexpr bool isTask<Task<T>> = true;

// Ends a task from outside. The first completion wins, later ones return false.
template <class T>
class TaskSource {
 public:
  TaskSource() : state_(std::make_shared<detail::TaskValue<T>>()) { state_->addSource(); }
  TaskSource(const TaskSource& other) : state_(other.state_) {
    if (state_) state_->addSource();
  }
  TaskSource(TaskSource&& other) noexcept : state_(std::move(other.state_)) {}
  TaskSource& operator=(TaskSource other) noexcept {
    std::swap(state_, other.state_);
    return *this;
  }
  ~TaskSource() {
    if (state_) state_->dropSource();
  }

  Task<T> task() const { return Task<T>(state_); }

  template <class... V>
  bool tryDone(V&&... value) const {
    if (!state_->claim()) return false;
    const auto state = state_;  // a completion may destroy this source
    try {
      state->value.emplace(std::forward<V>(value)...);
    } catch (...) {
      state->fault({std::current_exception()});
      state->publish(Outcome::Faulted);
      throw;
    }
    state->publish(Outcome::Done);
    return true;
  }
  bool tryFault(std::exception_ptr error) const { return tryFault(std::vector{std::move(error)}); }
  bool tryFault(std::vector<std::exception_ptr> errors) const {
    if (!state_->claim()) return false;
    const auto state = state_;
    state->fault(std::move(errors));
    state->publish(Outcome::Faulted);
    return true;
  }
  bool tryCancel() const {
    if (!state_->claim()) return false;
    const auto state = state_;
    state->publish(Outcome::Cancelled);
    return true;
  }

  // Ends as another task does.
  void follow(const Task<T>& other) const {
    other.onEnd([self = *this, other] {
      if (other.outcome() == Outcome::Cancelled) {
        self.tryCancel();
      } else if (other.outcome() == Outcome::Faulted) {
        const auto errors = other.errors();
        self.tryFault(std::vector<std::exception_ptr>(errors.begin(), errors.end()));
      } else if constexpr (std::is_void_v<T>) {
        self.tryDone();
      } else {
        self.tryDone(other.value());
      }
    });
  }

  // Ends with what the work returns or throws.
  template <class F>
  void complete(F&& work) const {
    try {
      if constexpr (std::is_void_v<T>) {
        work();
        tryDone();
      } else {
        tryDone(work());
      }
    } catch (const Cancelled&) {
      tryCancel();
    } catch (...) {
      tryFault(std::current_exception());
    }
  }

 private:
  friend class detail::PromiseBase<T>;
  std::shared_ptr<detail::TaskValue<T>> state_;
};

inline Task<> finished() {
  TaskSource<> source;
  source.tryDone();
  return source.task();
}
template <class T>
Task<std::decay_t<T>> finished(T&& value) {
  TaskSource<std::decay_t<T>> source;
  source.tryDone(std::forward<T>(value));
  return source.task();
}
template <class T = void>
Task<T> faulted(std::exception_ptr error) {
  TaskSource<T> source;
  source.tryFault(std::move(error));
  return source.task();
}
template <class T = void, class E>
requires std::is_base_of_v<Error, E> Task<T> faulted(E error) {
  return faulted<T>(std::make_exception_ptr(std::move(error)));
}
template <class T = void>
Task<T> cancelled() {
  TaskSource<T> source;
  source.tryCancel();
  return source.task();
}

// Ends when all have ended: with every error gathered, cancelled if one was and none failed.
template <class T>
Task<> allOf(std::vector<Task<T>> tasks);

namespace detail {

template <class T>
class PromiseBase {
 public:
  Task<T> get_return_object() { return source_.task(); }
  std::suspend_never initial_suspend() noexcept { return {}; }

  // The task ends after the locals are destroyed: waiters find locks released.
  struct Final {
    bool await_ready() noexcept { return false; }
    template <class P>
    void await_suspend(std::coroutine_handle<P> frame) noexcept {
      const TaskSource<T> source = std::move(frame.promise().source_);
      const Outcome end = frame.promise().outcome_;
      frame.destroy();
      if (source.state_->claim()) source.state_->publish(end);
    }
    void await_resume() noexcept {}
  };
  Final final_suspend() noexcept { return {}; }

  void unhandled_exception() {
    try {
      throw;
    } catch (const Cancelled&) {
      outcome_ = Outcome::Cancelled;
    } catch (...) {
      outcome_ = Outcome::Faulted;
      state()->fault({std::current_exception()});
    }
  }

 protected:
  auto* state() { return source_.state_.get(); }
  TaskSource<T> source_;
  Outcome outcome_ = Outcome::Done;
};

template <class T>
class Promise : public PromiseBase<T> {
 public:
  template <class V>
  void return_value(V&& value) {
    this->state()->value.emplace(std::forward<V>(value));
  }
};
template <>
class Promise<void> : public PromiseBase<void> {
 public:
  void return_void() { state()->value.emplace(); }
};

}  // namespace detail

template <class T>
Task<> allOf(std::vector<Task<T>> tasks) {
  struct Join {
    std::vector<Task<T>> tasks;
    std::atomic<size_t> open;
    TaskSource<> source;
  };
  if (tasks.empty()) return finished();
  auto join = std::make_shared<Join>();
  join->open = tasks.size();
  join->tasks = tasks;
  const Task<> result = join->source.task();
  for (const auto& task : tasks) {
    task.onEnd([join] {
      if (join->open.fetch_sub(1, std::memory_order_acq_rel) != 1) return;
      std::vector<std::exception_ptr> errors;
      bool cancelled = false;
      for (const auto& endedTask : join->tasks) {
        for (const auto& error : endedTask.errors()) errors.push_back(error);
        cancelled |= endedTask.outcome() == Outcome::Cancelled;
      }
      join->tasks.clear();
      if (!errors.empty()) {
        join->source.tryFault(std::move(errors));
      } else if (cancelled) {
        join->source.tryCancel();
      } else {
        join->source.tryDone();
      }
    });
  }
  return result;
}

}  // namespace base
