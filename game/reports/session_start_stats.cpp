/*
 * Sends a set of counters that describe the player's state when a session starts. The session is
 * first added to the save, then everything is read from the player's blob and the definitions. The
 * helpers each cover one subject and send through a shared Counter, which adds the city's score;
 * the counters for the device, the settings and the connection go to TrackCount directly, without
 * the score.
 */
#include "game/reports/session_start_stats.h"

#include <unordered_set>

#include "base/tasks/clock.h"
#include "game/data/progress/buff_helper.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/building.h"
#include "game/data/records/city.h"
#include "game/data/records/project.h"
#include "game/data/records/setting.h"
#include "game/shell/local_player_info.h"
#include "game/shell/player_prefs.h"
#include "game/shell/statistics.h"
#include "game/transactions/actions/increment_session_count.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/tasks/task.h"

namespace game {

namespace {

using Level = base::OptText;

// Each counter of a session start has the city's score as its last level.
struct Counter {
  // Calculated once per session start, so that all these counters carry the same value.
  std::string score;
  void operator()(Level kingdom, Level phylum, Level class_, Level family, int64_t value) const {
    TrackCount({"session_start",
                std::move(kingdom),
                std::move(phylum),
                std::move(class_),
                std::move(family),
                score,
                {},
                value});
  }
};

const char* onOff(bool isOn) { return isOn ? "on" : "off"; }

void countDevice(bool isOnline, const std::string& session) {
  if (!isOnline) TrackCount({"session_start", "offline", {}, {}, session});
  // A preference that has no value yet is counted as "off".
  const auto setting = [](const char* name, std::optional<bool> value) {
    TrackCount({"session_start", "settings", name, onOff(value.value_or(false))});
  };
  setting("chat_filter", PlayerPrefsManager::PreFilterChat.Value());
  setting("hints", PlayerPrefsManager::HintsEnabled.Value());
}

void countWallet(const IProtoDatabase& db, const PlayerBlob& blob, const Counter& count) {
  for (const auto& [currency, amount] : blob.Inventory.Items()) {
    count("wallet", currency, {}, {}, amount);
    // Only coins have a cap counter; it is sent right after the amount.
    if (currency == kCoin) count("wallet_cap", currency, {}, {}, BuffHelper::GetMaxGold(db, blob));
  }
  for (const auto& [id, city] : blob.Cities.Items()) {
    for (const auto& [currency, rate] : city->AverageCurrencyPerHour.Items())
      count("wallet_rate", currency, id, {}, rate);
  }
}

void countProject(const ProtoProjectSchedule& schedule, const PlayerBlob& blob, const Counter& count) {
  const int32_t progress = blob.ProjectScheduleProgress.Items().valueOr(schedule.id, 0);
  // Null if the player has not chosen the next project of this schedule.
  const auto* chosen = blob.ProjectChoiceNext.Items().find(schedule.id);
  int64_t completed = chosen ? 1 : 0;
  // Progress may exceed the number of choices, so the list's end stops the loop as well.
  for (size_t i = 0; i < schedule.ProjectChoices.size() && static_cast<int32_t>(i) < progress; ++i) {
    const ProtoProjectChoice& choice = schedule.ProjectChoices[i];
    // Adds one for each project that the choice names, so 0 to 2. With a progress of 2, choices of
    // two projects and one project, and a next project chosen, the sum is 1 + 2 + 1 = 4.
    completed += !choice.Project1.empty() + !choice.Project2.empty();
  }
  const Level current = chosen ? Level(*chosen) : Level();
  count("project", "current", schedule.id, schedule.StatProjectPair(progress, current), 1);
  count("project", "completed", schedule.id, {}, completed);
}

void countLand(const IProtoDatabase& db, const ProtoCity& cityRecord, const CityData& cityData, const Counter& count) {
  // Tiles of all subdivisions that the player has not unlocked yet, by index, so that the loop
  // over the city's tiles can tell locked land quickly.
  std::unordered_set<int32_t> lockedTiles;
  for (const ProtoSubdivision& part : cityRecord.Subdivisions) {
    if (cityData.UnlockedSubdivisions.Contains(part.SubdivisionId)) continue;
    for (const ProtoTileCoordinate& tile : part.Tiles) lockedTiles.insert(tile.GetIndex());
  }
  base::OrderedMap<std::string, int64_t> zones;
  int64_t locked = 0, empty = 0;
  for (const auto& [index, tileData] : cityData.TileDict.Items()) {
    // Comes first: a tile on locked land counts as locked, whatever stands on it.
    if (lockedTiles.contains(index)) {
      ++locked;
    } else if (tileData->Offset == TileReference::O) {
      // On unlocked land only tiles with the offset O count; if one of four tiles has it, one is
      // counted. A tile without a known building has no zone and counts as empty land.
      const auto* building = db.GetDataByTypeAndId<ProtoBuilding>(tileData->Id.value_or(""));
      const std::string zone = building ? building->GetZoneTrackingName() : "";
      // The condition picks the counter to raise, and a zone gets an entry only when it is picked.
      // Thus neither empty land nor a building without a zone appears among the buildings.
      ++(zone.empty() || zone == "empty" ? empty : zones[zone]);
    }
  }
  for (const auto& [zone, buildings] : zones) count("buildings", zone, cityRecord.id, {}, buildings);
  const auto unlocked = static_cast<int64_t>(cityData.UnlockedSubdivisions.Count());
  count("land_plots", "locked", cityRecord.id, {}, locked);
  // Counts the empty plots only; built ones are in the "buildings" counters.
  count("land_plots", "unlocked", cityRecord.id, {}, empty);
  // Of 5 subdivisions with 2 unlocked, 3 are locked.
  count("land_expansions", "locked", cityRecord.id, {},
        static_cast<int64_t>(cityRecord.Subdivisions.size()) - unlocked);
  count("land_expansions", "unlocked", cityRecord.id, {}, unlocked);
}

}  // namespace

base::Task<> SessionStartStats::LogSessionStartStats() {
  // Committed before anything is counted, so that the session number below includes this session.
  const auto counting = processor_.CommitAsync(std::make_shared<IncrementSessionCount>(base::offsetNow()));
  // Waits through life_, because the lines below use this object's members.
  co_await base::within(life_, counting);
  const PlayerBlob& blob = player_.Blob;
  const int32_t score = DailyTaskHelper::CalculateCityScore(db_, blob);
  const Counter count{std::to_string(score)};
  const std::string session = std::to_string(blob.SessionInfo.SessionCount.Value());
  countDevice(isOnline_(), session);
  TrackCount({"session_start", "QIS_connected", onOff(isConnected_()), {}, session});
  countWallet(db_, blob, count);
  count("population", {}, {}, {}, DailyTaskHelper::CalculatePopulation(blob));
  count("city_score", {}, {}, {}, score);
  // Goes through the definitions and not the save, so schedules that the player has not begun are
  // counted, too.
  for (const ProtoProjectSchedule& schedule : db_.GetDataByType<ProtoProjectSchedule>())
    countProject(schedule, blob, count);
  for (const auto& [id, city] : blob.Cities.Items()) {
    const auto* cityRecord = db_.GetDataByTypeAndId<ProtoCity>(CityData::GetCityProtoDataIdFromCityId(id));
    // Cities without a record in the definitions are left out of the land counters, though their
    // wallet rates have been sent.
    if (cityRecord) countLand(db_, *cityRecord, *city, count);
  }
}

void SessionStartStats::LogSessionStartStatsSafe() { sdk::LogExceptions(LogSessionStartStats()); }

}  // namespace game
