// Passes the SDK's work to the thread that owns the game. Unlike the queue of `base::MainThread`, it runs with the
// components' updates, before the routines and motion of the frame; work queued while it runs waits for the next frame;
// and it ends with the SDK and then drops queued work. Dispatchers are held by std::shared_ptr; their timers and
// heartbeats only keep weak references.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "base/tasks/job.h"
#include "sdk/tasks/heart_beat.h"
#include "sdk/tasks/timer.h"

namespace sdk {

class Logger;

// Exceptions of an action are logged. After `Dispose`, every call fails a precondition and does nothing.
class ThreadDispatcherBase : public std::enable_shared_from_this<ThreadDispatcherBase> {
 public:
  virtual ~ThreadDispatcherBase() = default;
  ThreadDispatcherBase(const ThreadDispatcherBase&) = delete;

  bool IsDisposed() const { return isDisposed_ || hasEnded_; }
  void Dispose();

  void Invoke(base::Job action);
  [[nodiscard]] std::shared_ptr<ITimer> StartTimer(base::TimeSpan delay, std::function<void()> action);
  [[nodiscard]] std::shared_ptr<IHeartBeat> GenerateHeartBeat();

 protected:
  explicit ThreadDispatcherBase(Logger& log) : log_(log) {}
  virtual void invoke(base::Job action) = 0;
  virtual std::shared_ptr<ITimer> startTimer(base::TimeSpan delay, std::function<void()> action);  // uses `Invoke`
  virtual std::shared_ptr<IHeartBeat> generateHeartBeat();                                         // ten ticks a second
  virtual void dispose() {}
  void run(base::Job& action) const { run(action, log_); }
  static void run(base::Job& action, Logger& log);

  Logger& log_;
  std::atomic<bool> hasEnded_{false};  // its thread accepts no more work: calls are ignored silently

 private:
  std::atomic<bool> isDisposed_{false};
};

// Runs actions immediately, inside the call; timers use the thread pool.
class ImmediateThreadDispatcher : public ThreadDispatcherBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Util.ImmediateThreadDispatcher";
  ImmediateThreadDispatcher();

 private:
  void invoke(base::Job action) override { run(action); }
  std::shared_ptr<ITimer> startTimer(base::TimeSpan delay, std::function<void()> action) override;
};

// Queues actions until its owner processes them; on the thread that created it they may run immediately instead.
class ManualThreadDispatcher : public ThreadDispatcherBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Util.ManualThreadDispatcher";
  explicit ManualThreadDispatcher(bool invokeOnThisThread);
  bool HasQueuedActions() const;
  void ProcessQueue();  // including actions queued meanwhile

 private:
  void invoke(base::Job action) override;

  const std::thread::id thread_;
  mutable std::mutex lock_;
  std::deque<base::Job> queue_;
};

// For the thread that runs the frames. Actions from other threads wait for the next `Update`; on its own thread they
// run immediately, unless `forceQueueing` returns true.
class FrameThreadDispatcher : public ThreadDispatcherBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.KilnUtil.KilnThreadDispatcher";
  explicit FrameThreadDispatcher(std::function<bool()> forceQueueing = nullptr);

  // Call it once per frame: runs the previously queued actions in order, then raises one heartbeat.
  void Update();

 protected:
  void invoke(base::Job action) override;
  std::shared_ptr<IHeartBeat> generateHeartBeat() override { return heartBeat_; }
  void dispose() override;

 private:
  const std::thread::id thread_ = std::this_thread::get_id();
  const std::function<bool()> forceQueueing_;
  const std::shared_ptr<ManualHeartBeat> heartBeat_ = std::make_shared<ManualHeartBeat>();
  std::mutex lock_;
  std::vector<base::Job> queue_, spare_;  // swapped, to avoid allocations in each frame
};

}  // namespace sdk
