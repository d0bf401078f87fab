/*
 * Drives the city's agents, traffic and earnings from one call per frame. `Update` first does the
 * work that goes on even during a pause, then splits the frame's time into small steps. Each step
 * moves the agents, removes those with no events left, and then advances traffic and earnings.
 * After a reset or `Resume`, it first runs 30 unpaid seconds, so that the city does not start out
 * empty.
 */
#include "game/city/agents/city_sim.h"

#include "base/tasks/clock.h"
#include "engine/scene/frame_time.h"
#include "game/city/agents/building_action.h"

namespace game {

static constexpr float kStepSeconds = 1 / 60.0f, kUnseenSeconds = 30;

CitySim::CitySim(const CitySession& session, GameboardModel& board, RoutingSystem& routing, const CitySimFast& rates,
                 std::unique_ptr<ITrafficSystem> traffic)
    : AgentContext(session, board, routing, std::move(traffic)), Rates(rates), Heroes(*this), Walkers(*this) {
  Heroes.Reset();
}

CitySim::~CitySim() = default;

void CitySim::Reset() {
  // Listeners must hear of each agent while it is still alive and listed.
  for (const AgentPtr& agent : agents_) OnAgentGone.raise(*agent);
  // `Reset` may be called during a step, so the agents are only destroyed later.
  removedAgents_.insert(removedAgents_.end(), agents_.begin(), agents_.end());
  actions_.clear();
  Trips.Reset();
  forgetAgents();
  Heroes.Reset();
  addsUnseenTime_ = true;
}

void CitySim::Update(float seconds) {
  removedAgents_.clear();
  if (!Board.City()) return;
  if (std::exchange(searchesRoutesEarly_, false)) searchDeliveryRoutes();
  Trips.BuildPendingTrips();
  Heroes.Update();
  Taxis.Update(*this);
  // Leaves `addsUnseenTime_` set, so the catch-up happens once the pause is over.
  if (paused_.held()) return;
  // Counts real time before the catch-up, whose 30 seconds must not pass for paid time.
  Earnings.CountRunning(engine::frameTime().realDelta);
  if (std::exchange(addsUnseenTime_, false)) {
    const base::Hold unpaid = Earnings.SkipEarnings();
    const base::Hold searches = Trips.Routing.SearchAtOnce();  // cars must not wait for a frame to learn their way
    run(kUnseenSeconds);
  }
  run(seconds);
}

void CitySim::run(float seconds) {
  // The last step takes what remains: 0.04 seconds become two steps of 1/60 and one of about
  // 0.0067.
  for (; seconds > 0; seconds -= kStepSeconds) step(std::min(seconds, kStepSeconds));
}

void CitySim::step(float seconds) {
  Trips.Timeline.Update(seconds);
  const std::weak_ptr cityToken = Trips.CityToken();
  // Uses an index and reads the size each time, as an update may change the list.
  for (size_t i = 0; i < agents_.size(); ++i) {
    agents_[i]->Update(seconds);
    if (cityToken.expired()) return;  // another city was loaded
  }
  // Goes backwards, so that erasing an agent moves only those already checked.
  for (size_t i = agents_.size(); i-- > 0;) {
    if (agents_[i]->Timeline.HasEvents()) continue;
    // Keeps the agent alive until the listeners of `OnAgentGone` have returned.
    const AgentPtr agent = std::move(agents_[i]);
    agents_.erase(agents_.begin() + static_cast<std::ptrdiff_t>(i));
    Traffic.Remove(*agent);
    OnAgentGone.raise(*agent);
  }
  Traffic.Update(seconds);
  Earnings.Update(seconds);
}

CitySim::AgentPtr CitySim::FindAgentByHomeCoord(int32_t tileIndex) const {
  const int32_t origin = OriginOf(tileIndex);
  const auto found =
      std::ranges::find_if(agents_, [&](const AgentPtr& agent) { return OriginOf(agent->HomeCoord()) == origin; });
  return found == agents_.end() ? nullptr : *found;
}

// ---- buildings ----

void CitySim::Start(TileCoordinates tile, bool sendsAtOnce) {
  // Also serves as a restart: the old action and its cars are dropped first, and a tile without a
  // building gets no new action.
  actions_.erase(tile.index);
  forgetCarsOf(tile.index);
  if (Board.Get(tile)) actions_[tile.index] = BuildingAction::Start(*this, tile.index, sendsAtOnce);
  Heroes.CheckSoon();
  Taxis.CheckSoon();
}

// Cars that still wait to leave this building would wait for ever.
void CitySim::Clear(TileCoordinates tile) {
  // `tile` must be the building's origin, since `comesFrom` compares its index with the origin of
  // each car's home.
  actions_.erase(tile.index);
  forgetCarsOf(tile.index);
  for (const auto& entity : Traffic.Waiting()) {
    if (!comesFrom(*entity, tile.index)) continue;
    Traffic.Remove(*entity);
    static_cast<Agent&>(*entity).Abandon();
  }
}

// The city earns nothing during a pause. A long one is an absence like any other; `CityEarnings` adds a short one to
// the next absence.
void CitySim::onPauseChanged(bool isPaused) {
  if (isPaused) {
    // Takes the clock's time, because simulated time stands still during the pause.
    pausedAt_ = base::utcNow();
    Earnings.CollectAccumulatedGold();
  } else if (base::utcNow() - pausedAt_ > GameboardModel::OfflineCollectMinimumDuration &&
             !Board.AreOfflineEarningsWaiting()) {
    Board.BankGoldOffline();
  }
}

bool CitySim::comesFrom(const ITrafficEntity& entity, int32_t origin) const {
  const auto* agent = dynamic_cast<const Agent*>(&entity);
  return agent && agent->Kind() == AgentKind::Car && OriginOf(agent->HomeCoord()) == origin;
}

bool CitySim::AnyWaiting(int32_t tileIndex) const {
  const int32_t origin = OriginOf(tileIndex);
  // Covers both stages before departure: the search for a route, then the wait for a free road.
  return Trips.IsPlanningFrom(origin) ||
         Traffic.AnyWaiting([&](const ITrafficEntity& entity) { return comesFrom(entity, origin); });
}

void CitySim::searchDeliveryRoutes() {
  // A set, so that a customer shared by several sources is searched only once.
  TileSet tiles;
  for (const int32_t source : Board.carSources) {
    const auto& routing = Board.BuildingAt(TileCoordinates(source)).RoutingData;
    if (!routing) continue;
    tiles.add(source);
    for (const int32_t customer : Board.GetDeliveryTargets(routing->TargetTag)) tiles.add(customer);
  }
  for (const int32_t tileIndex : tiles) Trips.Routing.FindAllRoutes(tileIndex);
}

}  // namespace game
