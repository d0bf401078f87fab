/*
 * Reports two kinds of progress. A StatManager subscribes to the daily tasks, keeps the last known
 * state of each and sends a counter when a change makes a task ready or completes the last one.
 * TrackMilestone needs no such object: it reports a milestone and then sets a flag in the player's
 * save, which stops later reports.
 */
#include "game/reports/stat_manager.h"

#include <algorithm>

#include "base/text/text.h"
#include "engine/scene/safely.h"
#include "game/data/progress/daily_task_helper.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/statistics.h"
#include "game/transactions/actions/add_milestone_stat_flag.h"
#include "game/transactions/processor/client_transaction_processor.h"
#include "sdk/tasks/task.h"

namespace game {

using Log = sdk::Log<StatManager>;

base::Task<> StatManager::TrackMilestone(const CityRoot* root, std::string milestone, std::string value,
                                         bool isRepeatingMilestone) {
  if (!root || !root->LocalPlayerInfo || !root->TransactionProcessor) {
    Log::Error(
        "ModelRoot or its blob or ClientTransactionProcessor is null; cannot fire milestone stat - returning early.");
    co_return;
  }
  // The flag has the milestone's name as given; only the reported text is in lower case. Calls
  // must therefore spell a milestone the same way each time.
  if (!isRepeatingMilestone && root->LocalPlayerInfo->Blob.GetFlag(milestone) == 1) co_return;
  if (!CurrentTracker()) co_return;  // not reported; a later call makes up for it
  if (!Track(sdk::track::Milestone{base::lowerInvariant(milestone), base::lowerInvariant(value)})) {
    Log::Error("Unsuccessful result from BatchedService.LogMilestone.  Returning early.");
    co_return;
  }
  if (isRepeatingMilestone) co_return;
  // The flag is set only after the report was accepted. If the commit fails, the milestone may be
  // reported twice, but it is not lost.
  const auto committing = root->TransactionProcessor->CommitAsync(std::make_shared<AddMilestoneStatFlag>(milestone));
  const TransactionResultPtr result = co_await committing;
  if (!result->IsSuccess()) {
    Log::Error(
        "AddMilestoneStatFlag transaction result was not successful.  There may be a duplicate Milestone stat fired.");
  }
}

StatManager::StatManager(const IProtoDatabase& db, const PlayerBlob& blob) : db_(db), blob_(blob) {
  blobSubscriptions_ += blob.LoadState.Changed.on(engine::safely([this] { watchTasks(); }));
  blobSubscriptions_ +=
      blob.DailyTaskStartTime.Changed.on(engine::safely([this] { watchTasks(); }));  // new daily tasks
  watchTasks();
}

void StatManager::watchTasks() {
  // The tasks may have been replaced, so the old subscriptions end first; otherwise a task that
  // stayed would report each change twice.
  taskSubscriptions_.end();
  for (const auto& task : blob_.DailyTasks) {
    if (!task) continue;
    taskSubscriptions_ += task->Progress.Changed.on(engine::safely([this] { reportChanges(); }));
    taskSubscriptions_ += task->Collected.Changed.on(engine::safely([this] { reportChanges(); }));
  }
  // Taken anew without a comparison, so the states in which new tasks arrive are not reported as
  // changes.
  lastTaskStates_ = taskStates();
}

std::vector<StatManager::State> StatManager::taskStates() const {
  std::vector<State> states;
  for (const auto& task : blob_.DailyTasks) {
    // Collected wins over progress. A task with a requirement of 5 is READY at 5 until it is
    // collected. An empty slot counts as NORMAL, which keeps the indexes equal to those of
    // DailyTasks.
    states.push_back(task && task->Collected.Value()                       ? State::COMPLETE
                     : task && task->Progress.Value() >= task->Requirement ? State::READY
                                                                           : State::NORMAL);
  }
  return states;
}

void StatManager::reportChanges() {
  const std::vector<State> before = std::exchange(lastTaskStates_, taskStates());
  const auto track = [this](const char* kind, const base::OptText& goal) {
    TrackCount({"dialog", "daily_quest", "ready", kind, goal,
                std::to_string(DailyTaskHelper::CalculateCityScore(db_, blob_))});
  };
  for (size_t i = 0; i < std::min(before.size(), lastTaskStates_.size()); ++i) {
    if (lastTaskStates_[i] == before[i]) continue;
    // READY is given only to a slot that holds a task, so the pointer is not null here.
    if (lastTaskStates_[i] == State::READY) track("task", blob_.DailyTasks[i]->GoalId);
    const bool areAllComplete = std::all_of(lastTaskStates_.begin(), lastTaskStates_.end(),
                                            [](State state) { return state == State::COMPLETE; });
    // Sent by the task that completes the set: from COMPLETE, READY to COMPLETE, COMPLETE, only
    // the second one has changed, and "quest" is sent once.
    if (lastTaskStates_[i] == State::COMPLETE && areAllComplete) track("quest", std::nullopt);
  }
}

}  // namespace game
