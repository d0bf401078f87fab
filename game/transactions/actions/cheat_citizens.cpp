/*
 * Adds, levels up and removes citizens, and adds people to a home. Citizen numbers are shared
 * state: free numbers are handed out first, and a wipe clears them together with the citizens, so
 * that numbering starts again at 1. Adding and levelling up also report the city score to the
 * quests and the daily tasks.
 */
#include "game/transactions/actions/cheat_citizens.h"

#include <algorithm>

#include "game/data/progress/daily_task_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/agents.h"
#include "game/transactions/actions/turn.h"

namespace game {

namespace {

// Reuses a free number, or takes the next one.
int32_t takeCitizenNumber(PlayerBlob& blob) {
  auto& free = blob.CitizenNumberHoles;
  if (!free.empty()) {
    // Takes the first number in the list and removes it, so that it is not handed out twice.
    const int32_t number = free.front();
    free.erase(free.begin());
    return number;
  }
  int32_t largest = 0;
  for (const auto& citizen : blob.Citizens) largest = std::max(largest, citizen->Number);
  // Citizens 1, 2 and 5 give 6; with no citizens the result is 1.
  return largest + 1;
}

void countCityScore(Turn& turn) {
  QuestHelper::CityScore(turn.Blob, turn.ProtoDB, turn.Quest);
  DailyTaskHelper::GainCityScore(turn.ProtoDB, turn.Blob);
}

}  // namespace

Outcome CheatAddCitizen::Process(Turn& turn) {
  if (!turn.ProtoDB.GetDataByTypeAndId<ProtoCitizen>(Id)) return TransactionResultType::UnknownProtoDataID;
  turn.Checkpoint();
  const auto citizen = std::make_shared<CitizenData>();
  citizen->Number = takeCitizenNumber(turn.Blob);
  citizen->Id = Id;
  // The number tells citizens of one kind apart: Id "Baker" with number 3 is named "Baker3".
  citizen->Name = Id + std::to_string(citizen->Number);
  turn.Blob.Citizens.Insert(0, citizen);
  countCityScore(turn);
  return turn.Done();
}

Outcome CheatLevelUpCitizens::Process(Turn& turn) {
  turn.Checkpoint();
  PlayerBlob& blob = turn.Blob;
  bool hasChanged = false;
  for (const auto& citizen : blob.Citizens) {
    // Level 5 still rises to 6; citizens above 5 stay as they are.
    if (citizen->Level > 5) continue;
    ++citizen->Level;
    hasChanged = true;
  }
  if (blob.CitizenActions.Count() > 0) blob.CitizenActions.Clear();
  countCityScore(turn);
  return hasChanged ? turn.Done() : TransactionResultType::Success;
}

Outcome CheatWipeCitizens::Process(Turn& turn) {
  turn.Checkpoint();
  PlayerBlob& blob = turn.Blob;
  if (blob.Citizens.Count() == 0 && blob.CitizenNumberHoles.empty()) return TransactionResultType::Success;
  blob.Citizens.Clear();
  blob.CitizenNumberHoles.clear();
  return turn.Done();
}

CheatAddPopulation::CheatAddPopulation(std::string cityId, int32_t amount)
    : CityId(Required(std::move(cityId), "City Id is invalid!")), Amount(amount) {
  if (amount <= 0) throw base::BadArgument("Invalid amount");
}

Outcome CheatAddPopulation::Process(Turn& turn) {
  turn.Checkpoint();
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  for (const auto& [tileIndex, tileData] : cityData->TileDict) {
    // Only a finished building whose id starts with "BuildingHome" qualifies.
    if (!tileData || !tileData->ConstructionTime.isNone() || !tileData->Id.value_or("").starts_with("BuildingHome"))
      continue;
    ChangeTile(*cityData, tileIndex, [&](TileData& changed) { changed.Population += Amount; });
    // One home gets the whole amount. Stopping here also avoids walking on through the dictionary
    // after ChangeTile has worked on it.
    break;
  }
  return turn.Done();
}

}  // namespace game

CITY_TABLE(CheatAddCitizen, field<&T::Id>("Id").wire(3));

CITY_TABLE(CheatLevelUpCitizens);

CITY_TABLE(CheatWipeCitizens);

CITY_TABLE(CheatAddPopulation, field<&T::CityId>("CityId").wire(1), field<&T::Amount>("Amount").wire(2));
