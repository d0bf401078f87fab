#pragma once

#include "engine/scene/ref.h"
#include "sdk/tasks/thread_dispatcher.h"

namespace engine {
class Component;
}

namespace sdk {

// The main thread's dispatcher: it runs in the frames of the game, and its timers count game time. It ends with its
// object of the scene; what is queued then is dropped.
class KilnThreadDispatcher : public FrameThreadDispatcher {
 public:
  // Main thread; throws where no game runs. `forceQueueing` lets actions of the main thread wait for the frame, too.
  // Whoever lets go of it last may do so on any thread: its end waits for the main one.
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
