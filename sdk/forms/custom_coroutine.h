// A running routine: it steps its body through a dispatcher, waits, nests, times out and reports how it ended. An
// unhandled error also ends the routine that yielded this one.
#pragma once

#include <map>
#include <set>
#include <vector>

#include "base/text/date.h"
#include "sdk/forms/routine_body.h"
#include "sdk/tasks/thread_dispatcher.h"

namespace sdk {

class CustomCoroutine;

// The routines from the deepest to the root, at the moment one of them ended.
struct CoroutineStack {
  std::vector<std::string> Frames;
  size_t Own = 0;  // index of the one that ended
  std::string ToString() const;
};

class CoroutineTimeoutException : public base::Error {
 public:
  explicit CoroutineTimeoutException(const std::shared_ptr<CustomCoroutine>& routine);
  std::string_view name() const noexcept override { return "CoroutineTimeoutException"; }
  std::shared_ptr<CustomCoroutine> TimedOutCoroutine() const { return routine_.lock(); }  // null once it is released

 private:
  std::weak_ptr<CustomCoroutine> routine_;
};

struct UnhandledCoroutineExceptionEventArgs {
  std::exception_ptr Exception;
  CoroutineStack Stack;
};

// Turns yielded values of custom types into waits; returns null for other types.
class ICoroutineAdapter {
 public:
  virtual ~ICoroutineAdapter() = default;
  virtual std::shared_ptr<ICoroutineWait> Convert(const Yielded& value) = 0;
};

// Shared by a routine and all that it starts.
struct CoroutineSettings {
  std::shared_ptr<ThreadDispatcherBase> ThreadDispatcher;
  std::vector<std::shared_ptr<ICoroutineAdapter>> Adapters;
  std::function<void(const UnhandledCoroutineExceptionEventArgs&)> Unhandled;  // if empty, errors are logged
  std::weak_ptr<CustomCoroutine> Running;                                      // the one whose body is running
  std::set<std::shared_ptr<CustomCoroutine>> Live;                             // started and not ended
};

class CustomCoroutine : public std::enable_shared_from_this<CustomCoroutine> {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.CustomCoroutines.CustomCoroutine";
  using Finish = std::function<void(const std::exception_ptr&)>;
  using Ptr = std::shared_ptr<CustomCoroutine>;

  // The routine of a body; there is only one until it has ended. It takes the settings of the routine that starts it;
  // otherwise it runs inside the calls that start and resume it.
  static Ptr Wrap(const std::shared_ptr<RoutineBody>& thisEnum);
  ~CustomCoroutine() { forget(); }

  void Start();     // later calls do nothing
  bool MoveNext();  // false if it has ended, true if it is waiting
  void Stop(std::exception_ptr error = nullptr);

  base::Event<> OnRunStart, OnRunEnd;  // around each step of the body
  base::Event<CustomCoroutine&> ChildStarted;

  // Called on the dispatcher when it ends, or at once if it has.
  CustomCoroutine& OnFinished(Finish callback);
  CustomCoroutine& Finally(std::function<void()> callback) {
    return OnFinished([callback = std::move(callback)](const std::exception_ptr&) { callback(); });
  }
  // Handles errors of this type; the callback may also take the stack. The routine that waits for this one then
  // continues.
  template <class E, class F>
  CustomCoroutine& TryCatch(F callback) {
    return OnFinished([this, callback = std::move(callback)](const std::exception_ptr& error) {
      if (!error || handled_) return;
      try {
        std::rethrow_exception(error);
      } catch (const E& known) {
        if constexpr (std::is_invocable_v<F&, const E&, const CoroutineStack&>)
          callback(known, stack_);
        else
          callback(known);
        handled_ = true;
      } catch (...) {
      }
    });
  }
  CustomCoroutine& SetTimeout(base::TimeSpan time);  // zero: no timeout
  base::TimeSpan Timeout() const { return timeout_; }
  bool IsTimeout() const;  // counted from its creation

  bool Started() const { return started_; }
  bool Executed() const { return executed_; }
  const std::exception_ptr& ExceptionThrown() const { return error_; }
  bool Handled() const { return handled_; }            // a handler has taken the error
  const Yielded& Current() const { return current_; }  // the last yielded value, after the adapters
  const std::vector<std::shared_ptr<ICoroutineAdapter>>& CoroutineAdapters() const { return settings().Adapters; }
  const std::shared_ptr<ThreadDispatcherBase>& ThreadDispatcher() const { return settings().ThreadDispatcher; }
  const CoroutineStack& Stack() const { return stack_; }  // once it has ended
  Ptr Parent() const { return parent_.lock(); }
  const Ptr& Child() const { return child_; }
  const std::shared_ptr<RoutineBody>& WrappedEnum() const { return body_; }
  std::string ToString() const { return body_->Name(); }

 private:
  friend class Coroutines;
  using Settings = std::shared_ptr<CoroutineSettings>;
  explicit CustomCoroutine(std::shared_ptr<RoutineBody> body);
  CoroutineSettings& settings() const;
  void forget() const;
  bool startChild(Ptr child);
  bool step();  // false: it waits or has ended
  bool goOn();
  void invoke(std::function<void()> action) const;  // through the dispatcher
  void resume();
  void run();
  void finish(std::exception_ptr error);
  void startTimer();
  CoroutineStack stackNow() const;

