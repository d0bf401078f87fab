#include "game/transactions/actions/collect_citizen_action.h"

#include "game/data/progress/quest_helper.h"
#include "game/data/records/agents.h"
#include "game/transactions/actions/citizens.h"
#include "game/transactions/actions/credit.h"

namespace game {

static std::string errandOf(const CitizenActionData& action) {
  return std::to_string(action.Number) + " " + base::toText(action.EndTime, "o");
}

Outcome CollectCitizenAction::Process(Turn& turn) {
  auto& errands = turn.Blob.CitizenActions;
  auto action =
      FindLast(errands, [&](const CitizenActionData& candidate) { return candidate.ActionNumber == ActionNumber; });
  // Errands that were begun on two devices have had the same number. If none is the one that was found, its time has
  // been corrected since.
  if (turn.RecordOrCheckLate(action ? errandOf(*action) : "")) {
    const auto sameErrand =
        FindLast(errands, [&](const CitizenActionData& candidate) { return errandOf(candidate) == turn.Found(); });
    if (sameErrand) action = sameErrand;
  }
  if (!action && turn.WasAccepted()) return TransactionResultType::Success;  // collected on another device
  if (!action) return TransactionResultType::MissingCitizenAction;
  if (action->EndTime > Timestamp) return TransactionResultType::InvalidCitizenAction;
  const auto* errand = turn.ProtoDB.GetDataByTypeAndId<ProtoCitizenAction>(action->Id.value_or(""));
  if (!errand) return TransactionResultType::UnknownProtoDataID;
  if (LevelPosition(*errand, action->Level) < 0) return TransactionResultType::InvalidCitizen;
  const std::optional<int32_t> amount = LootAmount(*errand, action->Level);
  if (!amount) return TransactionResultType::InvalidCitizenAction;
  turn.Checkpoint();

  errands.Remove(action);
  const Credit loot = CreditItem(turn, errand->LootItem, *amount, kCreditBanked);
  if (loot.counted > 0) QuestHelper::Collect(turn.Blob, turn.ProtoDB, errand->LootItem, *amount, turn.Quest);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(CollectCitizenAction, field<&T::ActionNumber>("ActionNumber").wire(4));
