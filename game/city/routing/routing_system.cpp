#include "game/city/routing/routing_system.h"

#include "base/data/random.h"
#include "game/city/routing/road_mask.h"

namespace game {

std::vector<TileCoordinates> RoutingCoord::Walk() const {
  std::vector<TileCoordinates> way;
  for (const RoutingCoord* at = this; at; at = at->parent) way.emplace_back(at->coord);
  std::ranges::reverse(way);
  return way;
}

const RoutingCoord* RouteMap::find(int32_t tile) const {
  const auto found = reached_.find(tile);
  return found == reached_.end() ? nullptr : found->second;
}

// A flood in order of cost: a step to a side costs 1, one over a corner 3. The first to arrive at a tile keeps it.
std::shared_ptr<RouteMap> RoutingSystem::search(int32_t source) const {
  auto map = std::make_shared<RouteMap>();
  const BoardTiles::Tiles* tiles = board_.data();
  if (!tiles || !tiles->ContainsKey(source)) return map;
  std::vector<std::vector<const RoutingCoord*>> byCost(1);
  const auto reach = [&](size_t cost, const RoutingCoord& step) {
    if (byCost.size() <= cost) byCost.resize(cost + 1);
    byCost[cost].push_back(&map->steps_.emplace_back(step));
  };
  const auto isRoad = [&](const TilePtr& tile) { return tile->ZoneType(db_) == ZoneType::ROAD; };
  reach(0, {nullptr, source, 0, -1});

  for (size_t cost = 0; cost < byCost.size(); ++cost) {
    for (size_t i = 0; i < byCost[cost].size(); ++i) {
      const RoutingCoord& at = *byCost[cost][i];
      if (!map->reached_.emplace(at.coord, &at).second) continue;
      const TilePtr& tile = *tiles->TryGetValue(at.coord);
      const bool road = isRoad(tile);
      if (tile->ZoneType(db_) == ZoneType::EMPTY || (!road && at.parent)) continue;
      const int32_t mask = road ? roadMask(board_, db_, TileCoordinates(at.coord)) : 0;

      const int32_t side = base::chance().between(0, 4), corner = base::chance().between(0, 4);
      for (int32_t k = 0; k < 4; ++k) {
        const int32_t direction = (side + k) % 4,
                      next = at.coord + TileCoordinates::CardinalNeighborIndices[static_cast<size_t>(direction)];
        const TilePtr* neighbour = tiles->TryGetValue(next);
        if (!neighbour) continue;
        const bool onRoad = isRoad(*neighbour);
        if (!road && !onRoad) continue;
        if (road && onRoad && isFacing(mask, at.neighborFromParent, roadMask(board_, db_, TileCoordinates(next))))
          continue;
        reach(cost + 1, {&at, next, at.distance + 1, direction});
      }
      for (int32_t k = 0; k < 4; ++k) {
        const int32_t next = at.coord + TileCoordinates::CornerNeighborIndices[static_cast<size_t>((corner + k) % 4)];
        const TilePtr* neighbour = tiles->TryGetValue(next);
        if (neighbour && isRoad(*neighbour) != road) reach(cost + 3, {&at, next, at.distance + 1, -1});
      }
    }
  }
  return map;
}

RouteMapPtr RoutingSystem::Route(int32_t source) {
  RouteMapPtr& held = routes_[source];
  if (!held) held = search(source);
  return held;
}

RouteMapPtr RoutingSystem::FindAllRoutes(int32_t source) {
  if (const auto found = routes_.find(source); found != routes_.end()) return found->second;
  Enqueue(source);
  return nullptr;
}

void RoutingSystem::Enqueue(int32_t source) {
  if (!queued_.add(source)) return;
  queue_.push_back(source);
  if (std::exchange(running_, true)) return;
  loop_ = session_.StartRoutine(loop(this));
}

engine::Routine RoutingSystem::loop(RoutingSystem* self) {
  while (!self->queue_.empty()) {
    const int32_t source = self->queue_.front();
    self->queue_.pop_front();
    self->Route(source);
    self->queued_.remove(source);
    co_yield engine::NextFrame{};
  }
  self->running_ = false;
}

void RoutingSystem::ClearRoutes() {
  routes_.clear();
  loop_.stop();
  running_ = false;
  queued_.clear();
  queue_.clear();
}

std::vector<int32_t> RoutingSystem::FindValidTargets(int32_t source, const TileSet& targets,
                                                     const RouteValidation& test, bool allowEmptyTargets) const {
  std::vector<int32_t> valid;
  for (const int32_t target : targets) {
    const TilePtr tile = board_.Get(target);
    if (!tile || !isBuilt(*tile)) continue;
    const ZoneType zone = tile->ZoneType(db_);
    if (zone == ZoneType::HOLE || (zone == ZoneType::EMPTY && !allowEmptyTargets)) continue;
    if (!test || test(source, target, *tile)) valid.push_back(target);
  }
  return valid;
}

RouteValidation RoutingSystem::Reachable(RouteMapPtr routes) {
  return [routes = std::move(routes)](int32_t, int32_t check, const TileData&) {
    return routes && routes->contains(check);
  };
}
RouteValidation RoutingSystem::Reachable(RouteMapPtr routes, int32_t maxDistance) {
  return [routes = std::move(routes), maxDistance](int32_t, int32_t check, const TileData&) {
    const RoutingCoord* way = routes ? routes->find(check) : nullptr;
    return way && way->distance > 1 && way->distance <= maxDistance;
  };
}

namespace {
template <class F>
void eachWeighted(const RouteMap& routes, const std::vector<int32_t>& targets, const ScaledDistances* scaled, F use) {
  for (const int32_t target : targets) {
    const RoutingCoord* way = routes.find(target);
    if (!way) continue;
    int32_t distance = way->distance;
    if (scaled) {
      if (const auto other = scaled->find(target); other != scaled->end()) distance = other->second;
    }
    if (distance >= 2 && !use(target, *way, RoutingSystem::RouteWeight(distance))) return;
  }
}
}  // namespace

int32_t RoutingSystem::GetTotalWeight(const RouteMap& routes, const std::vector<int32_t>& targets,
                                      const ScaledDistances* scaled) {
  int32_t total = 0;
  eachWeighted(routes, targets, scaled,
               [&](int32_t, const RoutingCoord&, int32_t weight) { return total += weight, true; });
  return total;
}

const RoutingCoord* RoutingSystem::SelectTarget(const RouteMap& routes, const std::vector<int32_t>& targets,
                                                int32_t random, const ScaledDistances* scaled) {
  const int32_t total = GetTotalWeight(routes, targets, scaled);
  if (total < 1) return nullptr;
  int32_t left = random % total;
  const RoutingCoord* chosen = nullptr;
  eachWeighted(routes, targets, scaled, [&](int32_t, const RoutingCoord& way, int32_t weight) {
    chosen = &way;
    return (left -= weight) > 0;
  });
  return chosen;
}

void RoutingSystem::ForEachTarget(const RouteMap& routes, const std::vector<int32_t>& targets,
                                  const PerTarget& callback, const ScaledDistances* scaled) {
  const int32_t total = GetTotalWeight(routes, targets, scaled);
  if (total < 1 || !callback) return;
  eachWeighted(routes, targets, scaled, [&](int32_t tile, const RoutingCoord& way, int32_t weight) {
    return callback(tile, way, static_cast<float>(weight) / static_cast<float>(total)), true;
  });
}

}  // namespace game
