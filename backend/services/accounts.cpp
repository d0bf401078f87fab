/*
 * Creates the accounts service with the highest player id in use, so Players must be in the
 * backend before it.
 */
#include "backend/players/accounts.h"

#include "backend/front/backend.h"
#include "backend/game/neighbours.h"
#include "backend/players/players.h"

namespace backend {

std::unique_ptr<Service> makeAccounts(Backend& backend) {
  sdk::Pid lastKnown;
  for (const sdk::Pid player : backend.find<Players>()->all()) {
    // Neighbours have ids from kFirstNeighbourId on; counting one would lift lastKnown into their
    // range.
    if (player.Value() < kFirstNeighbourId) lastKnown = std::max(lastKnown, player);
  }
  return std::make_unique<Accounts>(backend.options().folder, lastKnown, backend.options().restored);
}

}  // namespace backend
