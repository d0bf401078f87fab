// How the player is told about a daily task, and where it can be done: at a building or an animal, on a screen of the
// HUD, or in a project.
#pragma once

#include <functional>

#include "game/data/records/daily_task.h"

namespace game {

class CitySystems;
struct CityRoot;

// What the interface knows about a kind of daily task.
struct TaskGuide {
  DailyTaskGoalType type;
  const char* word;  // text key of what is counted; may be empty
  // Shows the place, after a call of `leave`, which closes the list of tasks. False, without that call, if there is
  // nowhere to go yet.
  bool (*show)(const CityRoot& root, const ProtoDailyTaskGoal& goal, const std::function<void()>& leave);
  bool happensAnywhere = false;  // by itself, wherever the player is

  static const TaskGuide* Find(const ProtoDailyTaskGoal* goal);  // null without a goal, or if its kind is newer
};

bool HasPlaceFor(const CitySystems& systems, const ProtoDailyTaskGoal& goal);  // false if its building is missing

}  // namespace game
