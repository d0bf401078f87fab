#include "game/city/agents/city_sim.h"

#include <cmath>

#include "game/city/agents/building_action.h"
#include "game/city/board/footprint.h"
#include "game/transactions/processor/detached.h"

namespace game {

namespace {
constexpr float kStepSeconds = 1 / 60.0f, kUnseenSeconds = 30;

int32_t countOf(const std::unordered_map<int32_t, int32_t>& counts, int32_t tileIndex) {
  const auto found = counts.find(tileIndex);
  return found == counts.end() ? 0 : found->second;
}
void decrement(std::unordered_map<int32_t, int32_t>& counts, int32_t tileIndex) {
  const auto found = counts.find(tileIndex);
  if (found != counts.end() && --found->second <= 0) counts.erase(found);
}
}  // namespace

CitySim::CitySim(const CitySession& session, GameboardModel& board, RoutingSystem& routing, const CitySimFast& rates,
                 std::unique_ptr<ITrafficSystem> traffic)
    : traffic_(std::move(traffic)),
      Session(session),
      Board(board),
      Routing(routing),
      Rates(rates),
      Earnings(session, board, [this](int32_t range) { return Random(range); }),
      Heroes(*this),
      Taxis(*this),
      Walkers(*this) {
  Heroes.Reset();
}

CitySim::~CitySim() = default;

void CitySim::Reset() {
  for (const AgentPtr& agent : agents_) OnAgentGone.raise(*agent);
  // `Reset` may be called during a step, so the agents are only destroyed later.
  removedAgents_.insert(removedAgents_.end(), agents_.begin(), agents_.end());
  agents_.clear();
  Traffic.Reset();
  actions_.clear();
  guests_.clear();
  activeCars_.clear();
  pendingTrips_.clear();
  totalCars_ = 0;
  Timeline.Reset();
  Earnings.Reset();
  Taxis.Reset();
  Heroes.Reset();
  cityToken_ = std::make_shared<int>();
  addsUnseenTime_ = true;
}

void CitySim::Update(float seconds) {
  removedAgents_.clear();
  if (!Board.City()) return;
  if (std::exchange(searchesRoutesEarly_, false)) searchDeliveryRoutes();
  buildPendingTrips();
  Heroes.Update();
  Taxis.Update();
  if (paused_.held()) return;
  if (std::exchange(addsUnseenTime_, false)) seconds += kUnseenSeconds;
  for (; seconds > 0; seconds -= kStepSeconds) step(std::min(seconds, kStepSeconds));
}

void CitySim::step(float seconds) {
  Timeline.Update(seconds);
  const std::weak_ptr city = cityToken_;
  for (size_t i = 0; i < agents_.size(); ++i) {
    agents_[i]->Update(seconds);
    if (city.expired()) return;  // another city was loaded
  }
  for (size_t i = agents_.size(); i-- > 0;) {
    if (agents_[i]->Timeline.HasEvents()) continue;
    const AgentPtr agent = std::move(agents_[i]);
    agents_.erase(agents_.begin() + static_cast<std::ptrdiff_t>(i));
    Traffic.Remove(*agent);
    OnAgentGone.raise(*agent);
  }
  Traffic.Update(seconds);
  Earnings.Update(seconds);
}

void CitySim::AddAgent(AgentPtr agent) {
  Agent& added = *agents_.emplace_back(std::move(agent));
  Taxis.CheckSoon();
  OnAgentCreated.raise(added);
}

CitySim::AgentPtr CitySim::FindAgentByHomeCoord(int32_t tileIndex) const {
  const int32_t origin = OriginOf(tileIndex);
  const auto found =
      std::ranges::find_if(agents_, [&](const AgentPtr& agent) { return OriginOf(agent->HomeCoord()) == origin; });
  return found == agents_.end() ? nullptr : *found;
}

TileCoordinates CitySim::TileUnder(const Agent& agent) { return game::TileUnder(agent.Sample().position); }

// ---- buildings ----

void CitySim::Start(TileCoordinates tile, bool sendsAtOnce) {
  actions_.erase(tile.index);
  activeCars_.erase(tile.index);
  if (Board.Get(tile)) actions_[tile.index] = BuildingAction::Start(*this, tile.index, sendsAtOnce);
  Heroes.CheckSoon();
  Taxis.CheckSoon();
}

// Cars that still wait to leave this building would wait for ever.
void CitySim::Clear(TileCoordinates tile) {
  actions_.erase(tile.index);
  activeCars_.erase(tile.index);
  for (const auto& entity : Traffic.Waiting()) {
    if (!comesFrom(*entity, tile.index)) continue;
    Traffic.Remove(*entity);
    static_cast<Agent&>(*entity).Abandon();
  }
}

bool CitySim::comesFrom(const ITrafficEntity& entity, int32_t origin) const {
  const auto* agent = dynamic_cast<const Agent*>(&entity);
  return agent && agent->Kind() == AgentKind::Car && OriginOf(agent->HomeCoord()) == origin;
}

bool CitySim::AnyWaiting(int32_t tileIndex) const {
  const int32_t origin = OriginOf(tileIndex);
  return std::ranges::any_of(pendingTrips_, [&](const PendingTrip& trip) { return trip.origin == origin; }) ||
         Traffic.AnyWaiting([&](const ITrafficEntity& entity) { return comesFrom(entity, origin); });
}

void CitySim::searchDeliveryRoutes() {
  TileSet tiles;
  for (const int32_t source : Board.carSources) {
    const TilePtr tileData = Board.Get(source);
    const auto& routing = ProtoBuilding::Find(Session.ProtoDB, tileData ? tileData->Id.value_or("") : "").RoutingData;
    if (!routing) continue;
    tiles.add(source);
    for (const int32_t customer : Board.GetDeliveryTargets(routing->TargetTag)) tiles.add(customer);
  }
  for (const int32_t tileIndex : tiles) Routing.FindAllRoutes(tileIndex);
}

// ---- trip planning ----

void CitySim::BuildTrip(RouteBuilder::Request request, std::weak_ptr<const void> owner,
                        std::function<void(Route)> found, std::function<void()> gaveUp) {
  PendingTrip trip{OriginOf(request.home), RouteBuilder(std::move(request)), std::move(owner), std::move(found),
                   std::move(gaveUp)};
  if (!tryToBuild(trip)) pendingTrips_.push_back(std::move(trip));
}

bool CitySim::tryToBuild(PendingTrip& trip) {
  if (trip.owner.expired()) return true;
  const auto state = trip.builder.Build(Routing, [this](int32_t range) { return Random(range); });
  if (state == RouteBuilder::State::Waiting) return false;
  if (state == RouteBuilder::State::Finished)
    trip.found(std::move(trip.builder.Route));
  else if (trip.gaveUp)
    trip.gaveUp();
  return true;
}

void CitySim::buildPendingTrips() {
  for (auto trip = pendingTrips_.begin(); trip != pendingTrips_.end();)
    trip = tryToBuild(*trip) ? pendingTrips_.erase(trip) : ++trip;
}

void CitySim::TryFromEachTile(int32_t tileIndex, const std::function<bool(int32_t)>& serves) {
  const TileCoordinates origin(OriginOf(tileIndex));
  const TilePtr tileData = Board.Get(origin);
  if (!tileData) return;
  const Footprint ground(ProtoBuilding::Find(Session.ProtoDB, tileData->Id.value_or("")), tileData->Rotation);
  const int32_t first = Random(ground.size());
  for (int32_t i = 0; i < ground.size(); ++i) {
    if (serves((origin + ground.TileAt((first + i) % ground.size())).index)) return;
  }
}

void CitySim::Commit(std::shared_ptr<Transaction> action) const {
  if (!Board.IsVisiting()) CommitDetached(Session.Processor, std::move(action));
}

// Averages many random numbers, so most results are close to the middle.
float CitySim::GetDelay(float secondsPerTask) {
  float sum = 0.001f;
  for (int32_t i = 0; i < 16; ++i) sum += static_cast<float>(Random(1000)) / 500;
  return secondsPerTask * sum / 16;
}

// ---- counts ----

int32_t CitySim::ActiveCars(int32_t tileIndex) const { return countOf(activeCars_, tileIndex); }
int32_t CitySim::Guests(int32_t tileIndex) const { return countOf(guests_, tileIndex); }

bool CitySim::BuildingHasCar(int32_t tileIndex) const {
  const int32_t origin = OriginOf(tileIndex);
  const TilePtr tileData = Board.Get(origin);
  return tileData && ActiveCars(origin) < ProtoBuilding::Find(Session.ProtoDB, tileData->Id.value_or("")).NumCars;
}

void CitySim::UseCar(int32_t tileIndex) {
  ++activeCars_[tileIndex];
  ++totalCars_;
}
void CitySim::ReturnCar(int32_t tileIndex) {
  decrement(activeCars_, tileIndex);
  --totalCars_;
}
void CitySim::UseWaypoint(int32_t tileIndex) { ++guests_[tileIndex]; }
void CitySim::ReturnWaypoint(int32_t tileIndex) { decrement(guests_, tileIndex); }

}  // namespace game
