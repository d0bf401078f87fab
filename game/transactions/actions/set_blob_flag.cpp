/*
 * Writes one flag into the save, unless the recorded old value shows that the flag has changed
 * since the device ran the action.
 */
#include "game/transactions/actions/set_blob_flag.h"

#include "game/transactions/actions/turn.h"

namespace game {

Outcome SetBlobFlag::Process(Turn& turn) {
  if (turn.RecordOrCheckLate(std::to_string(turn.Blob.GetFlag(Name)))) return TransactionResultType::Success;
  turn.Checkpoint();
  turn.Blob.SetFlag(Name, Value);
  return TransactionResultType::Success;
}

}  // namespace game

CITY_TABLE(SetBlobFlag, field<&T::Name>("Name").wire(3), field<&T::Value>("Value").wire(4));
