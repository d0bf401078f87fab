#include "tests/content/story/weeks.h"

#include <gtest/gtest.h>

#include "game/data/records/quest.h"
#include "sdk/tasks/logging/config.h"
#include "tests/content/story/resident.h"

namespace content {
namespace {

constexpr double kMinute = 60, kHour = 3600;
#ifdef CITY_SANITIZED
constexpr int kMostDays = 8;  // ten times slower; what the sanitizers look for happens in the first week, too
#else
constexpr int kMostDays = 99;
#endif

template <class Amount>
void list(const char* title, const std::map<std::string, Amount>& amounts, double unit = 1) {
  std::printf("    %s:", title);
  for (const auto& [what, amount] : amounts) {
    if (const auto shown = static_cast<int64_t>(static_cast<double>(amount) / unit))
      std::printf(" %s %ld,", what.c_str(), shown);
  }
  std::puts("");
}

// How many of today's tasks pay less than the town earned in ten minutes when the player came.
int poorTasks(Resident& one, int32_t coinsAnHour) {
  return static_cast<int>(std::ranges::count_if(one.blob().DailyTasks, [&](const auto& task) {
    const auto* reward = one.db.GetDataByTypeAndId<game::ProtoDailyTaskReward>(task->RewardId.value_or(""));
    int32_t coins = 0;
    for (const auto& grant : reward ? reward->grant : std::vector<game::ProtoDailyTaskRewardPair>())
      coins += grant.item == "Coin" ? grant.amount : 0;
    return coins < coinsAnHour / 6;
  }));
}

void tell(const Resident::Day& day, Resident& one, const std::string& when) {
  if (!std::getenv("CITY_STORY")) return;
  std::printf("%s: %s, %d coins left on leaving, in a purse of %d, %d coins an hour, score %d, %d people, %d%% happy\n",
              when.c_str(), one.currentQuest() ? one.currentQuest()->id.c_str() : "story told", day.coinsLeft,
              one.purse(), one.coinsAnHour(), one.board().CityScore.Value(), one.board().Population.Value(),
              one.happyHomes());
  std::printf("    tasks not worth ten minutes: %d\n", poorTasks(one, one.coinsAnHour()));
  for (const auto& [quest, told] : day.quests)
    std::printf("    %s: %d of %d when it was told, done after %.0f minutes of play, %d visits, %.1f days\n",
                quest.c_str(), told.had, told.asked, told.minutes, told.visits, told.days);
  list("coins", day.income);
  list("minutes of waiting", day.waited, kMinute);
  std::printf("    longest without a step forward: %.1f minutes\n", day.longestStill / kMinute);
  list("did", day.deeds);
  list("days until merges have earned their price", day.payback);
}

// Something that was not there the day before.
bool hasNews(const Resident::Day& day) {
  return !day.quests.empty() || std::ranges::any_of(std::array{"land", "project", "gift", "milestone"},
                                                    [&](const char* news) { return day.deeds.contains(news); });
}

// Minutes without anything to do; if not `forCoins`, without those in which only coins were missing.
double waitedMinutes(const Resident::Day& day, bool forCoins) {
  double seconds = 0;
  for (const auto& [what, waited] : day.waited) seconds += forCoins || !what.starts_with("coins for ") ? waited : 0;
  return seconds / kMinute;
}

}  // namespace

void playWeeks(const Visits& visits, int firstDay, int lastDay) {
  const char* asked = std::getenv("CITY_DAYS");
  const bool usual = !std::getenv("CITY_VISITS");
  const int days = asked ? std::atoi(asked) : std::min(lastDay, kMostDays);
  Resident one;
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  one.play(visits.first * kMinute);
  Resident::Day day = one.endDay();
  tell(day, one, "The first hour");
  EXPECT_GT(static_cast<double>(day.quests.size()), std::min(20.0, visits.first));
  EXPECT_LT(day.longestWait, 3 * kMinute);
  EXPECT_LT(waitedMinutes(day, false), 1);

  one.leave(12 * kHour);
  double idleMinutes = 0;
  int quiet = 0, poor = 0, slow = 0;
  for (int number = 1; number <= days; ++number) {
    const int32_t coinsAnHour = one.coinsAnHour();
    const double away = 24 * kHour - visits.aDay * visits.each * kMinute, night = std::min(away, 9.3 * kHour);
    for (int visit = 1; visit <= visits.aDay; ++visit) {
      one.play(visits.each * kMinute);
      one.leave(visit < visits.aDay ? (away - night) / (visits.aDay - 1) : visits.aDay > 1 ? night : away);
    }
    day = one.endDay();
    SUCCEED();  // marks progress in the output
    tell(day, one, "Day " + std::to_string(number));
    if (one.currentQuest()) {  // after the last quest a town may be complete
      EXPECT_LT(waitedMinutes(day, false), 3) << "on day " << number;
      // A night costs hardly anything, a day away little, and the price of the next merge still matters.
      const double hours = static_cast<double>(one.purse()) / one.coinsAnHour();
      EXPECT_TRUE(number < 2 || (hours > 8.5 && hours < 48))
          << "the purse fills in " << hours << " hours on day " << number
          << ": new content may have made the town richer or poorer; adjust its costs and rewards";
      idleMinutes += waitedMinutes(day, true);
    }
    slow += static_cast<int>(std::ranges::count_if(day.payback, [](const auto& merge) { return merge.second > 21; }));
    quiet += !hasNews(day);
    EXPECT_TRUE(number < 15 || hasNews(day)) << "nothing was new on day " << number;
    poor += poorTasks(one, coinsAnHour);
    for (const auto& [quest, told] : day.quests) {
      const bool isLast = one.db.GetDataByTypeAndId<game::ProtoQuest>(quest)->nextQuestId.empty();
      EXPECT_TRUE(isLast ? told.days < 6 : told.visits <= 4 || told.days < 2 || !usual)
          << quest << " took " << told.visits << " visits in " << told.days << " days";
    }
    if (number == 10 && usual) {
      EXPECT_NEAR(one.coinsAnHour(), visits.earnsAnHour, visits.earnsAnHour / 3) << "coins an hour in the second week";
    }
    EXPECT_TRUE(one.currentQuest() || number >= firstDay || !usual) << "the story was already told on day " << number;
    if (!one.currentQuest() && !asked)
      break;  // nothing more is expected of the town, and its last days take the longest
  }
  if (days < lastDay || !usual) return;
  EXPECT_EQ(one.currentQuest(), nullptr) << "the story was not completed";
  EXPECT_LT(poor, 4) << "daily tasks are not worth ten minutes on more than one day";
  EXPECT_LT(slow, 4) << "too many merges take more than three weeks to earn their price";
  EXPECT_LT(quiet, 3) << "too many days without anything new";
  EXPECT_LT(idleMinutes, visits.aDay * visits.each * days / 4) << "the player waits for coins too long";
}

}  // namespace content
