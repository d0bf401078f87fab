/*
 * Sells one project of a schedule for coins and for points, which are the schedule's own item.
 * Process takes the current step from ProjectScheduleProgress, checks the offer and both balances,
 * takes the payment, grants the rewards and moves the step on. Balances are read before the
 * payment and again after the rewards, so the two events also include a reward in the same
 * currency.
 */
#include "game/transactions/actions/complete_project.h"

#include "game/data/progress/daily_task_helper.h"
#include "game/data/progress/quest_helper.h"
#include "game/data/records/project.h"
#include "game/transactions/actions/buildings.h"
#include "game/transactions/actions/credit.h"

namespace game {

static void grantRewards(Turn& turn, const ProtoProject& project) {
  if (const auto& building = project.BuildingReward; building && !building->BuildingId.empty()) {
    auto& storage = turn.Blob.Storage;
    // A building that doesn't belong in storage is not granted. Otherwise the amount is added to
    // the count: 2 in storage and a reward of 1 make 3.
    if (BelongsInStorage(turn.ProtoDB, building->BuildingId))
      storage.Set(building->BuildingId, storage.Items().valueOr(building->BuildingId, 0) + building->Amount);
  }
  // This rule has no cap, so a coin reward may lift the balance above the limit of the purse. The
  // returned Credit isn't needed, as Process measures the balances itself.
  if (const auto& currency = project.CurrencyReward; currency && !currency->ItemId.empty())
    CreditItem(turn, currency->ItemId, currency->Amount, kCreditProject);
}

Outcome CompleteProject::Process(Turn& turn) {
  PlayerBlob& blob = turn.Blob;
  const auto* schedule = turn.ProtoDB.GetDataByTypeAndId<ProtoProjectSchedule>(ProjectScheduleId);
  const auto* project = turn.ProtoDB.GetDataByTypeAndId<ProtoProject>(ProjectId);
  if (!schedule || !project) return TransactionResultType::UnknownProtoDataID;

  const auto& choices = schedule->ProjectChoices;
  const int32_t index = blob.ProjectScheduleProgress.Items().valueOr(ProjectScheduleId, 0);
  // The step is what identifies this purchase. A late action that is reported here ends in Success
  // without paying or advancing again.
  if (turn.RecordOrCheckLate(std::to_string(index))) return TransactionResultType::Success;
  // Checks the range itself, as it is also called with index - 1, which is -1 at the first step.
  // At step 2, projects of choices 1 and 2 pass.
  const auto offers = [&](int32_t choiceIndex) {
    return choiceIndex >= 0 && choiceIndex < static_cast<int32_t>(choices.size()) &&
           (choices[choiceIndex].Project1 == ProjectId || choices[choiceIndex].Project2 == ProjectId);
  };
  // The other project of the previous choice can still be bought, at the current price.
  if (index < 0 || index >= static_cast<int32_t>(choices.size()) || (!offers(index) && !offers(index - 1))) {
    return TransactionResultType::InvalidEnhancementIndex;
  }
  const ProtoProjectChoice& choice = choices[index];
  Credit coins, points;
  coins.before = blob.Inventory[kCoin];
  points.before = blob.Inventory[schedule->ItemId];
  // The coins may have been spent on another device since, and the hours that brought the points may have been paid
  // there.
  const bool isPaid = turn.WasAccepted() || (turn.WasAcceptedByOldVersion() && offers(index));
  if ((points.before < choice.Points || coins.before < project->GoldCost) && !isPaid) {
    return TransactionResultType::NotEnoughCurrency;
  }
  turn.Checkpoint();

  // An action that counts as paid may run with too few coins: 300 coins and a cost of 500 leave 0,
  // not -200.
  blob.Inventory.Set(kCoin, std::max(coins.before - project->GoldCost, 0));
  // All points are taken, not just the price: with 120 points and a price of 100, none are left.
  blob.Inventory.Set(schedule->ItemId, 0);
  grantRewards(turn, *project);
  blob.ProjectChoiceNext.Remove(ProjectScheduleId);
  if (!choice.Project1.empty() && !choice.Project2.empty()) {
    // Keeps the project that wasn't bought: of A and B, buying A stores B. A step with a single
    // project leaves the entry removed.
    blob.ProjectChoiceNext.Set(ProjectScheduleId, choice.Project1 != ProjectId ? choice.Project1 : choice.Project2);
  }
  if (index + 1 < static_cast<int32_t>(choices.size())) blob.NewProjects.set(ProjectScheduleId, Timestamp);
  // After the last choice the step equals the number of choices, which the range check above
  // refuses, so a finished schedule sells nothing more.
  blob.ProjectScheduleProgress.Set(ProjectScheduleId, index + 1);
  QuestHelper::CompleteProject(blob, turn.ProtoDB, turn.Quest);
  DailyTaskHelper::FundProject(turn.ProtoDB, blob, 1, schedule->ItemId);

  coins.after = blob.Inventory[kCoin];
  points.after = blob.Inventory[schedule->ItemId];
  auto result = std::make_shared<CompleteProjectResult>();
  result->CurrencyChangeEvents = {{kCoin, coins, "project_complete", ProjectScheduleId, ProjectId},
                                  {schedule->ItemId, points, "project_complete", ProjectScheduleId, ProjectId}};
  return turn.Done(std::move(result));
}

}  // namespace game

CITY_TABLE(CompleteProjectResult, field<&T::CurrencyChangeEvents>("CurrencyChangeEvents").wire(5));

CITY_TABLE(CompleteProject, field<&T::ProjectScheduleId>("ProjectScheduleId").wire(1),
           field<&T::ProjectId>("ProjectId").wire(2));
