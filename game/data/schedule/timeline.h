// A queue of future actions with their delays in seconds. A timeline has no clock: its owner passes the elapsed time,
// and all actions that are due run in order.
//
//   timeline.Insert(2.5f, [] { pop(); });
//   timeline.Update(seconds);  // each frame
//
// While an action runs, "now" is the time at which it was due: what it inserts is relative to that, and runs within the
// same update if it is due. An action may insert, reset and throw.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

namespace game {

class Timeline {
 public:
  // Two timelines shared by the whole session: the first follows real time, even while the game is in the background,
  // the second follows the frames.
  static Timeline& RealtimeInstance();
  static Timeline& BogInstance();

  using Action = std::function<void()>;
  using Description = std::function<std::string()>;
  struct TimelineEvent {
    float deltaSeconds;  // seconds after the previous event
    Action action;
    Description what;
  };

  // Runs after others due at the same time. A negative time runs with the next update.
  void Insert(float delaySeconds, Action action, Description description = {});
  void Insert(float delaySeconds, const char* description, Action action) {
    Insert(delaySeconds, std::move(action), [description] { return description; });
  }
  void Update(float seconds);
  // Runs all remaining actions at once.
  void RunToEnd();
  float PeekDelay() const { return events_.empty() ? 0 : static_cast<float>(events_.begin()->first - now_); }
  bool HasEvents() const { return !events_.empty(); }
  size_t Count() const { return events_.size(); }
  std::vector<TimelineEvent> GetEvents() const;  // in running order
  void Reset() { events_.clear(); }
  std::string DebugString() const;  // one line per event: its delay and description

 private:
  void runUntil(double end);
  struct Waiting {
    Action action;
    Description what;
  };
  std::multimap<double, Waiting> events_;  // by the second in which they are due
  double now_ = 0;
};

}  // namespace game
