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
    std::vector<TileCoordinates> way = target->Walk();
    way.resize(way.size() - (request_.type == RoutingType::ENTER ? 0 : 1));
    current_ = way.back().index;
    way.pop_back();
    append(way);
    const auto place = static_cast<int32_t>(Route.data.size());
    Route.waypoints.push_back({place, target->coord});
    if (request_.pauseSeconds >= 0) Route.stops.push_back({place, request_.pauseSeconds});
    request_.targets.erase(std::ranges::find(request_.targets, target->coord));
  }
}

void RouteBuilder::append(const std::vector<TileCoordinates>& way) {
  Route.data.insert(Route.data.end(), way.begin(), way.end());
}

}  // namespace game
