// How the game reports what happens in it:
//
//   service->Log(Count{.Counter = "dialog", .Value = 1, .Levels = {.Kingdom = "settings"}});
//
// An event is queued, stored on the device until the server has it, and sent together with others every few seconds
// while a player is logged in. Nothing here blocks, fails or throws; the events of the service report the results. Main
// thread only.
#pragma once

#include "sdk/services/track/calls.h"

namespace sdk::track {

inline constexpr bool kByAnalytics = true;  // for `analyticsTriggered`

class Tracker {
 public:
  virtual ~Tracker() = default;

  // False if the event is incomplete, which is logged, or after the end.
  template <Trackable T>
  bool Log(T event, std::optional<base::Date> at = {}) {
    if constexpr (requires { event.OwnPlayerId(); }) {
      WhenLoggedIn([this, event = std::move(event), at](std::optional<Pid> player) mutable {
        if (!event.OwnPlayerId()) event.OwnPlayerId() = player;
        constexpr bool namesPlayer = false;  // the event does so itself
        if (event.OwnPlayerId()) Add(MakeEvent(event, at), namesPlayer);
      });
      return true;
    } else {
      return Add(MakeEvent(event, at), event.kind.NamesPlayer);
    }
  }
  virtual bool Add(EventPtr event, bool namesPlayer = true) = 0;

  // See app_load_ids.h.
  virtual std::optional<int64_t> InitializeAppLoadId(const std::string& action, bool analyticsTriggered) = 0;
  virtual std::optional<int64_t> RefreshAppLoadId(const std::string& action, bool analyticsTriggered) = 0;

 protected:
  // The login may be without a player.
  virtual void WhenLoggedIn(std::function<void(std::optional<Pid>)> callback) = 0;
};

}  // namespace sdk::track
