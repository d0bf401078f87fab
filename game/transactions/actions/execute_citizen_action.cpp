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
  const bool busy = FindLast(blob.CitizenActions,
                             [&](const CitizenActionData& candidate) { return candidate.Number == Number; }) != nullptr;
  if (busy && !turn.WasAccepted()) return TransactionResultType::CitizenBusy;  // otherwise another device's errand
  const auto* errand = turn.ProtoDB.GetDataByTypeAndId<ProtoCitizenAction>(ActionId);
  if (!errand) return TransactionResultType::UnknownProtoDataID;
  if (citizen->Id.value_or("") != errand->CitizenId || LevelPosition(*errand, citizen->Level) < 0) {
    return TransactionResultType::InvalidCitizen;
  }
  turn.Checkpoint();

  const auto action = std::make_shared<CitizenActionData>();
  action->ActionNumber = blob.CitizenActionNumber++;
  action->Id = ActionId;
  action->Number = Number;
  action->Level = citizen->Level;
  action->Tile = Tile;
  action->EndTime = Timestamp.plusSeconds(errand->Duration);
  blob.CitizenActions.Add(action);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(ExecuteCitizenAction, field<&T::ActionId>("ActionId").wire(3), field<&T::Number>("Number").wire(4),
           field<&T::Tile>("Tile").wire(5));
