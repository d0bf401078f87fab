#include "sdk/device/kiln_thread_dispatcher.h"

#include "base/tasks/thread_queue.h"
#include "engine/scene/routine.h"
#include "sdk/device/persistent_component.h"

namespace sdk {

struct KilnThreadDispatcher::Host {
  engine::Ref<engine::Component> script;  // main thread only
  std::atomic<bool> isGone{false};
};

namespace {

class KilnThreadDispatcherScript : public engine::Component {
 public:
  std::shared_ptr<KilnThreadDispatcher::Host> host;
  std::function<void()> update, ended;
  void onUpdate() override {
    if (update) update();
  }
  void onDestroyed() override {
    host->isGone = true;
    if (const auto last = std::exchange(ended, nullptr)) last();
  }
};

engine::Routine runAfter(double seconds, std::shared_ptr<const std::function<void()>> action) {
  co_yield engine::Seconds{seconds};
  (*action)();
}

// Every step runs on the main thread, so a timer may be restarted from its own action.
class KilnTimer : public ITimer {
 public:
  KilnTimer(std::weak_ptr<ThreadDispatcherBase> dispatcher, std::shared_ptr<KilnThreadDispatcher::Host> host,
            std::function<void()> action)
      : dispatcher_(std::move(dispatcher)),
        host_(std::move(host)),
        action_(std::make_shared<const std::function<void()>>(std::move(action))) {}
  ~KilnTimer() override { Cancel(); }

  void Cancel() override {
    post([running = running_] { running->stop(); });
  }
  void RestartWithTime(base::TimeSpan newTime) override {
    post([running = running_, host = host_, action = action_, seconds = newTime.totalSeconds()] {
      running->stop();
      if (host->script) *running = host->script->start(runAfter(seconds, action));
    });
  }

 private:
  template <class F>
  void post(F work) {
    const auto dispatcher = dispatcher_.lock();
    if (dispatcher && !dispatcher->IsDisposed() && !host_->isGone) dispatcher->Invoke(std::move(work));
  }
  const std::weak_ptr<ThreadDispatcherBase> dispatcher_;
  const std::shared_ptr<KilnThreadDispatcher::Host> host_;
  const std::shared_ptr<const std::function<void()>> action_;
  const std::shared_ptr<engine::RoutineRef> running_ = std::make_shared<engine::RoutineRef>();
};

}  // namespace

std::shared_ptr<KilnThreadDispatcher> KilnThreadDispatcher::Make(std::function<bool()> forceQueueing) {
  return {new KilnThreadDispatcher(std::move(forceQueueing)), [](KilnThreadDispatcher* left) {
            std::unique_ptr<KilnThreadDispatcher> last(left);
            if (!base::MainThread::isCurrent()) base::MainThread::post([last = std::move(last)] {});
          }};
}

KilnThreadDispatcher::KilnThreadDispatcher(std::function<bool()> forceQueueing)
    : FrameThreadDispatcher(std::move(forceQueueing)), host_(std::make_shared<Host>()) {
  auto& script = MakePersistentComponent<KilnThreadDispatcherScript>("Kiln Thread Dispatcher");
  host_->script = script;
  script.host = host_;
  script.update = [this] {
    if (const auto self = weak_from_this().lock()) Update();  // null while it is being destroyed
  };
  script.ended = [this] {
    hasEnded_ = true;                  // so that no thread waits for this one for ever
    FrameThreadDispatcher::dispose();  // queued work may hold the last reference to this
  };
}

KilnThreadDispatcher::~KilnThreadDispatcher() {
  Dispose();
  // When the whole world is destroyed, the script's `onDestroyed` may come after this.
  if (auto* script = static_cast<KilnThreadDispatcherScript*>(host_->script.getUntilRemoved()))
    script->update = script->ended = nullptr;
}

void KilnThreadDispatcher::invoke(base::Job action) {
  if (!host_->isGone) FrameThreadDispatcher::invoke(std::move(action));
}

std::shared_ptr<ITimer> KilnThreadDispatcher::startTimer(base::TimeSpan delay, std::function<void()> action) {
  auto timer = std::make_shared<KilnTimer>(weak_from_this(), host_, std::move(action));
  timer->RestartWithTime(delay);
  return timer;
}

void KilnThreadDispatcher::dispose() {
  FrameThreadDispatcher::dispose();
  if (host_->isGone || !host_->script) return;
  engine::destroyNow(host_->script->object());
}

}  // namespace sdk
