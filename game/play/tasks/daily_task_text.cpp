/*
 * Turns a daily task into localized text. Goal and Prize look up the task's definitions, LocKey
 * builds the text key from the goal, and Write fills the placeholders with the words and numbers
 * of the other methods. CompletedTasks picks the player's finished tasks that still wait to be
 * collected.
 */
#include "game/play/tasks/daily_task_text.h"

#include "game/data/records/building.h"
#include "game/data/records/daily_task.h"
#include "game/data/records/i_proto_database.h"
#include "game/data/save/player_blob.h"
#include "game/play/tasks/task_guide.h"
#include "game/shell/translate.h"

namespace game {

using sdk::localization::TokenPtr;

const ProtoDailyTaskGoal* TaskText::Goal() const {
  return task_ ? db_->GetDataByTypeAndId<ProtoDailyTaskGoal>(task_->GoalId.value_or("")) : nullptr;
}
const ProtoDailyTaskReward* TaskText::Prize() const {
  return task_ ? db_->GetDataByTypeAndId<ProtoDailyTaskReward>(task_->RewardId.value_or("")) : nullptr;
}

// The parts follow in the fixed order item, building, critter: a PAINT goal with an item and a
// critter gives "DailyTask_PAINT_item_critter".
std::string TaskText::LocKey() const {
  const ProtoDailyTaskGoal* goal = Goal();
  if (!goal) return "";
  return "DailyTask_" + base::nameOf(goal->goalType) + (goal->item.empty() ? "" : "_item") +
         (goal->building.empty() ? "" : "_building") + (goal->critter.empty() ? "" : "_critter");
}

// The total to reach, counted with what was there at the start: 5 more on top of 20 gives 25.
int32_t TaskText::Target() const { return task_ ? task_->Requirement + task_->StartAmount : 0; }

int32_t TaskText::Level() const {
  const ProtoDailyTaskGoal* goal = Goal();
  const auto* building = goal ? db_->GetDataByTypeAndId<ProtoBuilding>(goal->building) : nullptr;
  // The definition counts levels from 0 and the text from 1, so 0 is left to mean that there is no
  // known building.
  return building ? building->Level(*db_) + 1 : 0;
}

TokenPtr TaskText::wordWithCount(const std::string& key) const {
  LocalizationPackage* package = Localization();
  return package ? package->Translator().TK("Dialogs", key, base::Decimal(Target())) : nullptr;
}
// Takes the member to read as a parameter, so that Critter and Building share it. An id "cow"
// looks up "cow_name".
TokenPtr TaskText::goalWord(std::string ProtoDailyTaskGoal::*id) const {
  const ProtoDailyTaskGoal* goal = Goal();
  if (!goal) return nullptr;
  return wordWithCount((goal->*id).empty() ? "" : goal->*id + "_name");
}
TokenPtr TaskText::Critter() const { return goalWord(&ProtoDailyTaskGoal::critter); }
TokenPtr TaskText::Building() const { return goalWord(&ProtoDailyTaskGoal::building); }

TokenPtr TaskText::Item() const {
  const ProtoDailyTaskGoal* goal = Goal();
  if (!goal || !Localization()) return nullptr;
  // An item goal shows the coin sprite in place of a counted word.
  return goal->item.empty() ? wordWithCount("") : Localization()->Translator().TN("<sprite name=\"coin\">");
}

TokenPtr TaskText::Type() const {
  const TaskGuide* guide = TaskGuide::Find(Goal());
  return guide ? wordWithCount(guide->word) : nullptr;
}

std::string TaskText::Write(std::string_view suffix) const {
  if (!task_) return "";
  return T("Dialogs", LocKey() + std::string(suffix),
           {{"num", base::Any(Target())},
            {"more", base::Any(task_->Requirement)},  // in addition to the amount at the start
            {"item", base::Any(Item())},
            {"building", base::Any(Building())},
            {"critter", base::Any(Critter())},
            {"type", base::Any(Type())},
            {"level", base::Any(Level())}});
}

std::vector<TaskPtr> CompletedTasks(const PlayerBlob& player) {
  std::vector<TaskPtr> completed;
  for (const TaskPtr& task : player.DailyTasks) {
    // A requirement below 1 would be met by zero progress, so such a task never counts as done.
    const bool isDone = task && task->Requirement >= 1 && task->Progress.Value() >= task->Requirement;
    if (isDone && !task->Collected.Value()) completed.push_back(task);
  }
  return completed;
}

}  // namespace game
