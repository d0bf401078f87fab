/*
 * Runs actions in place or hands them to one thread, and refuses work after disposal. The public
 * calls check isDisposed_ and then pass on to the lower-case virtual ones, where each dispatcher
 * decides between running now and queueing. A timer of the base class comes back through Invoke,
 * so its action obeys the same rule. Queues are touched only under lock_, but no action runs while
 * it is held.
 */
#include "sdk/tasks/thread_dispatcher.h"

#include "sdk/core/preconditions.h"

namespace sdk {

void ThreadDispatcherBase::Dispose() {
  if (isDisposed_) return;
  dispose();
  isDisposed_ = true;
}

void ThreadDispatcherBase::Invoke(base::Job action) {
  if (Preconditions::False(isDisposed_, "disposed")) invoke(std::move(action));
}

std::shared_ptr<ITimer> ThreadDispatcherBase::StartTimer(base::TimeSpan delay, std::function<void()> action) {
  return Preconditions::False(isDisposed_, "disposed") ? startTimer(delay, std::move(action)) : nullptr;
}

std::shared_ptr<IHeartBeat> ThreadDispatcherBase::GenerateHeartBeat() {
  return Preconditions::False(isDisposed_, "disposed") ? generateHeartBeat() : nullptr;
}

std::shared_ptr<ITimer> ThreadDispatcherBase::startTimer(base::TimeSpan delay, std::function<void()> action) {
  // The weak reference lets the dispatcher end while a timer is pending; a late action is then
  // dropped. Asking IsDisposed first keeps it from failing the precondition in Invoke.
  const auto deliver = [weak = std::weak_ptr(shared_from_this())](std::function<void()> due) {
    if (const auto self = weak.lock(); self && !self->IsDisposed()) self->Invoke(std::move(due));
  };
  return std::make_shared<ThreadedTimer>(delay, std::move(action), deliver);
}

std::shared_ptr<IHeartBeat> ThreadDispatcherBase::generateHeartBeat() {
  return TimerHeartBeat::Start(shared_from_this(), base::TimeSpan::exactSeconds(0.1));
}

void ThreadDispatcherBase::run(base::Job& action, Logger& log) {
  try {
    action();
  } catch (...) {
    log.Error(std::current_exception(), "Exception thrown during execution");
  }
}

ImmediateThreadDispatcher::ImmediateThreadDispatcher()
    : ThreadDispatcherBase(Log<ImmediateThreadDispatcher>::Instance()) {}

std::shared_ptr<ITimer> ImmediateThreadDispatcher::startTimer(base::TimeSpan delay, std::function<void()> action) {
  return std::make_shared<ThreadedTimer>(delay, std::move(action));
}

ManualThreadDispatcher::ManualThreadDispatcher(bool invokeOnThisThread)
    : ThreadDispatcherBase(Log<ManualThreadDispatcher>::Instance()),
      thread_(invokeOnThisThread ? std::this_thread::get_id() : std::thread::id()) {}

void ManualThreadDispatcher::invoke(base::Job action) {
  // A default id equals that of no running thread, so without invokeOnThisThread every action is
  // queued.
  if (std::this_thread::get_id() == thread_) return run(action);
  const std::lock_guard guard(lock_);
  queue_.push_back(std::move(action));
}

bool ManualThreadDispatcher::HasQueuedActions() const {
  const std::lock_guard guard(lock_);
  return !queue_.empty();
}

void ManualThreadDispatcher::ProcessQueue() {
  if (!Preconditions::False(IsDisposed(), "disposed")) return;
  // Takes one action at a time and unlocks before running it: the action may call Invoke, which
  // needs the same lock, and what it adds is found in a later round.
  for (;;) {
    base::Job action;
    {
      const std::lock_guard guard(lock_);
      if (queue_.empty()) return;
      action = std::move(queue_.front());
      queue_.pop_front();
    }
    run(action);
  }
}

FrameThreadDispatcher::FrameThreadDispatcher(std::function<bool()> forceQueueing)
    : ThreadDispatcherBase(Log<FrameThreadDispatcher>::Instance()), forceQueueing_(std::move(forceQueueing)) {}

void FrameThreadDispatcher::invoke(base::Job action) {
  if (std::this_thread::get_id() == thread_ && !(forceQueueing_ && forceQueueing_())) return run(action);
  const std::lock_guard guard(lock_);
  if (!IsDisposed()) queue_.push_back(std::move(action));
}

void FrameThreadDispatcher::Update() {
  const bool isOnItsThread = std::this_thread::get_id() == thread_;
  if (IsDisposed() || !Preconditions::True(isOnItsThread, "Only the thread that created it may update it.")) return;
  const auto self = shared_from_this();  // an action may drop the last handle
  // The emptied vector of the last frame becomes the new queue and keeps its capacity. Actions
  // queued during the loop below land there.
  std::vector<base::Job> actions = std::move(spare_);
  {
    const std::lock_guard guard(lock_);
    actions.swap(queue_);
  }
  for (base::Job& action : actions) run(action);
  actions.clear();
  spare_ = std::move(actions);
  if (!IsDisposed()) heartBeat_->Pump();
}

void FrameThreadDispatcher::dispose() {
  // Declared before the guard, so the dropped jobs are destroyed after unlocking and their
  // destructors may call back without a deadlock.
  std::vector<base::Job> dropped;
  const std::lock_guard guard(lock_);
  dropped.swap(queue_);
}

}  // namespace sdk
