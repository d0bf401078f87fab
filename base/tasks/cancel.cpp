#include "base/tasks/cancel.h"

#include <utility>

#include "base/error/error.h"

namespace base {

struct CancelToken::State {
  std::mutex lock;
  bool isCancelled = false;
  Event<> event;
};

CancelSource::CancelSource() { token_.state_ = std::make_shared<CancelToken::State>(); }

bool CancelToken::cancelled() const {
  if (!state_) return false;
  std::lock_guard guard(state_->lock);
  return state_->isCancelled;
}

Subscription CancelToken::onCancel(std::function<void()> call) const {
  if (!state_) return {};
  {
    std::lock_guard guard(state_->lock);
    if (!state_->isCancelled) return state_->event.on(std::move(call));
  }
  call();
  return {};
}

void CancelSource::cancel() {
  const auto state = token_.state_;
  {
    std::lock_guard guard(state->lock);
    if (std::exchange(state->isCancelled, true)) return;
  }
  state->event.raise();
}

}  // namespace base
