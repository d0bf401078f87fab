/*
 * Sets a milestone's flag to 1 the first time, and answers a repetition with a code of its own.
 */
#include "game/transactions/actions/add_milestone_stat_flag.h"

#include "game/transactions/actions/turn.h"

namespace game {

Outcome AddMilestoneStatFlag::Process(Turn& turn) {
  turn.Checkpoint();
  if (FlagId.empty()) return TransactionResultType::InvalidMilestoneFlagId;
  const bool isReached = turn.Blob.GetFlag(FlagId) != 0;
  // Has to precede the test below: a flag that was set elsewhere in the meantime is then a
  // success, not `MilestoneFlagIdAlreadyExists`.
  if (turn.RecordOrCheckLate(isReached ? "reached" : "")) return TransactionResultType::Success;
  if (isReached) {
    turn.Operation.OperationLog().Warn("MilestoneStat Id already present in blob.Flags.  Did not update blob.");
    return TransactionResultType::MilestoneFlagIdAlreadyExists;
  }
  turn.Blob.Flags.Set(FlagId, 1);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(AddMilestoneStatFlag, field<&T::FlagId>("FlagId").wire(1));
