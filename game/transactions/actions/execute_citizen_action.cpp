/*
 * Starts a citizen's errand if the blob and the content records allow it. Process finds the
 * citizen by number, refuses one who is busy or does not fit the errand's record, and then appends
 * the errand to the blob. The refusals all come before the first change, so a refused action adds
 * no errand and uses up no number.
 */
#include "game/transactions/actions/execute_citizen_action.h"

#include "game/data/records/agents.h"
#include "game/transactions/actions/citizens.h"
#include "game/transactions/actions/turn.h"

namespace game {

Outcome ExecuteCitizenAction::Process(Turn& turn) {
  PlayerBlob& blob = turn.Blob;
  const auto citizen =
      FindLast(blob.Citizens, [&](const CitizenData& candidate) { return candidate.Number == Number; });
  if (!citizen) return TransactionResultType::MissingCitizen;
  const bool isBusy = FindLast(blob.CitizenActions, [&](const CitizenActionData& candidate) {
                        return candidate.Number == Number;
                      }) != nullptr;
  if (isBusy && !turn.WasAccepted()) return TransactionResultType::CitizenBusy;  // otherwise another device's errand
  const auto* record = turn.ProtoDB.GetDataByTypeAndId<ProtoCitizenAction>(ActionId);
  if (!record) return TransactionResultType::UnknownProtoDataID;
  if (citizen->Id.value_or("") != record->CitizenId || LevelPosition(*record, citizen->Level) < 0) {
    return TransactionResultType::InvalidCitizen;
  }
  turn.Checkpoint();

  const auto errand = std::make_shared<CitizenActionData>();
  // The errand takes the counter's old value and the counter moves on: at 7, this errand gets 7
  // and the next one 8.
  errand->ActionNumber = blob.CitizenActionNumber++;
  errand->Id = ActionId;
  errand->Number = Number;
  errand->Level = citizen->Level;
  errand->Tile = Tile;
  // Counted from the action's own time, not from when it is processed: 600 seconds from 12:00 end
  // at 12:10.
  errand->EndTime = Timestamp.plusSeconds(record->Duration);
  blob.CitizenActions.Add(errand);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(ExecuteCitizenAction, field<&T::ActionId>("ActionId").wire(3), field<&T::Number>("Number").wire(4),
           field<&T::Tile>("Tile").wire(5));
