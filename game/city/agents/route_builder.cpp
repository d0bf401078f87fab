#include "game/city/agents/route_builder.h"

namespace game {

static constexpr int32_t kTargetRandomRange = 4096;

RouteBuilder::State RouteBuilder::Build(RoutingSystem& routing, const Random& random) {
  while (true) {
    const RouteMapPtr routes = routing.FindAllRoutes(current_);
    if (!routes) return State::Waiting;
    const RoutingCoord* target = RoutingSystem::SelectTarget(*routes, request_.targets, random(kTargetRandomRange));
    if (!target) {
      if (Route.waypoints.empty()) return State::NoWay;
      // Without a route home the trip ends at the last target.
      if (const RoutingCoord* home = routes->find(request_.home)) append(home->Walk());
      return Route.data.size() > 1 ? State::Finished : State::NoWay;
    }
    // The last tile begins the next leg. If the trip only goes beside the target, leave out one more.
    std::vector<TileCoordinates> leg = target->Walk();
    leg.resize(leg.size() - (request_.type == RoutingType::ENTER ? 0 : 1));
    current_ = leg.back().index;
    leg.pop_back();
    append(leg);
    const auto index = static_cast<int32_t>(Route.data.size());
    Route.waypoints.push_back({index, target->coord});
    if (request_.pauseSeconds >= 0) Route.stops.push_back({index, request_.pauseSeconds});
    request_.targets.erase(std::ranges::find(request_.targets, target->coord));
  }
}

void RouteBuilder::append(const std::vector<TileCoordinates>& leg) {
  Route.data.insert(Route.data.end(), leg.begin(), leg.end());
}

}  // namespace game
