/*
 * Settles a claim on a granted chest and leaves the checks, the roll and the grants to
 * ChestTransactionHelper.
 */
#include "game/transactions/actions/chest_claim.h"

#include "game/transactions/actions/chests.h"
#include "game/transactions/actions/turn.h"

namespace game {

Outcome ChestClaim::Process(Turn& turn) {
  // A late claim ends here as a success that grants nothing.
  if (turn.RecordOrCheckLate(turn.Blob.GrantedChests.Contains(ChestId) ? "granted" : ""))
    return TransactionResultType::Success;
  return ChestTransactionHelper::ValidateAndGrantChest(turn, ChestId, Timestamp);
}

}  // namespace game

CITY_TABLE(ChestClaim, field<&T::ChestId>("ChestId").wire(1));
