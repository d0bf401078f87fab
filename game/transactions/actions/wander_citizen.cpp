/*
 * Moves one citizen to the end of the save's list, found by the sent index or else by number.
 */
#include "game/transactions/actions/wander_citizen.h"

#include "game/transactions/actions/turn.h"

namespace game {

Outcome WanderCitizen::Process(Turn& turn) {
  turn.Checkpoint();
  auto& citizens = turn.Blob.Citizens;
  const auto isWanted = [&](int32_t index) { return citizens[index] && citizens[index]->Number == Number; };
  int32_t index = Index;
  // The list may have changed since sending, so the index is a mere hint.
  if (index < 0 || index >= citizens.Count() || !isWanted(index)) {
    for (index = 0; index < citizens.Count() && !isWanted(index);) ++index;
  }
  // A citizen who is gone is no error.
  if (index == citizens.Count()) return TransactionResultType::Success;
  citizens.Add(citizens[index]);  // first, or the city would lose the citizen's score for a moment
  citizens.RemoveAt(index);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(WanderCitizen, field<&T::Number>("Number").wire(3), field<&T::Index>("Index").wire(4));
