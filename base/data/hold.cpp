#include "base/data/hold.h"

#include "base/data/event.h"

namespace base {

void Hold::release() {
  const auto release = std::exchange(release_, nullptr);
  if (!release) return;
  try {
    release();
  } catch (...) {  // most holds end in a destructor
    unseenFaults().raiseGuarded(nullptr, std::current_exception());
  }
}

Hold HoldCounter::take() {
  if (state_->count++ == 0 && state_->onChange) {
    try {
      state_->onChange(true);
    } catch (...) {
      --state_->count;  // the caller gets no hold
      throw;
    }
  }
  return Hold([state = state_] {
    if (--state->count == 0 && state->onChange) state->onChange(false);
  });
}

}  // namespace base
