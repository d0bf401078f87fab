#include "game/transactions/actions/complete_daily_task.h"

#include <algorithm>

#include "game/data/records/daily_task.h"
#include "game/transactions/actions/credit.h"

namespace game {

namespace {

void payTask(Turn& turn, DailyTaskData& task, int32_t index, std::vector<CurrencyChangeEvent>& events) {
  const auto* reward = turn.db.GetDataByTypeAndId<ProtoDailyTaskReward>(task.RewardId.value_or(""));
  for (const ProtoDailyTaskRewardPair& grant : reward ? reward->grant : std::vector<ProtoDailyTaskRewardPair>()) {
    const Credit credited = credit(turn, grant.item, grant.amount, kReward);
    if (credited.counted == 0) continue;
    events.emplace_back(grant.item, credited, "game_grant", "quest", "task_" + std::to_string(index));
  }
  task.Collected.SetValue(true);  // last, as its subscribers check the room left in the purse
}

}  // namespace

// Every refusal is UnknownCity, as the server has no other code for them.
Outcome CompleteDailyTask::Process(Turn& turn) {
  PlayerBlob& blob = turn.blob;
  const auto& tasks = blob.DailyTasks;
  if (TaskIndex >= static_cast<int32_t>(tasks.size())) return TransactionResultType::UnknownCity;
  const std::shared_ptr<DailyTaskData> task = TaskIndex < 0 ? nullptr : tasks[TaskIndex];
  if (task ? task->Progress.Value() < task->Requirement
           : !std::all_of(tasks.begin(), tasks.end(), [](const auto& one) { return one && one->Collected.Value(); })) {
    return TransactionResultType::UnknownCity;
  }
  turn.checkpoint();
  auto result = std::make_shared<CompleteDailyTaskResult>();
  if (task) {
    payTask(turn, *task, TaskIndex, result->CurrencyChangeEvents);
  } else if (!blob.DailyTasksRewardCollected.Value()) {
    blob.DailyTasksRewardCollected.SetValue(true);
    const Credit bonus = credit(turn, kCoin, CompleteDailyTask::kBonus, kMilestone);
    result->CurrencyChangeEvents.emplace_back(kCoin, bonus, "game_grant", "quest", std::nullopt);
  }
  return turn.done(std::move(result));
}

}  // namespace game

CITY_TABLE(CompleteDailyTaskResult, field<&T::CurrencyChangeEvents>("CurrencyChangeEvents").wire(5));

CITY_TABLE(CompleteDailyTask, field<&T::TaskIndex>("TaskIndex").wire(2));
