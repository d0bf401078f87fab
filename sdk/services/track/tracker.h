// The way by which the game tells what happens in it:
//
//   service->Log(Count{.Counter = "dialog", .Value = 1, .Levels = {.Kingdom = "settings"}});
//
// An event is queued, kept on the device until the server has it, and sent with others every few seconds while somebody
// is logged in. Nothing here waits, fails or throws: what became of an event is told by the events below. Main thread
// only.
#pragma once

#include "sdk/services/track/calls.h"

namespace sdk::track {

class Tracker {
 public:
  virtual ~Tracker() = default;

  // False when the event lacks something it needs, which the log tells, or after the end.
  template <Trackable T>
  bool Log(T what, std::optional<base::Date> at = {}) {
    if constexpr (requires { what.Own(); }) {
      WhenLoggedIn([this, what = std::move(what), at](std::optional<Pid> player) mutable {
        if (!what.Own()) what.Own() = player;
        if (what.Own()) Add(makeEvent(what, at), false);
      });
      return true;
    } else {
      return Add(makeEvent(what, at), what.kind.NamesPlayer);
    }
  }
  virtual bool Add(EventPtr event, bool namesPlayer = true) = 0;

  // See app_load_ids.h.
  virtual std::optional<int64_t> InitializeAppLoadId(const std::string& action, bool analyticsTriggered) = 0;
  virtual std::optional<int64_t> RefreshAppLoadId(const std::string& action, bool analyticsTriggered) = 0;

 protected:
  // A login may be one without a player.
  virtual void WhenLoggedIn(std::function<void(std::optional<Pid>)> tell) = 0;
};

}  // namespace sdk::track
