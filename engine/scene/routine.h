// A function that works over several frames:
//
//   Routine blink(Ref<Icon> icon) {      // parameters by value, objects as Refs: it may outlive them
//     co_yield Seconds{0.5};
//     if (!icon) co_return;
//     co_yield fade(icon);               // another routine, run to its end
//   }
//   RoutineRef running = component.start(blink(icon));
//
// It ends silently when the object that hosts it is switched off or destroyed; its locals are freed then.
#pragma once

#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <utility>
#include <vector>

#include "base/tasks/task.h"
#include "engine/scene/ref.h"

namespace engine {

class Component;
class Routine;
class RoutineRef;
class SceneObject;

struct NextFrame {};
struct Seconds {  // game time
  double value;
};
struct RealSeconds {
  double value;
};
struct AfterDraw {};  // later in the same frame

// Anything that takes a while: loads of assets and scenes, requests.
class Operation {
 public:
  virtual ~Operation() = default;
  virtual bool done() const = 0;
};

// What a routine waits for. Timed waits, even of 0 seconds, last at least until the next frame; waiting for something
// already finished costs no frame.
class Wait {
 public:
  enum class Kind : uint8_t { NextFrame, Seconds, RealSeconds, AfterDraw, Until, Nested };

  Wait(NextFrame = {}) {}
  Wait(Seconds seconds) : kind_(Kind::Seconds), seconds_(seconds.value) {}
  Wait(RealSeconds seconds) : kind_(Kind::RealSeconds), seconds_(seconds.value) {}
  Wait(AfterDraw) : kind_(Kind::AfterDraw) {}
  Wait(Routine nested);
  Wait(const RoutineRef& other);  // an empty one counts as ended
  template <class T>
  requires std::is_base_of_v<Operation, T> Wait(std::shared_ptr<T> operation)
      : Wait([operation] { return !operation || operation->done(); }) {}
  template <class T>
  Wait(const base::Task<T>& task) : Wait([task] { return task.ended(); }) {}
  explicit Wait(std::function<bool()> until) : kind_(Kind::Until), condition_(std::move(until)) {}

  Kind kind() const { return kind_; }
  double seconds() const { return seconds_; }
  bool ready() const { return condition_(); }
  const std::shared_ptr<Routine>& nested() const { return nested_; }

 private:
  Kind kind_ = Kind::NextFrame;
  double seconds_ = 0;
  std::function<bool()> condition_;
  std::shared_ptr<Routine> nested_;
};

class Routine {
 public:
  struct promise_type {
    Wait current;
    std::exception_ptr error;
    Routine get_return_object() { return Routine(std::coroutine_handle<promise_type>::from_promise(*this)); }
    std::suspend_always initial_suspend() noexcept { return {}; }
    std::suspend_always final_suspend() noexcept { return {}; }
    void return_void() {}
    void unhandled_exception() { error = std::current_exception(); }
    template <class T>
    std::suspend_always yield_value(T&& wait) {
      current = Wait(std::forward<T>(wait));
      return {};
    }
  };

  Routine() = default;
  Routine(Routine&& other) noexcept : frame_(std::exchange(other.frame_, nullptr)) {}
  Routine& operator=(Routine&& other) noexcept {
    std::swap(frame_, other.frame_);
    return *this;
  }
  ~Routine() {
    if (frame_) frame_.destroy();
  }

  // By hand: runs to the next wait; false at the end. What the body throws comes out here.
  bool step();
  const Wait& current() const { return frame_.promise().current; }
  Wait takeWait() { return std::exchange(frame_.promise().current, {}); }  // else it keeps an inner routine alive

 private:
  explicit Routine(std::coroutine_handle<promise_type> frame) : frame_(frame) {}
  std::coroutine_handle<promise_type> frame_;
};

namespace detail {
struct Run;
}

// A handle to a routine. It tests true even if the routine has ended; ask `running` for that.
class RoutineRef {
 public:
  RoutineRef() = default;
  explicit RoutineRef(std::shared_ptr<detail::Run> run) : run_(std::move(run)) {}
  explicit operator bool() const { return run_ != nullptr; }
  bool running() const;
  void stop() const;  // frees its locals at once, or when the current step returns
  friend bool operator==(const RoutineRef&, const RoutineRef&) = default;

 private:
  std::shared_ptr<detail::Run> run_;
};

// All routines of the game, in order of their start.
class Routines {
 public:
  // Runs the body to its first wait; the handle is empty when it ended within the call.
  RoutineRef start(Routine body, SceneObject& host, Component* starter = nullptr);
  void stopAllOf(const SceneObject& host);
  void stopAllOf(const Component& starter);
  void runDue();  // those that wait for frames or time
  void runAfterDraw();
  size_t count() const;

 private:
  void runRoutines(bool afterDraw);
  std::vector<std::shared_ptr<detail::Run>> runs_;
};

}  // namespace engine
