// The road by which the SDK's work reaches the thread that owns the game. Unlike `base::MainThread` it ends with the
// SDK, whose waiting work goes with it, and keeps what is queued meanwhile for the next frame. Dispatchers are held by
// std::shared_ptr; their timers and heartbeats only look at them weakly.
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

// An action that throws is logged and passed over. After `Dispose` every call logs a failed check and does nothing.
class ThreadDispatcherBase : public std::enable_shared_from_this<ThreadDispatcherBase> {
 public:
  virtual ~ThreadDispatcherBase() = default;
  ThreadDispatcherBase(const ThreadDispatcherBase&) = delete;

  bool IsDisposed() const { return disposed_ || ended_; }
  void Dispose();

  void Invoke(base::Job action);
  [[nodiscard]] std::shared_ptr<ITimer> StartTimer(base::TimeSpan delay, std::function<void()> action);
  [[nodiscard]] std::shared_ptr<IHeartBeat> GenerateHeartBeat();

 protected:
  explicit ThreadDispatcherBase(Logger& log) : log_(log) {}
  virtual void invoke(base::Job action) = 0;
  virtual std::shared_ptr<ITimer> startTimer(base::TimeSpan delay, std::function<void()> action);  // through `Invoke`
  virtual std::shared_ptr<IHeartBeat> generateHeartBeat();                                         // ten ticks a second
  virtual void dispose() {}
  void run(base::Job& action) const { run(action, log_); }
  static void run(base::Job& action, Logger& log);

  Logger& log_;
  std::atomic<bool> ended_{false};  // its thread takes no more work: calls go nowhere, without a word

 private:
  std::atomic<bool> disposed_{false};
};

// Runs actions inside the call; timers on the pool.
class ImmediateThreadDispatcher : public ThreadDispatcherBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Util.ImmediateThreadDispatcher";
  ImmediateThreadDispatcher();

 private:
  void invoke(base::Job action) override { run(action); }
  std::shared_ptr<ITimer> startTimer(base::TimeSpan delay, std::function<void()> action) override;
};

// Queues actions until its owner asks for them; on the thread that made it they may run at once instead.
class ManualThreadDispatcher : public ThreadDispatcherBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.Util.ManualThreadDispatcher";
  explicit ManualThreadDispatcher(bool invokeOnThisThread);
  bool HasQueuedActions() const;
  void ProcessQueue();  // with what is queued meanwhile

 private:
  void invoke(base::Job action) override;

  const std::thread::id thread_;
  mutable std::mutex lock_;
  std::deque<base::Job> queue_;
};

// The thread that steps frames. What other threads send waits for the next `Update`; on its own thread an action runs
// at once, unless `forceQueueing` says that it waits too.
class FrameThreadDispatcher : public ThreadDispatcherBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.KilnUtil.KilnThreadDispatcher";
  explicit FrameThreadDispatcher(std::function<bool()> forceQueueing = nullptr);

  // Once a frame: the actions queued before it, in their order, then one heartbeat.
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
  std::vector<base::Job> queue_, spare_;  // swapped, so that a frame allocates nothing
};

}  // namespace sdk
