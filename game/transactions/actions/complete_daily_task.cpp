/*
 * Pays one daily task picked by its index, or the coin bonus if the index is negative. Process
 * records the day and the reward id with the action, and reads them back when the action is
 * checked late. A late action from another day is settled through PaidTasks, while one from today
 * goes by the flags of the task or the bonus. Both ways pay through CreditItem and collect their
 * events in the same result.
 */
#include "game/transactions/actions/complete_daily_task.h"

#include <algorithm>

#include "base/text/number.h"
#include "game/data/records/daily_task.h"
#include "game/data/save/paid_tasks.h"
#include "game/transactions/actions/credit.h"

namespace game {

namespace {

void pay(Turn& turn, const std::string& rewardId, int32_t index, std::vector<CurrencyChangeEvent>& events) {
  // An id without a reward in ProtoDB pays nothing, as the loop then runs over an empty list.
  const auto* reward = turn.ProtoDB.GetDataByTypeAndId<ProtoDailyTaskReward>(rewardId);
  for (const ProtoDailyTaskRewardPair& grant : reward ? reward->grant : std::vector<ProtoDailyTaskRewardPair>()) {
    const Credit credited = CreditItem(turn, grant.item, grant.amount, kCreditReward);
    if (credited.counted == 0) continue;
    events.emplace_back(grant.item, credited, "game_grant", "quest", "task_" + std::to_string(index));
  }
}

void payBonus(Turn& turn, std::vector<CurrencyChangeEvent>& events) {
  const Credit bonus = CreditItem(turn, kCoin, CompleteDailyTask::kBonusCoins, kCreditMilestone);
  // kCreditMilestone counts nothing, so `counted` is 0 even when coins were paid. A check like the
  // one in pay would drop this event.
  events.emplace_back(kCoin, bonus, "game_grant", "quest", std::nullopt);
}

}  // namespace

// Every refusal is UnknownCity, as the server has no other code for them.
Outcome CompleteDailyTask::Process(Turn& turn) {
  PlayerBlob& blob = turn.Blob;
  auto result = std::make_shared<CompleteDailyTaskResult>();
  const auto& tasks = blob.DailyTasks;
  const std::shared_ptr<DailyTaskData> task =
      TaskIndex >= 0 && TaskIndex < static_cast<int32_t>(tasks.size()) ? tasks[TaskIndex] : nullptr;
  const int32_t today = PaidTasks::DayOf(blob);
  std::string rewardId = task ? task->RewardId.value_or("") : "";
  if (turn.RecordOrCheckLate(std::to_string(today) + " " + rewardId)) {
    const std::string found = turn.Found();
    // Splits at the first space: "19000 abc" gives position 5, day 19000 and reward "abc". If
    // there is no space, the last index is used instead of npos, which keeps both substr calls in
    // range.
    const size_t space = std::min(found.find(' '), found.size() - 1);
    int32_t day = 0;
    if (base::parse(std::string_view(found).substr(0, space), day) == base::Parse::Ok)
      rewardId = found.substr(space + 1);  // what the player saw: on another device the reward may have changed
    else
      day = today;
    if (day != today) {  // the tasks of that day are gone
      turn.Checkpoint();
      // Claims the payment before any coins move. If the claim fails, the result goes back without
      // events.
      if (!PaidTasks::MarkPaid(blob, day, TaskIndex)) return result;
      if (TaskIndex < 0) {
        payBonus(turn, result->CurrencyChangeEvents);
      } else {
        pay(turn, rewardId, TaskIndex, result->CurrencyChangeEvents);
      }
      return turn.Done(std::move(result));
    }
  }
  // Must come after the branch for other days, which can pay an index that today's list doesn't
  // have.
  if (TaskIndex >= 0 && !task) return TransactionResultType::UnknownCity;
  const bool isDone =
      task ? task->Progress.Value() >= task->Requirement
           : std::ranges::all_of(tasks, [](const auto& entry) { return entry && entry->Collected.Value(); });
  // Only newer content knows this reward: it waits until the game has that content, too.
  const bool isUnknown = !rewardId.empty() && !turn.ProtoDB.GetDataByTypeAndId<ProtoDailyTaskReward>(rewardId);
  if ((!isDone || isUnknown) && !turn.WasAccepted()) return TransactionResultType::UnknownCity;
  turn.Checkpoint();
  // A repeat on the same day ends here with Done and no events.
  if (task ? task->Collected.Value() : blob.DailyTasksRewardCollected.Value()) return turn.Done(std::move(result));
  if (task) {
    // Only an action that was accepted before gets here unfinished. A task at 3 of 5 is raised to
    // 5, so that it isn't collected with its progress still short.
    if (!isDone) task->Progress.SetValue(task->Requirement);
    pay(turn, rewardId, TaskIndex, result->CurrencyChangeEvents);
    task->Collected.SetValue(true);  // last, as its subscribers check the room left in the purse
  } else {
    blob.DailyTasksRewardCollected.SetValue(true);
    payBonus(turn, result->CurrencyChangeEvents);
  }
  return turn.Done(std::move(result));
}

}  // namespace game

CITY_TABLE(CompleteDailyTaskResult, field<&T::CurrencyChangeEvents>("CurrencyChangeEvents").wire(5));

CITY_TABLE(CompleteDailyTask, field<&T::TaskIndex>("TaskIndex").wire(2));
