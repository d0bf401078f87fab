#include "game/transactions/actions/set_blob_flag.h"

#include "game/transactions/actions/turn.h"

namespace game {

Outcome SetBlobFlag::Process(Turn& turn) {
  turn.checkpoint();
  turn.blob.SetFlag(Name, Value);
  return TransactionResultType::Success;
}

}  // namespace game

CITY_TABLE(SetBlobFlag, field<&T::Name>("Name").wire(3), field<&T::Value>("Value").wire(4));
