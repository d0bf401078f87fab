// City score, population, and the daily tasks that count what happens. Actions report an event here while they change
// the player's state; every open task whose goal fits moves on. A goal that names an item, building or critter counts
// only that; one that names none counts each event once.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "game/data/progress/currency_pair.h"
#include "game/data/records/daily_task.h"
#include "game/data/save/player_blob.h"

namespace game {

struct DailyTaskHelper {
  using Db = const IProtoDatabase&;

  // Finished buildings, each once, and citizens by rarity and level. A citizen whom the content does not know counts 0,
  // with a warning.
  static int32_t CalculateCityScore(Db db, const PlayerBlob& blob);
  static int32_t CalculatePopulation(const PlayerBlob& blob);
  static int32_t CalculatePopulation(const CityData& city);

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

  // What an event is about; an empty id stands for none.
  struct Subject {
    std::string_view building = {}, critter = {}, item = {};
  };
  static void AddProgress(Db db, PlayerBlob& blob, DailyTaskGoalType goalType, int32_t delta, const Subject& subject);
  // Towards a total: a task shows the most that was gained since it began.
  static void MakeProgress(Db db, PlayerBlob& blob, DailyTaskGoalType goalType, int32_t newAmount,
                           const Subject& subject);
};

}  // namespace game
