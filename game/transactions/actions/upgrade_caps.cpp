/*
 * Raises the player's `MaxCaps` flag by one. The city only has to exist; the flag belongs to the
 * whole save.
 */
#include "game/transactions/actions/upgrade_caps.h"

#include "game/transactions/actions/turn.h"

namespace game {

Outcome UpgradeCaps::Process(Turn& turn) {
  if (!turn.City(CityId)) return TransactionResultType::UnknownCity;
  auto& flags = turn.Blob.Flags;
  if (turn.RecordOrCheckLate(std::to_string(flags.Items().valueOr("MaxCaps", 0))))
    return TransactionResultType::Success;
  turn.Checkpoint();
  // A missing flag counts as 0, so the first upgrade stores 1.
  flags.Set("MaxCaps", flags.Items().valueOr("MaxCaps", 0) + 1);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(UpgradeCaps, field<&T::CityId>("CityId").wire(1));
