#include "game/transactions/actions/wander_citizen.h"

#include "game/transactions/actions/turn.h"

namespace game {

Outcome WanderCitizen::Process(Turn& turn) {
  turn.Checkpoint();
  auto& citizens = turn.Blob.Citizens;
  const auto isWanted = [&](int32_t at) { return citizens[at] && citizens[at]->Number == Number; };
  int32_t at = Index;
  if (at < 0 || at >= citizens.Count() || !isWanted(at)) {
    for (at = 0; at < citizens.Count() && !isWanted(at);) ++at;
  }
  if (at == citizens.Count()) return TransactionResultType::Success;
  citizens.Add(citizens[at]);  // first, or the city would lose the citizen's score for a moment
  citizens.RemoveAt(at);
  return turn.Done();
}

}  // namespace game

CITY_TABLE(WanderCitizen, field<&T::Number>("Number").wire(3), field<&T::Index>("Index").wire(4));
