// A daily task in words; a missing one has none.
//
//   title = TaskText(*root.ProtoDB, task.get()).Write("_desc");
#pragma once

#include <memory>

#include "base/data/any.h"
#include "game/data/save/player_records.h"
#include "sdk/localization/translator.h"

namespace game {

class IProtoDatabase;
class PlayerBlob;
struct ProtoDailyTaskGoal;
struct ProtoDailyTaskReward;
using TaskPtr = std::shared_ptr<DailyTaskData>;

class TaskText {
 public:
  TaskText() = default;  // of no task
  TaskText(const IProtoDatabase& db, const DailyTaskData* task) : db_(task ? &db : nullptr), task_(task) {}

  std::string LocKey() const;  // "DailyTask_PAINT_building"
  int32_t Target() const;
  int32_t Level() const;  // of the building that its goal names, from 1
  // Words that take their form from the target: one animal, two animals.
  sdk::localization::TokenPtr Critter() const;
  sdk::localization::TokenPtr Building() const;
  sdk::localization::TokenPtr Item() const;
  sdk::localization::TokenPtr Type() const;
  std::string Write(std::string_view suffix) const;  // with all of these put in

  const ProtoDailyTaskGoal* Goal() const;
  const ProtoDailyTaskReward* Reward() const;

 private:
  sdk::localization::TokenPtr counted(const std::string& key) const;
  sdk::localization::TokenPtr named(std::string ProtoDailyTaskGoal::*id) const;
  const IProtoDatabase* db_ = nullptr;  // as long as there is a task
  const DailyTaskData* task_ = nullptr;
};

std::vector<TaskPtr> CompletedTasks(const PlayerBlob& player);  // those that wait to be collected
// Fewer than three, and nothing has been done for them yet: others may take their place. Some days have no third.
bool MayDrawTasks(const PlayerBlob& player);

}  // namespace game
