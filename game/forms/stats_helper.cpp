/*
 * Changes a player's named counters, composes the names of event counters and reads another
 * player's event counters. Changes go straight into the PlayerStats of the given blob, while
 * parsed event counters are returned as a separate struct.
 */
#include "game/forms/stats_helper.h"

#include "game/data/save/player_blob.h"
#include "game/data/save/save_values.h"
#include "sdk/tasks/logging/log.h"

namespace game {

void StatsHelper::IncrementPlayerStatData(PlayerBlob& blob, const std::string& statName, int32_t incrementValue) {
  // A counter that is not stored yet counts as 0, so adding 5 to it stores 5.
  const int32_t* before = blob.PlayerStats.TryGetValue(statName);
  blob.PlayerStats.Set(statName, (before ? *before : 0) + incrementValue);
}

void StatsHelper::SetPlayerStatData(PlayerBlob& blob, const std::string& statName, int32_t statValue) {
  blob.PlayerStats.Set(statName, statValue);
}

base::OptText StatsHelper::GetEventPlayerStatName(std::string_view gameEventId, std::string_view statKey) {
  // "spring" and "wins" give "spring_wins"; if either is empty, the caller gets an empty optional.
  if (!gameEventId.empty() && !statKey.empty()) return std::string(gameEventId) + "_" + std::string(statKey);
  sdk::Log<StatsHelper>::Error("GameEvent protoId or StatKey was empty or null.");
  return {};
}

StatsHelper::EventStats StatsHelper::ParseEventStatsForPlayer(const base::Value& playerStats,
                                                              std::string_view playerId) {
  const base::Value* player = playerStats.find(playerId);
  if (!player) throw base::NotFound("There are no stats of player " + std::string(playerId) + ".");
  EventStats stats;
  const std::pair<std::string_view, int32_t EventStats::*> counters[] = {
      {"points", &EventStats::points}, {"wins", &EventStats::wins}, {"games", &EventStats::games}};
  for (const auto& [key, entry] : player->asMap()) {
    // Checked before the names are compared, so a malformed entry throws even under an unknown
    // key.
    entry.asMap();  // throws if it is not a map
    // Other keys are ignored, and a counter that is absent or yields no number stays 0.
    for (const auto& [name, counter] : counters)
      if (key == name) stats.*counter = SaveValues::ExtractInt(entry, "v").value_or(0);
  }
  return stats;
}

}  // namespace game
