/*
 * Raises one citizen by a level and removes four others of the same id and level. All checks come
 * before the checkpoint, so a refusal leaves the save as it was. Afterwards the quest and the
 * daily task are told of the new city score.
 */
#include "game/transactions/actions/train_citizen.h"

#include <algorithm>
#include <functional>
#include <set>

#include "game/data/progress/daily_task_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/transactions/actions/citizens.h"
#include "game/transactions/actions/turn.h"

namespace game {

Outcome TrainCitizen::Process(Turn& turn) {
  PlayerBlob& blob = turn.Blob;
  auto& citizens = blob.Citizens;
  std::vector<int32_t> positions;
  for (const int32_t number : Numbers) {
    for (int32_t i = 0; i < citizens.Count(); ++i) {
      if (!citizens[i] || citizens[i]->Number != number) continue;
      positions.push_back(i);
      break;
    }
  }
  // A repeated number would remove other citizens from the list.
  const std::set<int32_t> distinct(Numbers.begin(), Numbers.end());
  // The size check also protects the fixed indices 0 to 4 below.
  if (positions.size() < Numbers.size() || Numbers.size() != 5 || distinct.size() < Numbers.size()) {
    return TransactionResultType::MissingCitizens;
  }
  const auto trained = citizens[positions[0]];
  for (int i = 1; i <= 4; ++i) {
    const auto& consumed = citizens[positions[i]];
    if (consumed->Id != trained->Id || consumed->Level != trained->Level)
      return TransactionResultType::IncompatibleCitizen;
  }
  // Level 5 can still be trained, so 6 is the highest level reached here.
  if (trained->Level > 5) return TransactionResultType::InvalidCitizen;
  turn.Checkpoint();

  // Removes from the back, because each removal shifts the citizens behind it. Positions 1, 7, 2
  // and 5 are removed as 7, 5, 2, 1. The trained citizen's own position may shift too, so
  // `trained` is used from here on.
  std::sort(positions.begin() + 1, positions.begin() + 5, std::greater<>());
  for (int i = 1; i <= 4; ++i) citizens.RemoveAt(positions[i]);
  for (size_t i = 1; i < Numbers.size(); ++i) {
    // The numbers of those who left are noted as holes, and their errands end with them.
    blob.CitizenNumberHoles.push_back(Numbers[i]);
    RemoveAllMatching(blob.CitizenActions,
                      [&](const CitizenActionData& errand) { return errand.Number == Numbers[i]; });
  }
  ++trained->Level;
  QuestHelper::CityScore(blob, turn.ProtoDB, turn.Quest);
  DailyTaskHelper::GainCityScore(turn.ProtoDB, blob);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(TrainCitizen, field<&T::Numbers>("Numbers").wire(3));
