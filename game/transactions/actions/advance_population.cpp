/*
 * Moves the save to the next population milestone and credits its coins. The population is
 * calculated from the city and the milestone is looked up from the stored index, so the action
 * brings neither.
 */
#include "game/transactions/actions/advance_population.h"

#include "game/data/progress/daily_task_helper.h"
#include "game/data/records/city.h"
#include "game/transactions/actions/credit.h"

namespace game {

Outcome AdvancePopulation::Process(Turn& turn) {
  const auto cityData = turn.City(CityId);
  if (!cityData) return TransactionResultType::UnknownCity;
  const int32_t population = DailyTaskHelper::CalculatePopulation(*cityData);
  const auto* milestones = turn.ProtoDB.GetDataByTypeAndId<ProtoPopulationMilestones>("city1_population");
  const int32_t index = turn.Blob.PopulationMilestoneIndex.Value();
  if (turn.RecordOrCheckLate(std::to_string(index + 1))) return TransactionResultType::Success;
  const ProtoPopulationMilestoneData* next = milestones ? milestones->After(index) : nullptr;
  // Missing definitions end here too, just like the last milestone.
  if (!next) return TransactionResultType::XPMaxLevel;
  // `WasAccepted` waives only this test. Otherwise 900 inhabitants are refused a milestone of
  // 1,000.
  if (next->Population > population && !turn.WasAccepted()) return TransactionResultType::NotEnoughCurrency;
  turn.Checkpoint();
  // The distance from the start of the list is the index: the third milestone gives 2.
  turn.Blob.PopulationMilestoneIndex.SetValue(static_cast<int32_t>(next - milestones->Milestones.data()));
  if (next->GoldReward > 0) CreditItem(turn, kCoin, next->GoldReward, kCreditMilestone);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(AdvancePopulation, field<&T::CityId>("CityId").wire(1));
