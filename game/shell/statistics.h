// What happens in the game is counted here and told to the tracking service; without one nobody is told.
//
//   TrackCount({"dialog", "force_upgrade_dialog", "force_upgrade_view"});
//   Track(sdk::track::Level{.Reached = 7});              // sdk/services/track/calls.h lists what else can be told
#pragma once

#include "base/data/event.h"
#include "sdk/services/track/tracker.h"

namespace game {

struct CountStat {
  std::string counter;
  base::OptText kingdom = {}, phylum = {}, class_ = {}, family = {}, genus = {}, milestone = {};
  int64_t value = 1;
};

base::Event<const CountStat&>& CountTracked();
void TrackCount(const CountStat& stat);  // in small letters, whatever the names are written like
// One of the counter "performance", with model, system and version of this device.
void TrackPerformance(std::string kingdom, std::string phylum, int32_t value, base::OptText milestone = {});

// What became of a message to players, a reminder of the phone included.
struct MessageStat {
  std::vector<int64_t> players;
  std::string channel, status, category, subcategory, creative = {}, genus = {};
};
void TrackMessage(const MessageStat& stat);
void TrackMessageClick(int64_t player, const MessageStat& stat);

// The service of the player who plays now.
std::shared_ptr<sdk::track::Tracker> CurrentTracker();
void SetCurrentTracker(std::weak_ptr<sdk::track::Tracker> tracker);
template <sdk::track::Trackable T>
bool Track(const T& what) {
  const auto tracker = CurrentTracker();
  return tracker && tracker->Log(what);
}

}  // namespace game
