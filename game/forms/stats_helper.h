// Named counters of the player, and what other players' counters say about an event.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/data/value.h"
#include "base/text/text.h"

namespace game {

class PlayerBlob;

struct StatsHelper {
  static void IncrementPlayerStatData(PlayerBlob& blob, const std::string& statName, int32_t incrementValue);
  static void SetPlayerStatData(PlayerBlob& blob, const std::string& statName, int32_t statValue);
  static base::OptText GetEventPlayerStatName(std::string_view gameEventId, std::string_view statKey);  // "event_key"

  struct EventStats {
    int32_t points = 0, wins = 0, games = 0;
  };
  // Of one player among {player: {counter: {"v": number}}}. Throws NotFound or WrongType when the player is not there.
  static EventStats ParseEventStatsForPlayer(const base::Value& playerStats, std::string_view playerId);
};

}  // namespace game
