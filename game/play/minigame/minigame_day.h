// Which game a neighbour's city offers today, and what it pays. A new day begins at 17:00 UTC. All devices calculate
// the same for the same day and neighbour, so players can tell each other about it.
//
//   const int32_t seed = MinigameDay::Seed(MinigameDay::Today(), host);
//   MinigameDay::GetMinigameForPlayer(seed);      // "PachinkoVisit"
//   MinigameDay::GetCurrenciesForPlayer(seed);    // {"EPYellow", "EPPink"}
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>

namespace game {

struct MinigameDay {
  static int32_t Today();               // days since day 0
  static float SecondsUntilTomorrow();  // 1 to 86400

  static int32_t Seed(int32_t day, int64_t host);
  static const std::string& GetMinigameForPlayer(int32_t seed);
  static std::array<std::string, 2> GetCurrenciesForPlayer(int32_t seed);  // two different ones

  static std::span<const std::string> MinigameIds();
};

}  // namespace game
