/*
 * Turns counts and message events into the tracking service's types and hands them to Track, which
 * sends them while a current tracker exists. The tracker is held weakly, so its owner alone
 * decides how long it lives. TrackCount also raises CountTracked, so listeners hear of a count
 * even without a tracker.
 */
#include "game/shell/statistics.h"

#include "base/text/text.h"
#include "engine/device/facts.h"
#include "sdk/core/device_info.h"

namespace game {
namespace {

std::weak_ptr<sdk::track::Tracker>& currentTracker() {
  static std::weak_ptr<sdk::track::Tracker> tracker;
  return tracker;
}

base::OptText lowerCase(const base::OptText& text) {
  return text ? base::OptText(base::lowerInvariant(*text)) : std::nullopt;
}

}  // namespace

// Gives null once the owner has let go; otherwise the result keeps the tracker alive while the
// caller uses it.
std::shared_ptr<sdk::track::Tracker> CurrentTracker() { return currentTracker().lock(); }
void SetCurrentTracker(std::weak_ptr<sdk::track::Tracker> tracker) { currentTracker() = std::move(tracker); }

base::Event<const CountStat&>& CountTracked() {
  static base::Event<const CountStat&> event;
  return event;
}

void TrackCount(const CountStat& stat) {
  if (stat.counter.empty()) return;
  // Listeners get the names as they were passed; only the tracker gets them in lower case.
  CountTracked().raise(stat);
  // The levels go by position: a missing one stays in place as null, so that those after it do not
  // move up.
  Track(sdk::track::Count{.Counter = *lowerCase(stat.counter),
                          .Value = stat.value,
                          .Levels = {lowerCase(stat.kingdom), lowerCase(stat.phylum), lowerCase(stat.class_),
                                     lowerCase(stat.family), lowerCase(stat.genus)},
                          .Attribute = lowerCase(stat.milestone)});
}

std::string KnownOrNA(std::string fact) { return fact.empty() || fact == sdk::DeviceInfo::UnknownValue ? "NA" : fact; }

void TrackPerformance(std::string kingdom, base::OptText phylum, int64_t value, base::OptText milestone) {
  // Filled by position: the model lands in class_, the system in family and the app version in
  // genus.
  TrackCount({"performance", std::move(kingdom), std::move(phylum), KnownOrNA(sdk::DeviceInfo::DeviceModel()),
              KnownOrNA(sdk::DeviceInfo::OperatingSystem()), KnownOrNA(engine::deviceFacts().appVersion),
              std::move(milestone), value});
}

void TrackMessage(const MessageStat& stat) {
  std::vector<sdk::Qid> players;
  for (const int64_t player : stat.players) {
    // Players 0 and 42 become a list with 42 alone; the message is tracked even if the list ends
    // up empty.
    if (player > 0) players.emplace_back(player);  // the id is unknown before the first login
  }
  Track(sdk::track::Message{.ToQidList = std::move(players),
                            .Channel = stat.channel,
                            .OverrideKeys = {stat.category, stat.subcategory, stat.creative, stat.genus},
                            .Status = stat.status});
}

void TrackMessageClick(int64_t player, const MessageStat& stat) {
  // Here the player is the one the message came from, while TrackMessage lists those it goes to.
  Track(sdk::track::MessageClick{.OverrideChannel = stat.channel,
                                 .OverrideKeys = {stat.category, stat.subcategory, stat.creative, stat.genus},
                                 .OverrideFromQid = sdk::Qid(player)});
}

}  // namespace game
