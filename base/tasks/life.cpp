#include "base/tasks/life.h"

namespace base::detail {

struct ParkedResume {
  std::shared_ptr<Parked> parked;
  ParkedResume(std::shared_ptr<Parked> p) : parked(std::move(p)) {}
  ParkedResume(ParkedResume&&) noexcept = default;
  ~ParkedResume() {
    if (!parked) return;
    if (const auto frame = parked->claim()) frame.destroy();  // never run: its queue was dropped
  }
  void operator()() {
    if (const auto frame = std::exchange(parked, nullptr)->claim()) frame.resume();
  }
};

namespace {

// Attached to the task: run when it ends, dropped when it never will.
struct Continuation {
  std::shared_ptr<Parked> parked;
  explicit Continuation(std::shared_ptr<Parked> p) : parked(std::move(p)) {}
  Continuation(Continuation&&) noexcept = default;
  ~Continuation() {
    if (parked) parked->destroy();
  }
  void operator()() { std::exchange(parked, nullptr)->resume(); }
};

}  // namespace

void Parked::resume() { queue_->post(ParkedResume(self_.lock())); }

void Parked::destroy() {
  const auto frame = claim();
  if (frame && isStarting_) {
    destroySoon(frame, queue_);
  } else if (frame) {
    Waiter::destroy(frame, queue_);
  }
}

bool LifeCore::park(std::coroutine_handle<> frame, TaskState& task) {
  auto parked = std::make_shared<Parked>(frame);
  parked->self_ = parked;
  {
    std::lock_guard guard(lock_);
    if (alive()) {
      std::erase_if(parked_, [](const auto& old) { return old.expired(); });
      parked_.push_back(parked);
    }
  }
  if (!alive()) {
    parked->destroy();
    return true;
  }
  Job job{Continuation(parked)};
  if (task.add(job)) {
    parked->isStarting_ = false;
    return true;
  }
  // The task ended meanwhile: continue at once, unless the owner ended first.
  if (parked->claim()) {
    job = {};
    return false;
  }
  return true;
}

const std::shared_ptr<LifeCore>& LifeCore::ended() {
  static const auto core = [] {
    auto core = std::make_shared<LifeCore>();
    core->end();
    return core;
  }();
  return core;
}

void LifeCore::end() {
  std::vector<std::weak_ptr<Parked>> parked;
  {
    std::lock_guard guard(lock_);
    isAlive_.store(false, std::memory_order_release);
    parked.swap(parked_);
  }
  for (const auto& entry : parked) {
    if (const auto waiting = entry.lock()) waiting->destroy();
  }
}

}  // namespace base::detail
