// Draws the three tasks of a new day; a day that has begun already keeps its tasks, unless `MayDrawAgain`. The same day
// always draws the same tasks for a player who can do the same things. Tasks that were not collected on the first
// evening get a better reward once the town has grown.
#pragma once

#include "game/transactions/actions/action.h"

namespace sdk {
class Xorshift1024Star;
}

namespace game {

struct DailyTaskData;
struct ProtoDailyTaskGoal;
struct ProtoDailyTaskReward;

struct RefreshDailyTasks final : TimedAction<Loss::Major> {
  RefreshDailyTasks() = default;
  explicit RefreshDailyTasks(const base::OffsetDate& timestamp) : TimedAction(timestamp) {}

  std::string ToString() const override { return "RefreshDailyTasks"; }

  // True if there are fewer than three tasks without any progress: the player may be able to do a third one by now.
  static bool MayDrawAgain(const PlayerBlob& blob);

  // Whether an uncollected task still has its reward from the first evening, although the town has grown.
  static bool HasOutgrownReward(const IProtoDatabase& db, const PlayerBlob& blob);

  // Adds the first goal of that difficulty that the player can do, and removes it and later ones of its type from
  // `goals`.
  static void AddDailyTask(const IProtoDatabase& db, const PlayerBlob& blob,
                           std::vector<const ProtoDailyTaskGoal*>& goals,
                           std::vector<const ProtoDailyTaskReward*>& rewards,
                           std::vector<std::shared_ptr<DailyTaskData>>& tasks, sdk::Xorshift1024Star& dice,
                           bool isHard);
  // Whether the player can do this now.
  static bool CheckRequirements(const IProtoDatabase& db, const PlayerBlob& blob, const ProtoDailyTaskGoal& goal);
  // The current value for goals about a total; 0 for all others.
  static int32_t GetStartAmount(const IProtoDatabase& db, const PlayerBlob& blob, const ProtoDailyTaskGoal& goal);

 protected:
  Outcome Process(Turn& turn) override;
};

}  // namespace game

CITY_FIELDS_DERIVED(RefreshDailyTasks, TimeBasedTransaction, 442);
