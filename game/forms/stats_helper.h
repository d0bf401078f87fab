// The player's named counters, and other players' counters for an event.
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
  // Reads one player's counters from {player: {counter: {"v": number}}}. Throws NotFound or WrongType if the player is
  // missing.
  static EventStats ParseEventStatsForPlayer(const base::Value& playerStats, std::string_view playerId);
};

}  // namespace game
