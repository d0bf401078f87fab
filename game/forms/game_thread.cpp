/*
 * Carries work over to the game's thread, waits for conditions under a time limit and runs chains
 * of steps. `Invoke` only appends to a queue under the lock; the component that `Initialize`
 * creates takes that queue over in `onUpdate` and runs it. Each timeout lives on a scene object of
 * its own, which is destroyed after the callback.
 */
#include "game/forms/game_thread.h"

#include <atomic>
#include <mutex>
#include <thread>

#include "engine/scene/frame_time.h"
#include "engine/scene/world.h"

namespace game {

namespace {
std::mutex lock;
// Writers touch only `writeQueue`, under the lock. `readQueue` belongs to `onUpdate`, which can
// therefore empty it without holding the lock.
std::deque<std::function<void()>> writeQueue, readQueue;
std::atomic<std::thread::id> gameThread;
bool initialized = false;
}  // namespace

bool JXKilnThreadDispatcher::isGameThread() { return std::this_thread::get_id() == gameThread.load(); }

void JXKilnThreadDispatcher::Initialize() {
  // Set before the early return, so each call makes its own thread count as the game's.
  gameThread = std::this_thread::get_id();
  if (std::exchange(initialized, true)) return;
  engine::SceneObject& holder = engine::makeObject("JXKilnThreadDispatcher");
  holder.setPersistent(true);
  holder.add<JXKilnThreadDispatcher>();
}

void JXKilnThreadDispatcher::Invoke(std::function<void()> action) {
  const std::lock_guard hold(lock);
  writeQueue.push_back(std::move(action));
}

// If an action throws, the rest of the queue runs in a later frame.
void JXKilnThreadDispatcher::onUpdate() {
  {
    const std::lock_guard hold(lock);
    // Swapping only into an empty queue keeps actions left over from a throw ahead of newer ones.
    if (readQueue.empty()) {
      if (writeQueue.empty()) return;
      std::swap(writeQueue, readQueue);
    }
  }
  while (!readQueue.empty()) {
    // Taken out before the call, so an action that throws is not run again. The lock is free by
    // now, so an action may call `Invoke` itself.
    const auto action = std::move(readQueue.front());
    readQueue.pop_front();
    action();
  }
}

// Lets a later `Initialize` create a new holder; actions still queued wait for it.
void JXKilnThreadDispatcher::onDestroyed() { initialized = false; }

void JXCompletionTimeout::Wrap(double timeoutInSeconds, std::function<bool()> isDonePredicate,
                               std::function<void(bool)> callback) {
  if (!isDonePredicate) throw base::BadArgument("isDonePredicate must not be null.");
  if (!callback) throw base::BadArgument("callback must not be null.");
  engine::SceneObject& holder = engine::makeObject("JXCPSTimeout");
  holder.add<JXCompletionTimeout>().start(
      watch(holder, timeoutInSeconds, std::move(isDonePredicate), std::move(callback)));
}

engine::Routine JXCompletionTimeout::watch(engine::Ref<engine::SceneObject> holder, double seconds,
                                           std::function<bool()> done, std::function<void(bool)> callback) {
  const double until = engine::frameTime().realNow + seconds;
  co_yield engine::NextFrame{};  // never call back before `Wrap` has returned
  while ((seconds <= 0 || engine::frameTime().realNow < until) && !done()) co_yield engine::NextFrame{};
  // Asks once more, because the loop stops at the deadline without asking: a condition that came
  // true in that last frame still counts as success.
  callback(done());
  engine::destroy(holder);
}

void JXAsyncChain::BeginProgressReporting(std::function<void(const ProgressInfo&)> report) {
  report_ = std::move(report);
  Done = 0;
  Total = static_cast<int32_t>(steps_.size());
}

void JXAsyncChain::Next() {
  ++Done;
  // With 3 steps, the first call reports 1 of 3 and 33 percent before the first step runs. A total
  // of 0 gives 100 and avoids a division by zero.
  if (report_) report_({Done, Total, Total < 1 ? 100 : Done * 100 / Total});
  if (steps_.empty()) return;
  // Removed before it runs, since the step may call `Next` directly and must then find its
  // successor in front.
  const auto step = std::move(steps_.front());
  steps_.pop_front();
  step();
}

}  // namespace game
