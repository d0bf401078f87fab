// A daily task in words. Each function accepts a missing one.
#pragma once

#include <memory>

#include "base/data/any.h"
#include "game/data/save/player_records.h"
#include "sdk/localization/translator.h"

namespace game {

struct ProtoDailyTaskGoal;
struct ProtoDailyTaskReward;
using TaskPtr = std::shared_ptr<DailyTaskData>;

struct TaskText {
  static std::string LocKey(const DailyTaskData* task);  // "DailyTask_PAINT_building"
  static int32_t Target(const DailyTaskData* task);
  static int32_t Level(const DailyTaskData* task);  // of the building that its goal names, from 1
  // Words that take their form from the target: one animal, two animals.
  static sdk::localization::TokenPtr Critter(const DailyTaskData* task);
  static sdk::localization::TokenPtr Building(const DailyTaskData* task);
  static sdk::localization::TokenPtr Item(const DailyTaskData* task);
  static sdk::localization::TokenPtr Type(const DailyTaskData* task);

  static const ProtoDailyTaskGoal* Goal(const DailyTaskData* task);
  static const ProtoDailyTaskReward* Reward(const DailyTaskData* task);
  static std::string Write(const DailyTaskData* task, std::string_view suffix);  // with all of these put in
  static std::vector<TaskPtr> Completed();                                       // those that wait to be collected
};

}  // namespace game
