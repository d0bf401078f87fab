/*
 * Collects what the statistics send and compares whole lists, so that a missing, repeated or
 * misplaced event fails the test. StatManager reacts to changes of a PlayerBlob, while
 * LoadingReport reads a clock that the test sets by hand.
 */
#include <gtest/gtest.h>

#include "game/data/definitions/proto_database.h"
#include "game/data/save/player_blob.h"
#include "game/reports/loading_report.h"
#include "game/reports/stat_manager.h"
#include "game/shell/statistics.h"
#include "tests/kit/scene/stage.h"

namespace game {
namespace {

TEST(Statistics, TellWhenTheTasksOfEachDayAreReadyAndDone) {
  kit::Stage stage;
  const ProtoDatabase db;
  PlayerBlob blob{0, &db};
  std::vector<std::string> events;
  const base::Subscription subscription = CountTracked().on(
      [&](const CountStat& stat) { events.push_back(stat.class_.value_or("") + " " + stat.family.value_or("")); });
  const StatManager stats(db, blob);
  // The second day shows that events sent on day 6 do not suppress those of day 7.
  for (const int day : {6, 7}) {
    events.clear();
    blob.DailyTasks.clear();
    for (const char* goal : {"bake", "merge"}) {
      const auto& task = blob.DailyTasks.emplace_back(std::make_shared<DailyTaskData>());
      task->GoalId = goal;
      task->Requirement = 2;
    }
    blob.DailyTaskStartTime.SetValue(base::OffsetDate::utc(base::Date::of(2024, 5, day)));
    // The requirement is 2, so the event comes at progress 2; neither 1 nor 3 may send one.
    for (const int progress : {1, 2, 3}) blob.DailyTasks[1]->Progress.SetValue(progress);
    // "quest" comes once, after both tasks are collected, not once for each task.
    for (const auto& task : blob.DailyTasks) task->Collected.SetValue(true);
    EXPECT_EQ(events, (std::vector<std::string>{"task merge", "quest "})) << "day " << day;
  }
}

TEST(Statistics, TimeEachStepOfTheStartOnce) {
  float now = 2;
  std::vector<std::string> steps;
  LoadingReport report([&] { return now; },
                       [&](const std::string& kingdom, const base::OptText& step, float seconds, const base::OptText&) {
                         steps.push_back(step.value_or(kingdom) + " " + base::toText(seconds));
                       });
  report.RecordAppStartup();
  report.RecordStart("Login");
  // The first end gives 5 - 2 = 3 seconds. The second, at 9, is ignored, and the total stays 5 as
  // well.
  for (const float then : {5.0f, 9.0f}) now = then, report.RecordEnd("Login");
  report.LogLoadFinishedStat();
  EXPECT_EQ(steps, (std::vector<std::string>{"start 2", "Login 3", "load_game_time 5"}));
}

}  // namespace
}  // namespace game
