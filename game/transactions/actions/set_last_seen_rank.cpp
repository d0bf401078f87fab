/*
 * Stores the rank seen in one contest, unless the save now holds another rank there than the one
 * the device found.
 */
#include "game/transactions/actions/set_last_seen_rank.h"

#include "game/transactions/actions/turn.h"

namespace game {

Outcome SetLastSeenRank::Process(Turn& turn) {
  if (turn.RecordOrCheckLate(std::to_string(turn.Blob.LastSeenRank[ContestNum]))) return TransactionResultType::Success;
  turn.Checkpoint();
  turn.Blob.LastSeenRank.Set(ContestNum, Place);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(SetLastSeenRank, field<&T::ContestNum>("ContestNum").wire(3), field<&T::Place>("Place").wire(4));
