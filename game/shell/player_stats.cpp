/*
 * Reports a player's progress to the tracking service. TrackMilestone sends a milestone and then
 * commits a transaction that flags it in the save, where the next call finds it. StatManager looks
 * at the daily tasks once a second, compares each state with the one it saw last and reports
 * selected changes.
 */
#include "game/shell/player_stats.h"

#include "base/text/text.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/data/save/player_blob.h"
#include "game/data/schedule/scheduler.h"
#include "game/shell/statistics.h"
#include "game/transactions/actions/add_milestone_stat_flag.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/tasks/logging/log.h"

namespace game {

using Log = sdk::Log<StatManager>;

// The texts are copies and stay valid while the coroutine waits; the processor is a reference and
// must outlive the task.
base::Task<> TrackMilestone(ClientTransactionProcessor& processor, std::string milestone, std::string value) {
  if (milestone.empty() || processor.PrimaryPlayerBlob.Flags.Items().valueOr(milestone, 0) == 1) co_return;
  // Sent before the flag is committed: if the second step fails, the milestone may be repeated,
  // but it is not lost.
  const bool told =
      Track(sdk::track::Milestone{.Name = base::lowerInvariant(milestone), .Value = base::lowerInvariant(value)});
  if (!told) co_return Log::Warn("The milestone {0} could not be told, and is told again another time.", milestone);
  const auto committing = processor.CommitAsync(std::make_shared<AddMilestoneStatFlag>(milestone));
  const TransactionResultPtr result = co_await committing;
  if (!result->IsSuccess()) Log::Warn("The milestone {0} may be told twice: {1}", milestone, result->ToString());
}

// Tasks come anew each day and with each save from the server, so they are looked at rather than followed.
StatManager::StatManager(const IProtoDatabase& db, const PlayerBlob& blob, Scheduler& scheduler) : db_(db), blob_(blob) {
  constexpr base::TimeSpan period{base::TimeSpan::kSecond};
  scheduler.Schedule({scheduler.Elapsed() + period, period, [this] { CheckDailyTasks(); }});
}

void StatManager::CheckDailyTasks() {
  if (!blob_.Initialized) return;
  const auto tell = [&](const char* what, const base::OptText& goal) {
    TrackCount({"dialog", "daily_quest", "ready", what, goal, std::to_string(DailyTaskHelper::CalculateCityScore(db_, blob_))});
  };
  for (size_t i = 0; i < blob_.DailyTasks.size(); ++i) {
    const DailyTaskData& task = *blob_.DailyTasks[i];
    // Collected outranks progress. With a requirement of 5, progress 4 is Normal and 5 is Ready,
    // until the task is collected.
    const State state = task.Collected.Value()                      ? State::Complete
                        : task.Progress.Value() >= task.Requirement ? State::Ready
                                                                    : State::Normal;
    // The first look at a position only records it, so a task that is already Ready at the start
    // is not reported as news.
    if (i >= seen_.size()) {  // as it was at the start
      seen_.push_back(state);
      continue;
    }
    if (std::exchange(seen_[i], state) == state) continue;
    if (state == State::Ready) tell("task", task.GoalId);
    // Later positions still hold their old states here. If the last two tasks are collected within
    // the same second, only the last one finds all complete, and the quest is told once.
    if (state == State::Complete && std::ranges::all_of(seen_, [](State one) { return one == State::Complete; }))
      tell("quest", std::nullopt);
  }
}

}  // namespace game
