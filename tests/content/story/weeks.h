// Four weeks in the shipped content: the first evening lasts 25 minutes, then the player comes three times a day for 7
// minutes, or once for 20. CITY_DAYS=30 plays longer, CITY_SEED=2 changes the luck, and CITY_STORY=1 prints for each
// day what the town earned, what the player did, and what they waited for. For other habits, CITY_VISITS="60 6x10"
// plays for an hour, then six times a day for ten minutes, and CITY_FINGER=5 takes five seconds for each action.
// CITY_TRUST=1 believes what the game says about merges, shops and sad homes, and CITY_TRUST=0 only its own sums.
#pragma once

#include <cstdint>

namespace content {

struct Visits {
  double first = 25, each = 7;  // minutes
  int aDay = 3;
  bool believes = false;          // what the game says, instead of its own sums
  int32_t earnsAnHour = 800'000;  // coins per hour on the tenth day, give or take a third
};

// Plays until the last quest is done, which has to be on one of these days.
void playWeeks(const Visits& visits, int firstDay, int lastDay);

}  // namespace content
