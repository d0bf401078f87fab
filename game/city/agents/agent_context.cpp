/*
 * Keeps the counts that decide whether another car may leave or another guest is welcome, and
 * passes on new agents and transactions. A count that falls to zero loses its map entry, since a
 * missing key reads as 0.
 */
#include "game/city/agents/agent_context.h"

#include "game/data/records/building.h"
#include "game/transactions/processor/detached.h"

namespace game {

static void decrement(base::OrderedMap<int32_t, int32_t>& counts, int32_t tileIndex) {
  int32_t* count = counts.find(tileIndex);
  if (count && --*count <= 0) counts.remove(tileIndex);
}

void AgentContext::AddAgent(AgentPtr agent) {
  Agent& added = *agents_.emplace_back(std::move(agent));
  Taxis.CheckSoon();
  OnAgentCreated.raise(added);
}

void AgentContext::forgetAgents() {
  agents_.clear();
  Traffic.Reset();
  guests_.clear();
  activeCars_.clear();
  totalCars_ = 0;
  Earnings.Reset();
  Taxis.Reset();
}

bool AgentContext::BuildingHasCar(int32_t tileIndex) const {
  // The counts are kept under a building's first tile, so any of its tiles is converted first.
  const int32_t origin = OriginOf(tileIndex);
  const TilePtr tileData = Board.Get(origin);
  return tileData && ActiveCars(origin) < tileData->Building(Session.ProtoDB).NumCars;
}

void AgentContext::UseCar(int32_t tileIndex) {
  ++activeCars_[tileIndex];
  ++totalCars_;
}
void AgentContext::ReturnCar(int32_t tileIndex) {
  decrement(activeCars_, tileIndex);
  --totalCars_;
}
void AgentContext::ReturnWaypoint(int32_t tileIndex) { decrement(guests_, tileIndex); }

void AgentContext::Commit(std::shared_ptr<Transaction> action) const {
  // During a visit the action is dropped, and the caller is not told.
  if (!Board.IsVisiting()) CommitDetached(Session.Processor, std::move(action));
}

}  // namespace game
