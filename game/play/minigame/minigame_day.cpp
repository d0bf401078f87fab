/*
 * Derives the day number from the clock, and from day and host a seed that decides a neighbour's
 * game and its two currencies. Nothing is stored: both choices restart the same random sequence
 * from the seed, so the order of draws and of the lists is part of the result.
 */
#include "game/play/minigame/minigame_day.h"

#include <cmath>

#include "base/tasks/clock.h"
#include "game/data/records/currencies.h"
#include "game/data/save/subtractive_random.h"
#include "game/transactions/actions/acknowledge_contest.h"

namespace game {

static constexpr double kDaySeconds = 86400;

static double secondsSinceFirstDay() { return (base::offsetNow() - AcknowledgeContest::Epoch).totalSeconds(); }

static SubtractiveRandom randomFor(int32_t seed) { return SubtractiveRandom(seed + 4); }

int32_t MinigameDay::Today() { return static_cast<int32_t>(secondsSinceFirstDay() / kDaySeconds); }

float MinigameDay::SecondsUntilTomorrow() {
  const double elapsed = secondsSinceFirstDay() - Today() * kDaySeconds;
  // Dropping the fraction keeps the result at 1 or more: 86399.7 seconds into the day leaves 1.
  return static_cast<float>(kDaySeconds - std::trunc(elapsed));
}

int32_t MinigameDay::Seed(int32_t day, int64_t host) {
  // Unsigned addition may wrap without harm, and the mask keeps the seed from being negative: day
  // 3 and host 0x7FFFFFFF give 2.
  return static_cast<int32_t>((static_cast<uint32_t>(day) + static_cast<uint32_t>(host)) & 0x7FFFFFFFu);
}

std::span<const std::string> MinigameDay::MinigameIds() {
  static const std::array<std::string, 2> ids{"PachinkoVisit", "BasketballVisit"};
  return ids;
}

const std::string& MinigameDay::GetMinigameForPlayer(int32_t seed) {
  return MinigameIds()[randomFor(seed).Next() % MinigameIds().size()];
}

std::array<std::string, 2> MinigameDay::GetCurrenciesForPlayer(int32_t seed) {
  SubtractiveRandom random = randomFor(seed);
  random.Next();  // the first number chose the game
  const size_t first = random.Next() % std::size(kCurrencies);
  size_t second = random.Next() % std::size(kCurrencies);
  // On a repeat the next currency is taken, and after the last one the first.
  if (second == first) second = (second + 1) % std::size(kCurrencies);
  return {kCurrencies[first].id, kCurrencies[second].id};
}

}  // namespace game
