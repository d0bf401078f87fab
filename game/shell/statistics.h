// Counts what happens in the game and sends it to the tracking service, if there is one.
//
//   TrackCount({"dialog", "force_upgrade_dialog", "force_upgrade_view"});
//   Track(sdk::track::Level{.Reached = 7});              // sdk/services/track/calls.h lists the other events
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
void TrackCount(const CountStat& stat);   // names are converted to lower case
std::string KnownOrNA(std::string fact);  // about the device, or "NA"
// Adds to the counter "performance", with this device's model, system and app version.
void TrackPerformance(std::string kingdom, base::OptText phylum, int64_t value, base::OptText milestone = {});

// The fate of a message to players, or of a reminder on the phone.
struct MessageStat {
  std::vector<int64_t> players;
  std::string channel, status, category, subcategory, creative = {}, genus = {};
};
void TrackMessage(const MessageStat& stat);
void TrackMessageClick(int64_t player, const MessageStat& stat);

// The current player's service, or null.
std::shared_ptr<sdk::track::Tracker> CurrentTracker();
void SetCurrentTracker(std::weak_ptr<sdk::track::Tracker> tracker);
template <sdk::track::Trackable T>
bool Track(const T& event) {
  const auto tracker = CurrentTracker();
  return tracker && tracker->Log(event);
}

}  // namespace game
