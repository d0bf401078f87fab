/*
 * Searches the tiles around a source by cost and keeps the resulting maps by source. Route answers
 * at once, while FindAllRoutes returns null on a miss and queues the source for a routine that
 * works through the queue over several frames. A search fills lists that the next one reuses, so
 * makeRouteMap has to copy the result out and reset the numbers by tile. The functions that choose
 * among targets only read a finished map and weigh its targets by distance.
 */
#include "game/city/routing/routing_system.h"

#include "base/data/random.h"
#include "game/city/routing/road_mask.h"

namespace game {

std::vector<TileCoordinates> RoutingCoord::Walk() const {
  std::vector<TileCoordinates> tiles;
  // The chain of parents leads back to the start, whose parent is null, so the list is reversed
  // afterwards.
  for (const RoutingCoord* step = this; step; step = step->parent) tiles.emplace_back(step->coord);
  std::ranges::reverse(tiles);
  return tiles;
}

const RoutingCoord* RouteMap::find(int32_t tileIndex) const {
  const TileCoordinates coordinates(tileIndex);
  // As unsigned numbers, tiles below the minimum fail the same test as those beyond the size: x =
  // 3 with minX_ = 5 gives -2, which wraps to over four billion. In an empty map the sizes are 0,
  // so nothing is found.
  const auto x = static_cast<uint32_t>(coordinates.x - minX_), y = static_cast<uint32_t>(coordinates.y - minY_);
  if (x >= static_cast<uint32_t>(sizeX_) || y >= static_cast<uint32_t>(sizeY_)) return nullptr;
  const uint16_t stepNumber = stepNumbers_[x * static_cast<uint32_t>(sizeY_) + y];
  return stepNumber ? &steps_[stepNumber - 1u] : nullptr;
}

// Searches in order of cost: a straight step costs 1, a diagonal one 3. Between two parallel roads lies a pavement with
// lamps and trees, so a step across it is for those who would make a long detour otherwise. The first path to reach a
// tile wins.
RouteMapPtr RoutingSystem::search(int32_t source, bool isBuilt) {
  constexpr size_t kDiagonalCost = 3, kPavementCost = 7;
  // An empty map rather than null, so that Route keeps it and doesn't search again for this
  // source.
  if (!board_.Has(source)) return std::make_shared<RouteMap>();
  reachedNumbers_.resize(size_t{TileCoordinates::maxSize} * TileCoordinates::maxSize);
  steps_.clear();
  reached_.clear();
  const auto reach = [&](size_t cost, const Step& step) {
    // Only tiles already taken from the lists are skipped here. A tile can wait in several lists
    // at once; the cheapest entry comes up first and the loop below drops the others.
    if (reachedNumbers_[static_cast<size_t>(step.coord)]) return;  // a shorter path exists
    if (stepsByCost_.size() <= cost) stepsByCost_.resize(cost + 1);
    stepsByCost_[cost].push_back(static_cast<int32_t>(steps_.size()));
    steps_.push_back(step);
  };
  reach(0, {source, -1, 0, -1});
  for (size_t cost = 0; cost < stepsByCost_.size(); ++cost) {
    for (size_t i = 0; i < stepsByCost_[cost].size(); ++i) {
      const int32_t stepIndex = stepsByCost_[cost][i];
      // A copy, because reach() appends to steps_ and may move its elements.
      const Step current = steps_[static_cast<size_t>(stepIndex)];
      int32_t& reachedNumber = reachedNumbers_[static_cast<size_t>(current.coord)];
      if (reachedNumber) continue;
      reached_.push_back(stepIndex);
      reachedNumber = static_cast<int32_t>(reached_.size());
      const bool isRoad = board_.IsRoad(current.coord);
      // Paths run through roads only. Any other tile ends its path, unless it is the source; open
      // land as a source doesn't spread either, unless isBuilt is set, so its map holds just
      // itself.
      if (!isRoad && (current.parent >= 0 || (!isBuilt && board_.ZoneAt(current.coord) == ZoneType::EMPTY))) continue;
      const int32_t mask = isRoad ? RoadMask(board_, current.coord) : 0;

      // Among equal costs the first entry wins, so a random first direction varies the choice
      // between equally cheap routes.
      const int32_t side = base::random().between(0, 4), corner = base::random().between(0, 4);
      for (int32_t k = 0; k < 4; ++k) {
        const int32_t direction = (side + k) % 4,
                      next = current.coord + TileCoordinates::CardinalNeighborIndices[static_cast<size_t>(direction)];
        const bool isNextRoad = board_.IsRoad(next);
        if (!board_.Has(next) || (!isRoad && !isNextRoad)) continue;
        // This looks at the direction in which the current tile was entered, not at the step
        // ahead: a tile with mask 7 entered in direction 2 never leads on to a neighbour with mask
        // 13.
        if (isRoad && isNextRoad && AreSeparated(mask, current.direction, RoadMask(board_, next))) continue;
        // Here it is the step ahead that counts. From cost 4, crossing puts the neighbour at 11
        // instead of 5, so a detour of up to six straight steps is cheaper.
        const bool crossesPavement = isRoad && isNextRoad && AreSeparated(mask, direction, RoadMask(board_, next));
        reach(cost + (crossesPavement ? kPavementCost : 1), {next, stepIndex, current.distance + 1, direction});
      }
      for (int32_t k = 0; k < 4; ++k) {
        const int32_t next =
            current.coord + TileCoordinates::CornerNeighborIndices[static_cast<size_t>((corner + k) % 4)];
        // A diagonal step only joins a road and a tile that is not one. Two straight steps cost 2
        // and beat it where they are possible. Its direction of -1 matches no separated junction.
        if (board_.Has(next) && board_.IsRoad(next) != isRoad)
          reach(cost + kDiagonalCost, {next, stepIndex, current.distance + 1, -1});
      }
    }
    // The next search expects these lists to be empty; clearing them keeps their memory.
    stepsByCost_[cost].clear();
  }
  return makeRouteMap();
}

// Copies the result into a compact map.
RouteMapPtr RoutingSystem::makeRouteMap() {
  const auto map = std::make_shared<RouteMap>();
  // The first step is the source itself, so there is one to start from.
  TileCoordinates lowest(steps_.front().coord), highest = lowest;
  for (const int32_t stepIndex : reached_) {
    const TileCoordinates tile(steps_[static_cast<size_t>(stepIndex)].coord);
    lowest = TileCoordinates::Min(lowest, tile);
    highest = TileCoordinates::Max(highest, tile);
  }
  map->minX_ = lowest.x;
  map->minY_ = lowest.y;
  map->sizeX_ = highest.x - lowest.x + 1;
  map->sizeY_ = highest.y - lowest.y + 1;
  map->stepNumbers_.resize(static_cast<size_t>(map->sizeX_) * static_cast<size_t>(map->sizeY_));
  // Sized in full before the loop, as the parent pointers would dangle if the list grew later.
  map->steps_.resize(reached_.size());
  for (size_t i = 0; i < reached_.size(); ++i) {
    const Step& step = steps_[static_cast<size_t>(reached_[i])];
    const RoutingCoord* parent = nullptr;
    if (step.parent >= 0) {
      const int32_t from = steps_[static_cast<size_t>(step.parent)].coord;
      // A parent is reached before its children, so its tile has a number, which is 1 above its
      // index in the new list.
      parent = &map->steps_[static_cast<size_t>(reachedNumbers_[static_cast<size_t>(from)]) - 1];
    }
    map->steps_[i] = {parent, step.coord, step.distance, step.direction};
    const TileCoordinates tile(step.coord);
    map->stepNumbers_[static_cast<size_t>((tile.x - lowest.x) * map->sizeY_ + tile.y - lowest.y)] =
        static_cast<uint16_t>(i + 1);
  }
  // Only the tiles of this search are reset, which spares a pass over the whole board. A number
  // left behind would make the next search take its tile for reached.
  for (const int32_t stepIndex : reached_)
    reachedNumbers_[static_cast<size_t>(steps_[static_cast<size_t>(stepIndex)].coord)] = 0;
  return map;
}

RouteMapPtr RoutingSystem::Route(int32_t source) {
  RouteMapPtr& map = routes_[source];
  if (!map) map = search(source);
  return map;
}

RouteMapPtr RoutingSystem::FindAllRoutes(int32_t source) {
  if (const auto found = routes_.find(source); found != routes_.end()) return found->second;
  if (searchesAtOnce_.held()) return Route(source);
  Enqueue(source);
  return nullptr;
}

void RoutingSystem::Enqueue(int32_t source) {
  // A source that is already waiting is not queued twice, and one routine at most works on the
  // queue.
  if (!queuedSources_.add(source)) return;
  sourceQueue_.push_back(source);
  if (std::exchange(isSearching_, true)) return;
  searchRoutine_ = session_.StartRoutine(searchQueuedSources());
}

engine::Routine RoutingSystem::searchQueuedSources() {
  while (!sourceQueue_.empty()) {
    const int32_t source = sourceQueue_.front();
    sourceQueue_.pop_front();
    Route(source);
    // Removed only once the result is stored, so until then further requests don't queue it again.
    queuedSources_.remove(source);
    // With a delta of 1/30 second, two sources have their turn before the routine waits for the
    // next frame.
    co_yield searchSteps_.Next();
  }
  isSearching_ = false;
}

void RoutingSystem::ClearRoutes() {
  routes_.clear();
  searchRoutine_.stop();
  // A stopped routine can't reset this itself, and while it is true Enqueue starts no new one.
  // Sources that were waiting are dropped and have to be requested again.
  isSearching_ = false;
  queuedSources_.clear();
  sourceQueue_.clear();
}

std::vector<int32_t> RoutingSystem::FindValidTargets(int32_t source, const std::vector<int32_t>& targets,
                                                     const RouteValidation& test, bool allowEmptyTargets) const {
  std::vector<int32_t> valid;
  for (const int32_t target : targets) {
    const TilePtr tileData = board_.Get(target);
    if (!tileData || !IsBuilt(*tileData)) continue;
    const ZoneType zone = tileData->ZoneType(db_);
    // Holes are left out even if open land is allowed.
    if (zone == ZoneType::HOLE || (zone == ZoneType::EMPTY && !allowEmptyTargets)) continue;
    if (!test || test(source, target, *tileData)) valid.push_back(target);
  }
  return valid;
}

RouteValidation RoutingSystem::Reachable(RouteMapPtr routes) {
  // The test shares ownership of the map, so it can outlive ClearRoutes. With a null map it
  // rejects all targets.
  return [routes = std::move(routes)](int32_t, int32_t target, const TileData&) {
    return routes && routes->contains(target);
  };
}
RouteValidation RoutingSystem::Reachable(RouteMapPtr routes, int32_t maxDistance) {
  return [routes = std::move(routes), maxDistance](int32_t, int32_t target, const TileData&) {
    const RoutingCoord* route = routes ? routes->find(target) : nullptr;
    return route && route->distance > 1 && route->distance <= maxDistance;
  };
}

namespace {
// The one place that decides which targets count and in what order, so that the total and the
// later passes agree. It leaves out unreached targets and distances below 2, and stops when
// `visit` returns false.
template <class F>
void eachWeighted(const RouteMap& routes, const std::vector<int32_t>& targets, const ScaledDistances* scaled, F visit) {
  for (const int32_t target : targets) {
    const RoutingCoord* route = routes.find(target);
    if (!route) continue;
    int32_t distance = route->distance;
    if (scaled) {
      if (const auto other = scaled->find(target); other != scaled->end()) distance = other->second;
    }
    if (distance >= 2 && !visit(target, *route, RoutingSystem::RouteWeight(distance))) return;
  }
}
}  // namespace

int32_t RoutingSystem::GetTotalWeight(const RouteMap& routes, const std::vector<int32_t>& targets,
                                      const ScaledDistances* scaled) {
  int32_t total = 0;
  eachWeighted(routes, targets, scaled, [&](int32_t, const RoutingCoord&, int32_t weight) {
    total += weight;
    return true;
  });
  return total;
}

const RoutingCoord* RoutingSystem::SelectTarget(const RouteMap& routes, const std::vector<int32_t>& targets,
                                                int32_t random, const ScaledDistances* scaled) {
  const int32_t total = GetTotalWeight(routes, targets, scaled);
  if (total < 1) return nullptr;
  // Distances 2 and 4 weigh 5000 and 2500, 7500 in total. With random = 6000, the first target
  // leaves 1000, the second brings it below 0 and is chosen.
  int32_t remainingWeight = random % total;
  const RoutingCoord* chosen = nullptr;
  eachWeighted(routes, targets, scaled, [&](int32_t, const RoutingCoord& route, int32_t weight) {
    chosen = &route;
    return (remainingWeight -= weight) > 0;
  });
  return chosen;
}

void RoutingSystem::ForEachTarget(const RouteMap& routes, const std::vector<int32_t>& targets,
                                  const PerTarget& callback, const ScaledDistances* scaled) {
  const int32_t total = GetTotalWeight(routes, targets, scaled);
  if (total < 1 || !callback) return;
  eachWeighted(routes, targets, scaled, [&](int32_t tileIndex, const RoutingCoord& route, int32_t weight) {
    // The same two targets would get shares of about 0.67 and 0.33.
    callback(tileIndex, route, static_cast<float>(weight) / static_cast<float>(total));
    return true;
  });
}

}  // namespace game
