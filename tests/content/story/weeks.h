// Four weeks in the shipped content: the first evening somebody stays for 25 minutes, then he comes three times a day
// for 7, or once for 20. CITY_DAYS=30 lets him go on, CITY_SEED=2 gives him other luck, and CITY_STORY=1 tells by day
// what his town earns, what he did, and what he waited for. Other people come otherwise: CITY_VISITS="60 6x10" stays
// for an hour, and then six times a day for ten minutes, and CITY_FINGER=5 takes his time for each deed.
#pragma once

namespace content {

struct Visits {
  double first = 25, each = 7;  // minutes
  int aDay = 3;
};

// Until the last quest is done, which is to be by `lastDay`.
void PlayWeeks(const Visits& comes, int lastDay);

}  // namespace content
