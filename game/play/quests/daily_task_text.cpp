/*
 * Turns a daily task into sentences for the player. Write() brings the parts together: it builds a
 * text key from the goal's type and the ids it has set, then fills in numbers and translated
 * names. The goal is looked up through the task's id at each call, so nothing here is stored. A
 * null task gives an empty text, a null token or zero. Completed() stands apart and lists the
 * finished tasks that still wait to be collected.
 */
#include "game/play/quests/daily_task_text.h"

#include "game/data/definitions/proto_database.h"
#include "game/data/records/building.h"
#include "game/data/records/daily_task.h"
#include "game/shell/local_player_info.h"
#include "game/shell/model_root.h"
#include "game/shell/words.h"

namespace game {

using sdk::localization::TokenPtr;

static const IProtoDatabase& db() { return *ModelRoot::Instance().ProtoDB; }

const ProtoDailyTaskGoal* TaskText::Goal(const DailyTaskData* task) {
  return task ? db().GetDataByTypeAndId<ProtoDailyTaskGoal>(task->GoalId.value_or("")) : nullptr;
}
const ProtoDailyTaskReward* TaskText::Reward(const DailyTaskData* task) {
  return task ? db().GetDataByTypeAndId<ProtoDailyTaskReward>(task->RewardId.value_or("")) : nullptr;
}

// Each id that is set adds its ending, in the fixed order item, building, critter. A goal of type
// X with just a building gives "DailyTask_X_building".
std::string TaskText::LocKey(const DailyTaskData* task) {
  const ProtoDailyTaskGoal* goal = Goal(task);
  if (!goal) return "";
  return "DailyTask_" + base::nameOf(goal->goalType) + (goal->item.empty() ? "" : "_item") +
         (goal->building.empty() ? "" : "_building") + (goal->critter.empty() ? "" : "_critter");
}

// The requirement counts from what was there at the start: with 40 then and 10 required, the
// target is 50.
int32_t TaskText::Target(const DailyTaskData* task) { return task ? task->Requirement + task->StartAmount : 0; }

// Shown from 1, while the data counts from 0; a result of 0 means that the goal names no known
// building.
int32_t TaskText::Level(const DailyTaskData* task) {
  const ProtoDailyTaskGoal* goal = Goal(task);
  const auto* building = goal ? db().GetDataByTypeAndId<ProtoBuilding>(goal->building) : nullptr;
  return building ? building->Level(db()) + 1 : 0;
}

static TokenPtr counted(const DailyTaskData* task, const std::string& key) {
  LocalizationPackage* package = Localization();
  return package ? package->Translator().TK("Dialogs", key, base::Decimal(TaskText::Target(task))) : nullptr;
}
// The member pointer selects which id of the goal to name. An empty id still gives a token, with
// an empty key; null means that there is no goal or no localization.
static TokenPtr named(const DailyTaskData* task, std::string ProtoDailyTaskGoal::*id) {
  const ProtoDailyTaskGoal* goal = TaskText::Goal(task);
  if (!goal) return nullptr;
  return counted(task, (goal->*id).empty() ? "" : goal->*id + "_name");
}
TokenPtr TaskText::Critter(const DailyTaskData* task) { return named(task, &ProtoDailyTaskGoal::critter); }
TokenPtr TaskText::Building(const DailyTaskData* task) { return named(task, &ProtoDailyTaskGoal::building); }

TokenPtr TaskText::Item(const DailyTaskData* task) {
  const ProtoDailyTaskGoal* goal = Goal(task);
  if (!goal || !Localization()) return nullptr;
  // A goal with an item shows the coin picture in the sentence instead of a counted word.
  return goal->item.empty() ? counted(task, "") : Localization()->Translator().TN("<sprite name=\"coin\">");
}

TokenPtr TaskText::Type(const DailyTaskData* task) {
  const ProtoDailyTaskGoal* goal = Goal(task);
  if (!goal) return nullptr;
  const auto key = [&] {
    // There is no default case, so a compiler can warn when a new goal type is not handled.
    switch (goal->goalType) {
      using enum DailyTaskGoalType;
      case COLLECT_FROM_CARS:
        return "Car";
      case COLLECT_FROM_BALLOONS:
        return "Balloon";
      case COLLECT_CRITTERS:
        return "Critter";
      case GAIN_CITY_SCORE:
        return "CityScore";
      case PAINT:
      case MERGE:
      case UPGRADE_BUILDING:
        return "Building";
      case VISIT_LIKE:
        return "Like";
      case VISIT:
        return "City";
      case FUND_PROJECT:
        return "Project";
      case PLAY_MINIGAME:
      case PLAY_MINIGAME_VISIT:
        return "Attraction";
      case EMIT_POPULATION:
        return "CarMovingTruck_name";
      case GAIN_POPULATION:
        break;
    }
    return "";
  };
  return counted(task, key());
}

// All values are offered for each key, and a text uses the placeholders it needs.
std::string TaskText::Write(const DailyTaskData* task, std::string_view suffix) {
  if (!task) return "";
  return T("Dialogs", LocKey(task) + std::string(suffix),
           {{"num", base::Any(Target(task))},
            {"more", base::Any(task->Requirement)},  // than there was when the task came
            {"item", base::Any(Item(task))},
            {"building", base::Any(Building(task))},
            {"critter", base::Any(Critter(task))},
            {"type", base::Any(Type(task))},
            {"level", base::Any(Level(task))}});
}

std::vector<TaskPtr> TaskText::Completed() {
  std::vector<TaskPtr> all;
  for (const TaskPtr& task : ModelRoot::Instance().LocalPlayerInfo->Blob.DailyTasks) {
    // Without the check for at least 1, a task with requirement 0 would count as done at progress
    // 0.
    const bool done = task && task->Requirement >= 1 && task->Progress.Value() >= task->Requirement;
    if (done && !task->Collected.Value()) all.push_back(task);
  }
  return all;
}

}  // namespace game
