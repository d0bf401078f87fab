#include "game/data/schedule/timeline.h"

namespace game {

void Timeline::Insert(float timeFromNow, Action action) {
  auto next = events_.begin();
  while (next != events_.end() && timeFromNow >= next->deltaSeconds) timeFromNow -= (next++)->deltaSeconds;
  if (next != events_.end()) next->deltaSeconds -= timeFromNow;
  events_.insert(next, {timeFromNow, std::move(action)});
}

void Timeline::Update(float dt) {
  while (!events_.empty()) {
    Event& first = events_.front();
    if (first.deltaSeconds > std::max(dt, 0.0f)) {
      first.deltaSeconds -= std::max(dt, 0.0f);
      return;
    }
    dt -= first.deltaSeconds;
    const Action action = std::move(first.action);
    events_.pop_front();
    if (action) action();
  }
}

void Timeline::RunToEnd() {
  while (HasEvents()) Update(PeekDelay());
}

}  // namespace game
