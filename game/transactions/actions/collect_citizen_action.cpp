#include "game/transactions/actions/collect_citizen_action.h"

#include "game/data/progress/quest_helper.h"
#include "game/data/records/agents.h"
#include "game/data/records/setting.h"
#include "game/transactions/actions/citizens.h"
#include "game/transactions/actions/credit.h"

namespace game {

Outcome CollectCitizenAction::Process(Turn& turn) {
  auto& running = turn.blob.CitizenActions;
  const auto action = findLast(running, [&](const CitizenActionData& one) { return one.ActionNumber == ActionNumber; });
  if (!action) return TransactionResultType::MissingCitizenAction;
  if (action->EndTime > Timestamp) return TransactionResultType::InvalidCitizenAction;
  const auto* plan = turn.db.GetDataByTypeAndId<ProtoCitizenAction>(action->Id.value_or(""));
  if (!plan) return TransactionResultType::UnknownProtoDataID;
  const int32_t level = levelPosition(*plan, action->Level);
  if (level < 0) return TransactionResultType::InvalidCitizen;
  const std::vector<int32_t> amounts = ProtoSetting::ParseStringToIntArray(plan->LootAmounts, plan->id + ".LootAmount");
  if (level >= static_cast<int32_t>(amounts.size())) return TransactionResultType::InvalidCitizenAction;
  turn.checkpoint();

  running.Remove(action);
  const Credit loot = credit(turn, plan->LootItem, amounts[level], kBanked);
  if (loot.counted > 0) QuestHelper::Collect(turn.blob, turn.db, plan->LootItem, amounts[level], turn.quest);
  return turn.done();
}

}  // namespace game

CITY_TABLE(CollectCitizenAction, field<&T::ActionNumber>("ActionNumber").wire(4));
