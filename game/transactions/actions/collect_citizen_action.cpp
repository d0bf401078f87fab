/*
 * Finds the errand, checks that it is over and that its record has loot for the citizen's level,
 * then exchanges it for the loot. The checks all come before the checkpoint, so a refusal leaves
 * the errand in place.
 */
#include "game/transactions/actions/collect_citizen_action.h"

#include "game/data/progress/quest_helper.h"
#include "game/data/records/agents.h"
#include "game/transactions/actions/citizens.h"
#include "game/transactions/actions/credit.h"

namespace game {

// Tells errands apart even if two devices have given them the same number.
static std::string identityOf(const CitizenActionData& errand) {
  return std::to_string(errand.Number) + " " + base::toText(errand.EndTime, "o");
}

Outcome CollectCitizenAction::Process(Turn& turn) {
  auto& errands = turn.Blob.CitizenActions;
  auto errand =
      FindLast(errands, [&](const CitizenActionData& candidate) { return candidate.ActionNumber == ActionNumber; });
  // If no errand is the one that the device found, its time has been corrected since.
  if (turn.RecordOrCheckLate(errand ? identityOf(*errand) : "")) {
    // The number may now belong to a different errand, so the one that was recorded is sought by
    // number and end time. If it is gone, the match by number stays.
    const auto sameErrand =
        FindLast(errands, [&](const CitizenActionData& candidate) { return identityOf(candidate) == turn.Found(); });
    if (sameErrand) errand = sameErrand;
  }
  // Must come before the next check, which would refuse an action that was already accepted.
  if (!errand && turn.WasAccepted()) return TransactionResultType::Success;  // collected on another device
  if (!errand) return TransactionResultType::MissingCitizenAction;
  // An errand that ends exactly at the timestamp can be collected.
  if (errand->EndTime > Timestamp) return TransactionResultType::InvalidCitizenAction;
  const auto* record = turn.ProtoDB.GetDataByTypeAndId<ProtoCitizenAction>(errand->Id.value_or(""));
  if (!record) return TransactionResultType::UnknownProtoDataID;
  if (LevelPosition(*record, errand->Level) < 0) return TransactionResultType::InvalidCitizen;
  const std::optional<int32_t> amount = LootAmount(*record, errand->Level);
  if (!amount) return TransactionResultType::InvalidCitizenAction;
  turn.Checkpoint();

  errands.Remove(errand);
  const Credit loot = CreditItem(turn, record->LootItem, *amount, kCreditErrand);
  // Quests advance by the record's full amount, even if less was counted.
  if (loot.counted > 0) QuestHelper::Collect(turn.Blob, turn.ProtoDB, record->LootItem, *amount, turn.Quest);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(CollectCitizenAction, field<&T::ActionNumber>("ActionNumber").wire(4));
