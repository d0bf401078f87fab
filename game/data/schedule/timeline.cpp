/*
 * Keeps waiting actions in a map sorted by absolute time, through which Update and RunToEnd both
 * advance `now_` by way of runUntil.
 */
#include "game/data/schedule/timeline.h"

#include "base/text/format.h"

namespace game {

void Timeline::Insert(float delaySeconds, Action action, Description description) {
  events_.emplace(now_ + delaySeconds, Waiting{std::move(action), std::move(description)});
}

void Timeline::Update(float seconds) { runUntil(now_ + std::max(seconds, 0.0f)); }

void Timeline::runUntil(double end) {
  while (!events_.empty() && events_.begin()->first <= end) {
    // Taken out before it runs, so the action may reset the timeline, and does not run again if it
    // throws.
    const auto first = events_.extract(events_.begin());
    now_ = first.key();
    if (first.mapped().action) first.mapped().action();
  }
  now_ = end;
}

void Timeline::RunToEnd() {
  while (HasEvents()) runUntil(events_.begin()->first);
}

std::vector<Timeline::TimelineEvent> Timeline::GetEvents() const {
  std::vector<TimelineEvent> events;
  // Each delay counts from the event before: at 1, events due at 2 and 5 give 1 and 3, while
  // DebugString shows 1 and 4.
  double before = now_;
  for (const auto& [time, event] : events_) {
    events.push_back({static_cast<float>(time - before), event.action, event.what});
    before = time;
  }
  return events;
}

std::string Timeline::DebugString() const {
  std::string text;
  for (const auto& [time, event] : events_) {
    text += base::format("{0} {1}\n", static_cast<float>(time - now_), event.what ? event.what() : "something");
  }
  return text;
}

}  // namespace game
