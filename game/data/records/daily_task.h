// Pools from which daily tasks and deliveries are drawn.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "game/data/records/proto_data.h"

namespace game {

// Numbered by order from 0 to EMIT_POPULATION at 13. Add new types at the end, or the later ones
// change their values.
enum class DailyTaskGoalType : int32_t {
  COLLECT_FROM_CARS,
  COLLECT_FROM_BALLOONS,
  COLLECT_CRITTERS,
  GAIN_CITY_SCORE,
  PAINT,
  VISIT_LIKE,
  VISIT,
  FUND_PROJECT,
  MERGE,
  UPGRADE_BUILDING,
  PLAY_MINIGAME,
  PLAY_MINIGAME_VISIT,
  GAIN_POPULATION,
  EMIT_POPULATION
};

// One goal that can be drawn. The item, building and critter strings narrow down what counts; they
// are empty unless the content sets them.
struct ProtoDailyTaskGoal : ProtoData {
  bool hard = false;
  int32_t minAmount = 0;  // lower bound of the goal amount
  int32_t maxAmount = 0;  // upper bound of the goal amount
  // COLLECT_FROM_CARS has the value 0, so a goal without a type cannot be told from one that asks
  // for cars.
  DailyTaskGoalType goalType = DailyTaskGoalType::COLLECT_FROM_CARS;
  std::string item;
  std::string building;
  std::string critter;
  bool first = false;  // preferred on the player's first draw of daily tasks
  std::string icon;
};

// An item id with the amount of it to grant; a reward holds a list of these, so it can mix several
// items.
struct ProtoDailyTaskRewardPair {
  std::string item;
  int32_t amount = 0;
};

// Flagged hard or not in the same way as the goals, but a separate record: nothing in it names a
// goal.
struct ProtoDailyTaskReward : ProtoData {
  bool hard = false;
  std::vector<ProtoDailyTaskRewardPair> grant;
};

// Has the same members as ProtoDailyTaskRewardPair but other wire numbers, so the two types cannot
// stand in for each other in encoded data.
struct ProtoDynamicQuestGoal {
  std::string item;
  int32_t amount = 0;
};

struct ProtoDynamicQuest : ProtoData {
  std::string locKey;
  std::string image;
  // Both goals are optional, so check each before use; an absent goal is not the same as one with
  // an amount of 0.
  std::optional<ProtoDynamicQuestGoal> goal1;
  std::optional<ProtoDynamicQuestGoal> goal2;
  // A bare number without an item id, unlike the pairs granted by ProtoDailyTaskReward.
  int32_t reward = 0;
};

}  // namespace game

CITY_FIELDS_DERIVED(ProtoDailyTaskGoal, ProtoData, 483);
CITY_FIELDS(ProtoDailyTaskRewardPair);
CITY_FIELDS_DERIVED(ProtoDailyTaskReward, ProtoData, 484);
CITY_FIELDS(ProtoDynamicQuestGoal);
CITY_FIELDS_DERIVED(ProtoDynamicQuest, ProtoData, 482);

template <>
struct base::Names<game::DailyTaskGoalType> {
  using enum game::DailyTaskGoalType;
  // Keep in step with DailyTaskGoalType: a type left out here has no name to be read or written
  // by.
  static constexpr EnumName list[] = {{"COLLECT_FROM_CARS", COLLECT_FROM_CARS},
                                      {"COLLECT_FROM_BALLOONS", COLLECT_FROM_BALLOONS},
                                      {"COLLECT_CRITTERS", COLLECT_CRITTERS},
                                      {"GAIN_CITY_SCORE", GAIN_CITY_SCORE},
                                      {"PAINT", PAINT},
                                      {"VISIT_LIKE", VISIT_LIKE},
                                      {"VISIT", VISIT},
                                      {"FUND_PROJECT", FUND_PROJECT},
                                      {"MERGE", MERGE},
                                      {"UPGRADE_BUILDING", UPGRADE_BUILDING},
                                      {"PLAY_MINIGAME", PLAY_MINIGAME},
                                      {"PLAY_MINIGAME_VISIT", PLAY_MINIGAME_VISIT},
                                      {"GAIN_POPULATION", GAIN_POPULATION},
                                      {"EMIT_POPULATION", EMIT_POPULATION}};
};
