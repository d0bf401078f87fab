/*
 * Adds a lesson id that ProtoDB knows to CompletedFTUEs, and answers plain Success instead of Done
 * if Add returns false.
 */
#include "game/transactions/actions/complete_ftue.h"

#include "game/data/records/tutorial.h"
#include "game/transactions/actions/turn.h"

namespace game {

Outcome CompleteFTUE::Process(Turn& turn) {
  if (!turn.ProtoDB.GetDataByTypeAndId<ProtoFTUE>(Id)) return {TransactionResultType::UnknownProtoDataID, Id};
  turn.Checkpoint();
  return turn.Blob.CompletedFTUEs.Add(Id) ? turn.Done() : TransactionResultType::Success;
}

}  // namespace game

CITY_TABLE(CompleteFTUE, field<&T::Id>("Id").wire(1));
