#pragma once

#include "engine/scene/ref.h"
#include "sdk/tasks/thread_dispatcher.h"

namespace sdk {

// The main thread's dispatcher: it runs once per frame, and its timers count game time. It ends with its scene object;
// anything still queued is dropped.
class KilnThreadDispatcher : public FrameThreadDispatcher {
 public:
  // Main thread; throws if no game is running. `forceQueueing` makes actions from the main thread wait for the frame,
  // too. The last reference may be released on any thread: destruction happens on the main one.
  static std::shared_ptr<KilnThreadDispatcher> Make(std::function<bool()> forceQueueing = nullptr);
  ~KilnThreadDispatcher() override;

 protected:
  std::shared_ptr<ITimer> startTimer(base::TimeSpan delay, std::function<void()> action) override;
  void invoke(base::Job action) override;
  void dispose() override;

 public:
  struct Host;

 private:
  explicit KilnThreadDispatcher(std::function<bool()> forceQueueing);
  const std::shared_ptr<Host> host_;
};

}  // namespace sdk
