// What will happen and in how many seconds. A timeline has no clock: its owner says how much time has passed, and what
// has fallen due meanwhile runs, in order.
//
//   timeline.Insert(2.5f, [] { pop(); });
//   timeline.Update(seconds);  // each frame
//
// While an action runs, the present is the time at which it was due: what it inserts comes so many seconds after that,
// and within the same update when that reaches so far. An action may insert, reset and throw.
#pragma once

#include <deque>
#include <functional>
#include <string>

namespace game {

class Timeline {
 public:
  // Two that everybody shares as long as a session runs: one keeps pace with the clock on the wall, also while the game
  // lies in the background, the other with the frames.
  static Timeline& RealtimeInstance();
  static Timeline& BogInstance();

  using Action = std::function<void()>;
  using Description = std::function<std::string()>;
  struct TimelineEvent {
    float deltaSeconds;  // after the one before it
    Action action;
    Description what;
  };

  // After those that are due at the same time. Whatever lies in the past runs with the next update.
  void Insert(float timeFromNow, Action action, Description what = {});
  void Insert(float timeFromNow, const char* what, Action action) {
    Insert(timeFromNow, std::move(action), [what] { return what; });
  }
  void Update(float dt);
  // Everything that is still to come, at once.
  void RunToEnd();
  float PeekDelay() const { return events_.empty() ? 0 : events_.front().deltaSeconds; }
  bool HasEvents() const { return !events_.empty(); }
  size_t Count() const { return events_.size(); }
  const std::deque<TimelineEvent>& GetEvents() const { return events_; }  // in the order in which they will run
  void Reset() { events_.clear(); }
  std::string DebugString() const;  // a line for each that is to come: in how many seconds, and what

 private:
  std::deque<TimelineEvent> events_;
};

}  // namespace game
