#include "game/transactions/actions/refresh_daily_tasks.h"

#include <algorithm>

#include "game/data/progress/daily_task_helper.h"
#include "game/data/progress/shuffler.h"
#include "game/data/records/daily_task.h"
#include "game/data/records/loot.h"
#include "game/data/save/paid_tasks.h"
#include "game/transactions/actions/turn.h"
#include "sdk/core/random_number_generator.h"

namespace game {

namespace {

template <class Record>
std::vector<const Record*> shuffled(const IProtoDatabase& db, sdk::Xorshift1024Star& dice) {
  std::vector<const Record*> records;
  for (const Record& record : db.GetDataByType<Record>()) records.push_back(&record);
  Shuffler::InPlaceShuffle(dice, records);
  return records;
}

// Whether the player already knows the item.
bool isKnown(const IProtoDatabase& db, const PlayerBlob& blob, const std::string& itemId) {
  const auto* item = db.GetDataByTypeAndId<ProtoCityItem>(itemId);
  return !item || (item->IsUnlocked(db, blob) && (!item->Celebrate || blob.DiscoveredIds.Contains(itemId)));
}

// Items that hold back rewards until the town has grown.
constexpr std::string_view kGifts[] = {"MorningGift", "LargeGift", "GreatGift", "GrandGift", "RoyalGift", "GoldenGift"};
constexpr int kEveningStage = 0, kMorningStage = 1;

// The stage of the town's growth that a reward is meant for: `kEveningStage` for the first evening, then from 1 by the
// gift that it contains.
int townStageOf(const ProtoDailyTaskReward& reward) {
  int size = 0;
  for (const ProtoDailyTaskRewardPair& pair : reward.grant) {
    const auto gift = std::ranges::find(kGifts, pair.item);
    if (gift != std::end(kGifts)) size = std::max(size, static_cast<int>(gift - kGifts) + 1);
  }
  return size;
}

// The largest come first, so smaller ones are only drawn if the player can get no others.
std::vector<const ProtoDailyTaskReward*> shuffledRewards(const IProtoDatabase& db, sdk::Xorshift1024Star& dice) {
  auto rewards = shuffled<ProtoDailyTaskReward>(db, dice);
  std::ranges::stable_sort(rewards, std::greater(), [](const auto* reward) { return townStageOf(*reward); });
  return rewards;
}

// Gives the task the first reward of that difficulty that the player can get, and removes it from `rewards`.
void giveReward(const IProtoDatabase& db, const PlayerBlob& blob, std::vector<const ProtoDailyTaskReward*>& rewards,
                bool isHard, DailyTaskData& task) {
  const auto reward = std::ranges::find_if(rewards, [&](const ProtoDailyTaskReward* candidate) {
    return candidate->hard == isHard &&
           std::ranges::all_of(candidate->grant, [&](const auto& pair) { return isKnown(db, blob, pair.item); });
  });
  if (reward == rewards.end()) return;
  task.RewardId = (*reward)->id;
  rewards.erase(reward);
}

// The reward of an uncollected task, finished or not, if it is from the first evening and the town has grown since;
// otherwise null.
const ProtoDailyTaskReward* outgrownReward(const IProtoDatabase& db, const PlayerBlob& blob,
                                           const std::shared_ptr<DailyTaskData>& task) {
  const auto* gift = db.GetDataByTypeAndId<ProtoCityItem>(std::string(kGifts[kMorningStage - 1]));
  if (!task || task->Collected.Value() || !gift || !gift->IsUnlocked(db, blob)) return nullptr;
  const auto* reward = db.GetDataByTypeAndId<ProtoDailyTaskReward>(task->RewardId.value_or(""));
  return reward && townStageOf(*reward) == kEveningStage ? reward : nullptr;
}

}  // namespace

bool RefreshDailyTasks::CheckRequirements(const IProtoDatabase& db, const PlayerBlob& blob,
                                          const ProtoDailyTaskGoal& goal) {
  const DailyTaskKind* kind = DailyTaskKind::Find(goal.goalType);
  return isKnown(db, blob, goal.item) && (!kind || !kind->canBeDone || kind->canBeDone(db, blob));
}

int32_t RefreshDailyTasks::GetStartAmount(const IProtoDatabase& db, const PlayerBlob& blob,
                                          const ProtoDailyTaskGoal& goal) {
  const DailyTaskKind* kind = DailyTaskKind::Find(goal.goalType);
  return kind && kind->total ? kind->total(db, blob) : 0;
}

void RefreshDailyTasks::AddDailyTask(const IProtoDatabase& db, const PlayerBlob& blob,
                                     std::vector<const ProtoDailyTaskGoal*>& goals,
                                     std::vector<const ProtoDailyTaskReward*>& rewards,
                                     std::vector<std::shared_ptr<DailyTaskData>>& tasks, sdk::Xorshift1024Star& dice,
                                     bool isHard) {
  const auto chosen = std::find_if(goals.begin(), goals.end(), [&](const ProtoDailyTaskGoal* goal) {
    return goal->hard == isHard && CheckRequirements(db, blob, *goal);
  });
  if (chosen == goals.end()) return;
  const ProtoDailyTaskGoal& goal = **chosen;
  const auto task = std::make_shared<DailyTaskData>();
  task->GoalId = goal.id;
  task->StartAmount = GetStartAmount(db, blob, goal);
  const int64_t range = std::abs(int64_t{goal.maxAmount} - goal.minAmount) + 1;
  const uint64_t draw = static_cast<uint64_t>(dice.NextValue()) % static_cast<uint64_t>(range);
  task->Requirement = static_cast<int32_t>(std::min(goal.minAmount, goal.maxAmount) + static_cast<int64_t>(draw));

  giveReward(db, blob, rewards, isHard, *task);
  tasks.push_back(task);
  goals.erase(std::remove_if(
                  chosen, goals.end(),
                  [type = goal.goalType](const ProtoDailyTaskGoal* candidate) { return candidate->goalType == type; }),
              goals.end());
}

bool RefreshDailyTasks::MayDrawAgain(const PlayerBlob& blob) {
  const auto hasBegun = [](const std::shared_ptr<DailyTaskData>& task) {
    return task && (task->Progress.Value() > 0 || task->Collected.Value());
  };
  return blob.DailyTasks.size() < 3 && std::ranges::none_of(blob.DailyTasks, hasBegun);
}

bool RefreshDailyTasks::HasOutgrownReward(const IProtoDatabase& db, const PlayerBlob& blob) {
  return std::ranges::any_of(blob.DailyTasks, [&](const auto& task) { return outgrownReward(db, blob, task); });
}

Outcome RefreshDailyTasks::Process(Turn& turn) {
  PlayerBlob& blob = turn.Blob;
  // The day begins at 2:00 in UTC-8.
  const base::DateFields today = Timestamp.fields();
  const auto start = base::OffsetDate::of(base::Date::of(today.year, today.month, today.day, 2).ticks, -8 * 60);
  turn.Checkpoint();
  // All devices of the player must draw the same tasks, whichever begins the day. Older builds draw by the moment.
  const auto* home = blob.Cities.TryGetValue("0");
  const int64_t seed = Found ? start.ticks + (home ? (*home)->Salt : 0) : Timestamp.ticks;
  sdk::Xorshift1024Star dice(static_cast<uint64_t>(seed));
  const base::OffsetDate lastStart = blob.DailyTaskStartTime.Value();
  if (!blob.DailyTasks.empty() &&
      (start < lastStart || (start == lastStart && !MayDrawAgain(blob)))) {  // already drawn
    auto rewards = shuffledRewards(turn.ProtoDB, dice);
    // The rewards of a new day would be worth a hundred times what the player was promised.
    std::erase_if(rewards, [](const auto* reward) { return townStageOf(*reward) != kMorningStage; });
    for (const auto& task : blob.DailyTasks) {
      if (const auto* old = outgrownReward(turn.ProtoDB, blob, task))
        giveReward(turn.ProtoDB, blob, rewards, old->hard, *task);
    }
    blob.DailyTaskStartTime.Changed.raise();  // subscribers wait for this
    return turn.Done();
  }
  const bool isFirstDay = blob.DailyTasks.empty();
  if (!isFirstDay) PaidTasks::Record(blob);
  blob.DailyTasks.clear();
  auto goals = shuffled<ProtoDailyTaskGoal>(turn.ProtoDB, dice);
  if (isFirstDay) std::stable_partition(goals.begin(), goals.end(), [](const auto* goal) { return goal->first; });
  auto rewards = shuffledRewards(turn.ProtoDB, dice);
  for (const bool isHard : {false, false, true})
    AddDailyTask(turn.ProtoDB, blob, goals, rewards, blob.DailyTasks, dice, isHard);
  PaidTasks::RestorePaid(blob, start);
  const bool isSameDay = blob.DailyTaskStartTime.Value() == start;
  blob.DailyTaskStartTime.SetValue(start);
  if (isSameDay) blob.DailyTaskStartTime.Changed.raise();  // subscribers recognise new tasks by it
  return turn.Done();
}

}  // namespace game

CITY_TABLE(RefreshDailyTasks);