  const std::shared_ptr<RoutineBody> body_;
  const float startTime_;
  mutable Settings settings_;  // null until it is started
  std::weak_ptr<CustomCoroutine> parent_;
  Ptr child_;
  Yielded current_;
  std::shared_ptr<ICoroutineWait> wait_;
  std::vector<Finish> finish_;
  std::exception_ptr error_;
  CoroutineStack stack_;
  std::shared_ptr<ITimer> timer_;
  base::TimeSpan timeout_;
  bool started_ = false, executed_ = false, handled_ = false, startedByParent_ = false;
};

// The same for a body that was not wrapped yet: to be yielded, or begun.
//
//   co_yield CoroutineExtensions::SetTimeout(fetch(client), base::TimeSpan::seconds(5));
struct CoroutineExtensions {
  using Body = std::shared_ptr<RoutineBody>;
  using Ptr = CustomCoroutine::Ptr;

  static Ptr SetTimeout(const Body& body, base::TimeSpan time) {
    return with(body, [&](CustomCoroutine& routine) { routine.SetTimeout(time); });
  }
  template <class F>
  static Ptr OnTimeout(const Body& body, base::TimeSpan time, F callback) {
    return with(body, [&](CustomCoroutine& routine) {
      routine.SetTimeout(time).TryCatch<CoroutineTimeoutException>(std::move(callback));
    });
  }
  static Ptr Finally(const Body& body, std::function<void()> callback) {
    return with(body, [&](CustomCoroutine& routine) { routine.Finally(std::move(callback)); });
  }
  static Ptr OnFinished(const Body& body, CustomCoroutine::Finish callback) {
    return with(body, [&](CustomCoroutine& routine) { routine.OnFinished(std::move(callback)); });
  }
  template <class E, class F>
  static Ptr TryCatch(const Body& body, F catchCallback) {
    return with(body, [&](CustomCoroutine& routine) { routine.TryCatch<E>(std::move(catchCallback)); });
  }
  // True however the task ends.
  template <class T>
  static base::Task<bool> IgnoreExceptions(const base::Task<T>& task) {
    const base::TaskSource<bool> ended;
    task.onEnd([ended, task] {
      (void)task.errors();  // marks the errors as handled
      ended.tryDone(true);
    });
    return ended.task();
  }

 private:
  template <class F>
  static Ptr with(const Body& body, F change) {
    Ptr routine = CustomCoroutine::Wrap(body);
    change(*routine);
    return routine;
  }
};

// Starts routines with common settings.
class Coroutines {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.CustomCoroutines.Coroutines";
  explicit Coroutines(std::shared_ptr<ThreadDispatcherBase> threadDispatcher,
                      std::vector<std::shared_ptr<ICoroutineAdapter>> adapters = {});
  ~Coroutines() { Dispose(); }

  // A routine that has not started yet, to add handlers or a timeout; null after `Dispose`.
  std::shared_ptr<CustomCoroutine> Make(std::shared_ptr<RoutineBody> coroutine);
  std::shared_ptr<CustomCoroutine> Begin(std::shared_ptr<RoutineBody> coroutine);
  std::shared_ptr<CustomCoroutine> Begin(std::shared_ptr<CustomCoroutine> coroutine);  // does nothing if it has started
  // Yield this to run alone: it waits while another routine of the same name holds it; else the yielding routine holds
  // it until it ends.
  std::shared_ptr<RoutineBody> Exclusive();
  void Dispose();  // also disposes the dispatcher and the adapters

  base::Event<const UnhandledCoroutineExceptionEventArgs&> UnhandledException;

 private:
  class ExclusiveBody;
  std::shared_ptr<CoroutineSettings> settings_;
  std::shared_ptr<std::map<std::string, std::weak_ptr<CustomCoroutine>>> exclusive_;
  bool disposed_ = false;
};

class ICoroutinesPackage {
 public:
  virtual ~ICoroutinesPackage() = default;
  virtual sdk::Coroutines& Coroutines() = 0;
};

class CoroutinesPackage : public ICoroutinesPackage {
 public:
  explicit CoroutinesPackage(std::shared_ptr<ThreadDispatcherBase> threadDispatcher,
                             std::vector<std::shared_ptr<ICoroutineAdapter>> adapters = {})
      : coroutines_(std::move(threadDispatcher), std::move(adapters)) {}
  sdk::Coroutines& Coroutines() override { return coroutines_; }
  void Dispose() { coroutines_.Dispose(); }

 private:
  sdk::Coroutines coroutines_;
};

// A wait in seconds, counted by the dispatcher's timers.
class Wait : public ICoroutineWait, public std::enable_shared_from_this<Wait> {
 public:
  static std::shared_ptr<Wait> For(double seconds) { return std::make_shared<Wait>(seconds); }
  explicit Wait(double seconds) : time_(base::TimeSpan::exactSeconds(seconds)) {}
  bool IsDone() const override { return done_; }
  void Cancel() override { timer_.reset(); }
  void NotifyWhenDone(std::function<void()> callback, ThreadDispatcherBase& threadDispatcher) override;

 private:
  const base::TimeSpan time_;
  std::shared_ptr<ITimer> timer_;
  bool done_ = false;
};

// A wait that ends with `Notify`.
class WaitForNotify : public ICoroutineWait {
 public:
  void Notify();
  bool IsDone() const override { return notified_; }
  void Cancel() override {}
  void NotifyWhenDone(std::function<void()> callback, ThreadDispatcherBase&) override;

 private:
  std::mutex lock_;
  std::vector<std::function<void()>> callbacks_;
  std::atomic<bool> notified_{false};
};

}  // namespace sdk
