// The texts of a daily task; empty without a task.
//
//   title = TaskText(*root.ProtoDB, task.get()).Write("_desc");
#pragma once

#include <memory>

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
  TaskText() = default;  // without a task
  TaskText(const IProtoDatabase& db, const DailyTaskData* task) : db_(task ? &db : nullptr), task_(task) {}

  std::string LocKey() const;  // "DailyTask_PAINT_building"
  int32_t Target() const;
  int32_t Level() const;  // level of the goal's building, from 1
  // Words in singular or plural, depending on the target.
  sdk::localization::TokenPtr Critter() const;
  sdk::localization::TokenPtr Building() const;
  sdk::localization::TokenPtr Item() const;
  sdk::localization::TokenPtr Type() const;
  std::string Write(std::string_view suffix) const;  // with all placeholders filled

  const ProtoDailyTaskGoal* Goal() const;
  const ProtoDailyTaskReward* Prize() const;

 private:
  sdk::localization::TokenPtr wordWithCount(const std::string& key) const;
  sdk::localization::TokenPtr goalWord(std::string ProtoDailyTaskGoal::*id) const;
  const IProtoDatabase* db_ = nullptr;  // null without a task
  const DailyTaskData* task_ = nullptr;
};

std::vector<TaskPtr> CompletedTasks(const PlayerBlob& player);  // those not collected yet

}  // namespace game
