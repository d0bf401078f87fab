/*
 * Keeps the number of moving trucks in proportion to the city's cars. `CheckSoon` sets a flag, and
 * the next `Update` spawns what is missing. A truck counts as queued from its request for a trip
 * until it sets out or gives up, so it is not ordered twice.
 */
#include "game/city/agents/taxi_fleet.h"

#include "game/city/agents/agent_context.h"
#include "game/city/agents/car.h"

namespace game {

namespace {
constexpr int32_t kAllTargetTags = (1 << 24) - 1, kTaxiStops = 6;
constexpr float kTaxiPauseSeconds = 1;
}  // namespace

void TaxiFleet::Reset() {
  // Planned trips must be dropped too: a late `OnGaveUp` would take the count below 0.
  drivingCount_ = queuedCount_ = 0;
  checksSoon_ = false;
}

void TaxiFleet::Update(AgentContext& context) {
  // The flag is cleared even while taxis are not enabled.
  if (!std::exchange(checksSoon_, false) || !context.Board.AreCarTaxisEnabled()) return;
  // Rounds to the nearest: 4 cars want 17 / 18 = 0 trucks, 5 want 19 / 18 = 1.
  for (int32_t missing = WantedFor(context.TotalCars()) - Count(); missing > 0; --missing) spawn(context);
}

void TaxiFleet::spawn(AgentContext& context) {
  std::vector<int32_t> places = context.Board.GetDeliveryTargets(kAllTargetTags).items();
  if (places.empty()) return;
  const auto it = places.begin() + context.Random(static_cast<int32_t>(places.size()));
  const int32_t home = *it;
  // The start must not be one of its own stops.
  places.erase(it);
  context.Trips.TryFromEachTile(home, [&](int32_t start) {
    const RouteMapPtr routes = context.Trips.Routing.FindAllRoutes(start);
    if (!routes) return false;
    const std::vector<int32_t> reachable =
        context.Trips.Routing.FindValidTargets(start, places, [&](int32_t, int32_t target, const TileData&) {
          return routes->contains(target) && context.Trips.Routing.FindAllRoutes(target) != nullptr;
        });
    std::vector<int32_t> stops;  // may repeat
    for (int32_t i = 0; i < kTaxiStops; ++i) {
      if (const RoutingCoord* target =
              RoutingSystem::SelectTarget(*routes, reachable, context.Random(RoutingSystem::kRandomRange)))
        stops.push_back(target->coord);
    }
    if (stops.empty()) return false;
    // Counted before `BuildTrip`, which may call `OnGaveUp` at once.
    ++queuedCount_;
    context.Trips.BuildTrip(
        {start, std::move(stops), RoutingType::ADJACENT, kTaxiPauseSeconds}, context.Trips.CityToken(),
        [&context](Route route) { Car::Send(context, Car::Purpose::TAXI, std::move(route)); }, [this] { OnGaveUp(); });
    return true;
  });
}

}  // namespace game
