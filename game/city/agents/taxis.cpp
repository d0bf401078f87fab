/*
 * Sends moving trucks on round trips between random buildings, as many as the number of cars calls
 * for. `Update` acts only after `CheckSoon` and compares the wanted number with those driving or
 * queued. `spawn` picks a start and up to six stops, then leaves the rest to the planner, which
 * reports back through callbacks.
 */
#include "game/city/agents/taxis.h"

#include "game/city/agents/agent_context.h"
#include "game/city/agents/car.h"
#include "game/city/agents/trip_planner.h"

namespace game {

namespace {
// Sets the lowest 24 bits, to ask for targets of all these tags at once.
constexpr int32_t kAllTargetTags = (1 << 24) - 1, kTaxiStops = 6;
constexpr float kTaxiPauseSeconds = 1;
}  // namespace

void Taxis::Reset() {
  drivingCount_ = queuedCount_ = 0;
  checksSoon_ = false;
}

void Taxis::Update(AgentContext& context, TripPlanner& planner) {
  if (!std::exchange(checksSoon_, false) || !context.Board.AreCarTaxisEnabled()) return;
  // The number is worked out once, so a truck that finds no route is not tried again before the
  // next check.
  for (int32_t missing = WantedFor(context.TotalCars()) - Count(); missing > 0; --missing) spawn(context, planner);
}

void Taxis::spawn(AgentContext& context, TripPlanner& planner) {
  std::vector<int32_t> places = context.Board.GetDeliveryTargets(kAllTargetTags).items();
  if (places.empty()) return;
  const auto it = places.begin() + planner.Random(static_cast<int32_t>(places.size()));
  const int32_t home = *it;
  places.erase(it);
  planner.TryFromEachTile(home, [&](int32_t start) {
    const RouteMapPtr routes = planner.Routing.FindAllRoutes(start);
    if (!routes) return false;
    const std::vector<int32_t> open =
        planner.Routing.FindValidTargets(start, places, [&](int32_t, int32_t target, const TileData&) {
          // Also requires that the routes from the target are known already.
          return routes->contains(target) && planner.Routing.FindAllRoutes(target) != nullptr;
        });
    std::vector<int32_t> stops;  // may repeat
    for (int32_t i = 0; i < kTaxiStops; ++i) {
      // Each draw uses the full list, so near places may come up several times.
      if (const RoutingCoord* target =
              RoutingSystem::SelectTarget(*routes, open, planner.Random(RoutingSystem::kRandomRange)))
        stops.push_back(target->coord);
    }
    // False makes the planner try the building's next tile.
    if (stops.empty()) return false;
    ++queuedCount_;
    planner.BuildTrip(
        {start, std::move(stops), RoutingType::ADJACENT, kTaxiPauseSeconds}, planner.CityToken(),
        [&context](Route route) { Car::Send(context, Car::Purpose::TAXI, std::move(route)); }, [this] { OnGaveUp(); });
    return true;
  });
}

}  // namespace game
