// The steps of a routine that is driven through a dispatcher instead of the engine's frames:
//
//   Steps refresh(Client& client) {
//     co_yield Wait::For(2);             // seconds
//     auto answer = client.fetch();
//     co_yield answer;                   // a task; its fault ends the routine
//     co_yield show(client);             // another routine
//   }
#pragma once

#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <variant>

#include "base/data/any.h"
#include "base/tasks/task.h"

namespace sdk {

class CustomCoroutine;
class ThreadDispatcherBase;
class RoutineBody;

// Something that a routine can wait for.
class ICoroutineWait {
 public:
  virtual ~ICoroutineWait() = default;
  virtual bool IsDone() const = 0;
  virtual void Cancel() = 0;
  virtual void NotifyWhenDone(std::function<void()> callback,
                              ThreadDispatcherBase& threadDispatcher) = 0;  // on any thread
};

// A wait that resumes the routine itself.
class ICoroutineWaitWithCRObject : public ICoroutineWait {
 public:
  virtual void SetCoroutineObject(std::shared_ptr<CustomCoroutine> coroutine) = 0;
};

// Nothing, a wait, another routine (with handlers of its own or without), a task, an error, or a value that only an
// adapter understands.
using Yielded = std::variant<std::monostate, std::shared_ptr<ICoroutineWait>, std::shared_ptr<RoutineBody>,
                             std::shared_ptr<CustomCoroutine>, base::Task<>, std::exception_ptr, base::Any>;

class RoutineBody {
 public:
  virtual ~RoutineBody() = default;
  virtual bool MoveNext() = 0;  // runs one step; false at the end
  virtual const Yielded& Current() const = 0;
  virtual std::string Name() const = 0;
};

// A body written as a function with co_yield.
class Steps {
 public:
  struct promise_type;
  using Frame = std::coroutine_handle<promise_type>;

  struct promise_type {
    Yielded current;
    std::exception_ptr error;
    const char* name = "";
    Steps get_return_object(const char* function = __builtin_FUNCTION()) {
      name = function;
      return Steps(Frame::from_promise(*this));
    }
    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    void return_void() {}
    void unhandled_exception() { error = std::current_exception(); }

    template <class T>
    std::suspend_always yield_value(T&& value) {
      using V = std::decay_t<T>;
      if constexpr (std::is_same_v<V, std::nullptr_t>) {
        current = std::monostate();
      } else if constexpr (std::is_same_v<V, Steps>) {
        current = std::forward<T>(value).body();
      } else if constexpr (base::isTask<V>) {
        current = ended(value);
      } else if constexpr (std::is_convertible_v<V, std::shared_ptr<ICoroutineWait>>) {
        current = std::shared_ptr<ICoroutineWait>(std::forward<T>(value));
      } else if constexpr (std::is_convertible_v<V, std::shared_ptr<RoutineBody>>) {
        current = std::shared_ptr<RoutineBody>(std::forward<T>(value));
      } else if constexpr (std::is_same_v<V, std::exception_ptr> ||
                           std::is_same_v<V, std::shared_ptr<CustomCoroutine>>) {
        current = std::forward<T>(value);
      } else {
        current = base::Any(std::forward<T>(value));
      }
      return {};
    }
  };

  std::shared_ptr<RoutineBody> body() && { return std::make_shared<Body>(std::exchange(frame_, nullptr)); }
  operator std::shared_ptr<RoutineBody>() && { return std::move(*this).body(); }
  Steps(Steps&& other) noexcept : frame_(std::exchange(other.frame_, nullptr)) {}
  Steps& operator=(Steps&&) = delete;
  ~Steps() {
    if (frame_) frame_.destroy();
  }

 private:
  class Body : public RoutineBody {
   public:
    explicit Body(Frame frame) : frame_(frame) {}
    ~Body() override { frame_.destroy(); }
    bool MoveNext() override {
      if (frame_.done()) return false;
      frame_.resume();
      if (const auto error = std::exchange(frame_.promise().error, nullptr)) std::rethrow_exception(error);
      return !frame_.done();
    }
    const Yielded& Current() const override { return frame_.promise().current; }
    std::string Name() const override { return frame_.promise().name; }

   private:
    Frame frame_;
  };

  // The task without its value.
  template <class T>
  static base::Task<> ended(const base::Task<T>& task) {
    if constexpr (std::is_void_v<T>) {
      return task;
    } else {
      base::TaskSource<> source;
      task.onEnd([task, source] {
        if (task.outcome() == base::Outcome::Cancelled) {
          source.tryCancel();
        } else if (task.outcome() == base::Outcome::Faulted) {
          source.tryFault(task.errors().front());
        } else {
          source.tryDone();
        }
      });
      return source.task();
    }
  }

  explicit Steps(Frame frame) : frame_(frame) {}
  Frame frame_;
};

}  // namespace sdk
