// City score, population, and the progress of the daily tasks. Actions report events here while they change the
// player's save; every open task with a matching goal advances. A goal that names an item, building or critter counts
// only that; one that names none counts each event once.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "game/data/progress/currency_pair.h"
#include "game/data/records/daily_task.h"
#include "game/data/save/player_records.h"

namespace game {

class CityData;
class IProtoDatabase;
class PlayerBlob;

// What is special about a kind of daily task, besides the event that it counts.
struct DailyTaskKind {
  using Db = const IProtoDatabase&;
  DailyTaskGoalType type;
  bool (*canBeDone)(Db, const PlayerBlob&) = nullptr;  // null if every player can do it
  std::string ProtoDailyTaskGoal::*subject = nullptr;  // what its goals may name, as its event does; null for nothing
  int32_t (*total)(Db, const PlayerBlob&) = nullptr;   // the current value, if its goals are about a total

  static const DailyTaskKind* Find(DailyTaskGoalType type);  // null for a kind of a newer release
};

struct DailyTaskHelper {
  using Db = const IProtoDatabase&;
  static constexpr const char* kStadium = "BuildingStadiumSoccer";  // where the fair is

  // Adds up finished buildings, and citizens by rarity and level. A citizen unknown to the content counts 0, with a
  // warning.
  static int32_t CalculateCityScore(Db db, const PlayerBlob& blob);
  static int32_t CitizenScore(Db db, const CitizenData& citizen);
  static int32_t CalculatePopulation(const PlayerBlob& blob);
  static int32_t CalculatePopulation(const CityData& cityData);

  // The next functions are named after what has just happened. They change only the progress of the tasks.
  static void CollectFromCars(Db db, PlayerBlob& blob, const std::vector<CurrencyPair>& payload);
  static void CollectFromBallons(Db db, PlayerBlob& blob, const std::vector<CurrencyPair>& payload);
  static void CollectCritters(Db db, PlayerBlob& blob, int32_t delta, std::string_view critterId);
  static void Paint(Db db, PlayerBlob& blob, int32_t delta);
  static void Like(Db db, PlayerBlob& blob, int32_t delta);
  static void Visit(Db db, PlayerBlob& blob, int32_t delta);
  static void FundProject(Db db, PlayerBlob& blob, int32_t delta, std::string_view itemId);
  static void Merge(Db db, PlayerBlob& blob, int32_t delta, std::string_view buildingId);
  static void UpgradeBuilding(Db db, PlayerBlob& blob, int32_t delta, std::string_view buildingId);
  static void PlayMinigame(Db db, PlayerBlob& blob, const MinigameWinnings* results);
  static void PlayMinigameVisit(Db db, PlayerBlob& blob, const MinigameWinnings* results);
  static void EmitPopulation(Db db, PlayerBlob& blob, int32_t delta);
  static void GainCityScore(Db db, PlayerBlob& blob);
  static void GainPopulation(Db db, PlayerBlob& blob);

  // The subject of an event; an empty id means none.
  struct Subject {
    std::string_view building = {}, critter = {}, item = {};
  };
  static void AddProgress(Db db, PlayerBlob& blob, DailyTaskGoalType goalType, int32_t delta, const Subject& subject);
  // For totals: a task shows the highest gain since it began.
  static void MakeProgress(Db db, PlayerBlob& blob, DailyTaskGoalType goalType, int32_t newAmount,
                           const Subject& subject);
};

}  // namespace game
