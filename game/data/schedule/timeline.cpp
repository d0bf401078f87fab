#include "game/data/schedule/timeline.h"

#include "base/text/format.h"

namespace game {

void Timeline::Insert(float timeFromNow, Action action, Description what) {
  auto next = events_.begin();
  while (next != events_.end() && timeFromNow >= next->deltaSeconds) timeFromNow -= (next++)->deltaSeconds;
  if (next != events_.end()) next->deltaSeconds -= timeFromNow;
  events_.insert(next, {timeFromNow, std::move(action), std::move(what)});
}

void Timeline::Update(float dt) {
  while (!events_.empty()) {
    TimelineEvent& first = events_.front();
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

std::string Timeline::DebugString() const {
  std::string all;
  float time = 0;
  for (const TimelineEvent& event : events_) {
    time += event.deltaSeconds;
    all += base::format("{0} {1}\n", time, event.what ? event.what() : "something");
  }
  return all;
}

void Timeline::RunToEnd() {
  while (HasEvents()) Update(PeekDelay());
}

}  // namespace game
