/*
 * Plans round trips leg by leg and calls back when they are ready. `BuildTrip` tries at once and
 * keeps the trip in `pendingTrips_` if a search for routes is still running; `buildPendingTrips`
 * tries those again. A trip keeps its finished legs while it waits, so planning goes on where it
 * stopped.
 */
#include "game/city/agents/trip_planner.h"

#include "game/city/board/board_tiles.h"
#include "game/city/board/footprint.h"

namespace game {

static constexpr int32_t kTargetRandomRange = 4096;

void TripPlanner::BuildTrip(Request request, std::weak_ptr<const void> owner, std::function<void(Route)> found,
                            std::function<void()> gaveUp) {
  // The members are set in order, so `request.home` is read before `request` is moved.
  PendingTrip trip{board_.GetOriginTile(TileCoordinates(request.home)).index, std::move(request), std::move(owner),
                   std::move(found), std::move(gaveUp)};
  if (!tryToBuild(trip)) pendingTrips_.push_back(std::move(trip));
}

bool TripPlanner::tryToBuild(PendingTrip& trip) {
  // True means done: the trip is dropped and neither callback runs.
  if (trip.owner.expired()) return true;
  const State state = addLegs(trip);
  if (state == State::Waiting) return false;
  if (state == State::Finished)
    trip.found(std::move(trip.route));
  else if (trip.gaveUp)
    trip.gaveUp();
  return true;
}

TripPlanner::State TripPlanner::addLegs(PendingTrip& trip) {
  Request& request = trip.request;
  game::Route& route = trip.route;
  const auto append = [&route](const std::vector<TileCoordinates>& leg) {
    route.data.insert(route.data.end(), leg.begin(), leg.end());
  };
  while (true) {
    const RouteMapPtr routes = Routing.FindAllRoutes(trip.current);
    if (!routes) return State::Waiting;
    const RoutingCoord* target = RoutingSystem::SelectTarget(*routes, request.targets, Random(kTargetRandomRange));
    if (!target) {
      // Targets out of reach are given up silently once at least one other has been visited.
      if (route.waypoints.empty()) return State::NoWay;
      // Without a route home the trip ends at the last target.
      if (const RoutingCoord* home = routes->find(request.home)) append(home->Walk());
      return route.data.size() > 1 ? State::Finished : State::NoWay;
    }
    // The last tile begins the next leg. If the trip only goes beside the target, leave out one more.
    std::vector<TileCoordinates> leg = target->Walk();
    // For a leg a b c T, `ENTER` adds a b c and goes on from T; otherwise it adds a b and goes on
    // from c.
    leg.resize(leg.size() - (request.type == RoutingType::ENTER ? 0 : 1));
    trip.current = leg.back().index;
    leg.pop_back();
    append(leg);
    // Points to the tile that the next leg will add first, 3 or 2 in this example.
    const auto index = static_cast<int32_t>(route.data.size());
    route.waypoints.push_back({index, target->coord});
    if (request.pauseSeconds >= 0) route.stops.push_back({index, request.pauseSeconds});
    // Removes one entry only, so a target listed twice is visited twice.
    request.targets.erase(std::ranges::find(request.targets, target->coord));
  }
}

void TripPlanner::buildPendingTrips() {
  // A callback may add trips meanwhile: a list keeps its iterators valid, and the new ones are
  // reached in this pass.
  for (auto trip = pendingTrips_.begin(); trip != pendingTrips_.end();)
    trip = tryToBuild(*trip) ? pendingTrips_.erase(trip) : ++trip;
}

void TripPlanner::forgetTrips() {
  pendingTrips_.clear();
  Timeline.Reset();
  // The old token expires, and with it the trips that it owned. Their callbacks are not called.
  cityToken_ = std::make_shared<int>();
}

bool TripPlanner::isPlanningFrom(int32_t origin) const {
  return std::ranges::any_of(pendingTrips_, [&](const PendingTrip& trip) { return trip.origin == origin; });
}

void TripPlanner::TryFromEachTile(int32_t tileIndex, const std::function<bool(int32_t)>& serves) {
  const TileCoordinates origin = board_.GetOriginTile(TileCoordinates(tileIndex));
  const TilePtr tileData = board_.Get(origin);
  if (!tileData) return;
  const Footprint ground(tileData->Building(db_), tileData->Rotation);
  // With 4 tiles and a first of 3, the order is 3, 0, 1, 2.
  const int32_t first = Random(ground.size());
  for (int32_t i = 0; i < ground.size(); ++i) {
    if (serves((origin + ground.OffsetAt((first + i) % ground.size())).index)) return;
  }
}

// Averages many random numbers, so most results are close to the middle.
float TripPlanner::GetDelay(float secondsPerTask) {
  float sum = 0.001f;
  // Each number is from 0 to 1.998, about 1 on average. The small start value keeps the sum above
  // 0.
  for (int32_t i = 0; i < 16; ++i) sum += static_cast<float>(Random(1000)) / 500;
  return secondsPerTask * sum / 16;
}

}  // namespace game
