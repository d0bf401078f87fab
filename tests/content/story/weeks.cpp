/*
 * Plays a simulated player's weeks in the town and checks that the shipped content keeps its pace:
 * quests, income, waiting and news. A long first visit is judged by itself; then each day
 * alternates play and absence, and its record is taken from the resident, printed on request and
 * checked. Sums over the days are judged at the end, and only for a full run at the usual rhythm.
 * Environment variables change the rhythm, the length and whom the player trusts.
 */
#include "tests/content/story/weeks.h"

#include <gtest/gtest.h>

#include "game/data/records/quest.h"
#include "sdk/tasks/logging/config.h"
#include "tests/content/story/resident.h"

namespace content {
namespace {

constexpr double kMinute = 60, kHour = 3600;
#ifdef CITY_SANITIZED
constexpr int kMaxDays = 8;  // ten times slower; what the sanitizers look for happens in the first week, too
#else
constexpr int kMaxDays = 99;
#endif

template <class Amount>
void printAmounts(const char* title, const std::map<std::string, Amount>& amounts, double unit = 1) {
  std::fprintf(stderr, "    %s:", title);
  for (const auto& [name, amount] : amounts) {
    // Amounts below one unit are left out: 59 seconds of waiting, printed in minutes, become 0.
    if (const auto rounded = static_cast<int64_t>(static_cast<double>(amount) / unit))
      std::fprintf(stderr, " %s %ld,", name.c_str(), rounded);
  }
  std::fputs("\n", stderr);
}

void printDay(const Resident::Day& day, Resident& resident, const std::string& title) {
  if (!std::getenv("CITY_STORY")) return;
  std::fprintf(
      stderr, "%s: %s, %d coins left on leaving, in a purse of %d, %d coins an hour, score %d, %d people, %d%% happy\n",
      title.c_str(), resident.currentQuest() ? resident.currentQuest()->id.c_str() : "story told", day.coinsLeft,
      resident.purse(), resident.coinsAnHour(), resident.board().CityScore.Value(), resident.board().Population.Value(),
      resident.happyHomes());
  std::fprintf(stderr, "    visits that left three hours of income unspent: %d\n    minutes of income for tasks:",
               day.richVisits);
  for (const double minutes : day.taskMinutes) std::fprintf(stderr, " %.0f", minutes);
  std::fputs("\n", stderr);
  for (const auto& [quest, times] : day.quests)
    std::fprintf(stderr, "    %s: %d of %d when it was told, done after %.0f minutes of play, %d visits, %.1f days\n",
                 quest.c_str(), times.had, times.asked, times.minutes, times.visits, times.days);
  printAmounts("coins", day.income);
  printAmounts("minutes of waiting", day.waited, kMinute);
  std::fprintf(stderr, "    longest without a step forward: %.1f minutes\n", day.longestStill / kMinute);
  printAmounts("did", day.deeds);
  printAmounts("days until merges have earned their price", day.payback);
}

// Something that was not there the day before.
bool hasNews(const Resident::Day& day) {
  // A deed has a key only once countDeed has counted it, so finding the key is enough.
  return !day.quests.empty() || std::ranges::any_of(std::array{"land", "project", "gift", "milestone"},
                                                    [&](const char* news) { return day.deeds.contains(news); });
}

// Minutes without anything to do; if not `forCoins`, without those in which only coins were missing.
double waitedMinutes(const Resident::Day& day, bool forCoins) {
  double seconds = 0;
  // With 120 seconds waited for "coins for" something and 60 for anything else, the result is 3
  // minutes with `forCoins` and 1 without.
  for (const auto& [missing, waited] : day.waited)
    seconds += forCoins || !missing.starts_with("coins for ") ? waited : 0;
  return seconds / kMinute;
}

}  // namespace

void playWeeks(const Visits& visits, int firstDay, int lastDay) {
  const char* setting = std::getenv("CITY_DAYS");
  const bool isUsual = !std::getenv("CITY_VISITS");
  // CITY_DAYS also overrides kMaxDays. Text that is no number gives 0 days, so only the first
  // visit is played and checked.
  const int days = setting ? std::atoi(setting) : std::min(lastDay, kMaxDays);
  const bool believes = std::getenv("CITY_TRUST") ? std::atoi(std::getenv("CITY_TRUST")) != 0 : visits.believes;
  Resident resident(believes ? Resident::Trusts::TheGame : Resident::Trusts::OwnSums);
  sdk::Config::SetCurrent(std::make_shared<sdk::Config>());
  resident.play(visits.first * kMinute);
  // endDay hands over the record and starts an empty one, so it must be called exactly once per
  // period, or days would run together.
  Resident::Day day = resident.endDay();
  printDay(day, resident, "The first hour");
  // A first visit of 60 minutes must finish more than 20 quests, one of 10 minutes more than 10.
  EXPECT_GT(static_cast<double>(day.quests.size()), std::min(20.0, visits.first));
  EXPECT_LT(day.longestWait, 3 * kMinute);
  EXPECT_LT(waitedMinutes(day, false), 1);
  for (const auto& [quest, hours] : day.questPayback)
    EXPECT_LT(hours, 12) << quest << " asks for a building that hardly earns anything, or makes the town poorer";

  resident.leave(12 * kHour);
  double idleMinutes = 0;
  int quiet = 0, oddTasks = 0, slow = 0, richVisits = 0;
  for (int number = 1; number <= days; ++number) {
    // Play and absence add up to 24 hours. Four visits of 15 minutes leave 23 hours away: 9.3 for
    // the night and 13.7 shared by three breaks of about 4.6 hours. A single visit is followed by
    // the whole absence, which also avoids dividing by zero breaks.
    const double away = 24 * kHour - visits.aDay * visits.each * kMinute, night = std::min(away, 9.3 * kHour);
    for (int visit = 1; visit <= visits.aDay; ++visit) {
      resident.play(visits.each * kMinute);
      resident.leave(visit < visits.aDay ? (away - night) / (visits.aDay - 1) : visits.aDay > 1 ? night : away);
    }
    day = resident.endDay();
    SUCCEED();  // marks progress in the output
    printDay(day, resident, "Day " + std::to_string(number));
    if (resident.currentQuest()) {  // after the last quest a town may be complete
      EXPECT_LT(waitedMinutes(day, false), 3) << "on day " << number;
      // A night costs hardly anything, a day away little, and the price of the next merge still matters.
      const double hours = static_cast<double>(resident.purse()) / resident.coinsAnHour();
      EXPECT_TRUE(number < 2 || (hours > 8.5 && hours < 48))
          << "the purse fills in " << hours << " hours on day " << number
          << ": new content may have made the town richer or poorer; adjust its costs and rewards";
      idleMinutes += waitedMinutes(day, true);
    }
    // Counted anew each day, so a slow merge made on two days counts twice.
    slow += static_cast<int>(std::ranges::count_if(day.payback, [](const auto& merge) { return merge.second > 21; }));
    quiet += !hasNews(day);
    EXPECT_TRUE(number < 15 || hasNews(day)) << "nothing was new on day " << number;
    oddTasks += static_cast<int>(
        std::ranges::count_if(day.taskMinutes, [](double minutes) { return minutes < 10 || minutes > 120; }));
    richVisits += day.richVisits;
    for (const auto& [quest, times] : day.quests) {
      const bool isLast = resident.db.GetDataByTypeAndId<game::ProtoQuest>(quest)->nextQuestId.empty();
      // The last quest has only a limit in days. Any other may take four visits, however far
      // apart, or more if they fall within two days, which spares players who come often.
      EXPECT_TRUE(isLast ? times.days < 6 : times.visits <= 4 || times.days < 2 || !isUsual)
          << quest << " took " << times.visits << " visits in " << times.days << " days";
    }
    if (number == 10 && isUsual) {
      // For 450,000 expected coins the town may earn between 300,000 and 600,000.
      EXPECT_NEAR(resident.coinsAnHour(), visits.earnsAnHour, visits.earnsAnHour / 3)
          << "coins an hour in the second week";
    }
    EXPECT_TRUE(resident.currentQuest() || number >= firstDay || !isUsual)
        << "the story was already told on day " << number;
    if (!resident.currentQuest() && !setting)
      break;  // nothing more is expected of the town, and its last days take the longest
  }
  // `days` is the planned length, so a story that ended early still gets the checks below, while a
  // sanitized run of 8 days does not.
  if (days < lastDay || !isUsual) return;
  EXPECT_EQ(resident.currentQuest(), nullptr) << "the story was not completed";
  EXPECT_LT(oddTasks, 4) << "daily tasks pay less than ten minutes' income or more than two hours' on several days";
  EXPECT_LT(richVisits, 4) << "the player too often finds nothing worth three hours of income";
  EXPECT_LT(slow, 4) << "too many merges take more than three weeks to earn their price";
  EXPECT_LT(quiet, 3) << "too many days without anything new";
  // At most a quarter of the planned play: one visit of 20 minutes a day for 28 days allows less
  // than 140 minutes.
  EXPECT_LT(idleMinutes, visits.aDay * visits.each * days / 4) << "the player waits for coins too long";
}

}  // namespace content
