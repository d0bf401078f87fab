#include "game/city/agents/gated_way.h"

#include <algorithm>

#include "game/city/board/board_tiles.h"
#include "game/city/routing/road_mask.h"

namespace game {

namespace {
using Way = std::vector<TileCoordinates>;
using HasGateAt = std::function<bool(TileCoordinates road, TileCoordinates plot)>;

bool areJoined(const BoardTiles& board, TileCoordinates road, size_t direction) {
  const TileCoordinates next = road + TileCoordinates::CardinalNeighbors[direction];
  return !AreSeparated(RoadMask(board, road.index), static_cast<int32_t>(direction), RoadMask(board, next.index));
}

// Leads the way to the gate nearest to its end, by shortening or extending it. The first tiles stay, up to `kept`; if
// that is a building, the way must not end there, too. For example, the park P has no gate, but the shop S has one:
//
//   H . . . P
//   a b c d e    the way H a b c d e P becomes H a b c S
//   . . S . .
void endAtGate(const BoardTiles& board, const HasGateAt& hasGate, Way& way, size_t kept) {
  constexpr size_t kMaxTiles = 60;
  if (kept + 1 >= way.size() || board.IsRoad(way.back()) || hasGate(way[way.size() - 2], way.back())) return;
  const TileCoordinates other = board.GetOriginTile(way[kept]);
  std::vector<Way> ways{Way(way.begin(), way.end() - 1)};  // to each road tile, by its distance from the old end
  Way seen{ways[0].back()};
  for (size_t i = 0; i < ways.size() && i < kMaxTiles; ++i) {
    for (size_t direction = 0; direction < 4; ++direction) {
      Way candidate = ways[i];
      const TileCoordinates road = candidate.back(), next = road + TileCoordinates::CardinalNeighbors[direction];
      if (!board.IsRoad(next)) {
        if (board.GetOriginTile(next) == other || !hasGate(road, next)) continue;
        candidate.push_back(next);
        way = std::move(candidate);
        return;
      }
      if (std::ranges::find(seen, next) != seen.end() || !areJoined(board, road, direction)) continue;
      seen.push_back(next);
      const bool goesBack = candidate.size() > 1 && candidate[candidate.size() - 2] == next;
      if (goesBack)
        candidate.pop_back();
      else
        candidate.push_back(next);
      if (candidate.size() > std::max<size_t>(kept, 1)) ways.push_back(std::move(candidate));
    }
  }
}
}  // namespace

void LeadThroughGates(const BoardTiles& board, const GateCheck& canEnter, bool drives, Route& route) {
  const HasGateAt hasGate = [&](TileCoordinates road, TileCoordinates plot) { return canEnter(road, plot, drives); };
  Way& way = route.data;
  const auto moveAll = [&route](const auto& change) {
    for (Route::Waypoint& waypoint : route.waypoints) change(waypoint.routeIndex);
    for (Route::Stop& stop : route.stops) change(stop.routeIndex);
  };
  // A visit to one building: without a gate on either side, it goes back the way it came.
  if (route.waypoints.size() == 1) {
    const auto targetIndex = static_cast<size_t>(route.waypoints[0].routeIndex);
    const bool enters = targetIndex > 0 && targetIndex + 1 < way.size() && !board.IsRoad(way[targetIndex]);
    if (enters &&
        (!hasGate(way[targetIndex - 1], way[targetIndex]) || !hasGate(way[targetIndex + 1], way[targetIndex]))) {
      way.resize(targetIndex + 1);
      endAtGate(board, hasGate, way, 0);
      moveAll([end = static_cast<int32_t>(way.size()) - 1](int32_t& index) { index = end; });
      const Way out = way;
      way.insert(way.end(), out.rbegin() + 1, out.rend());
    }
  }
  endAtGate(board, hasGate, way, route.waypoints.empty() ? 0 : static_cast<size_t>(route.waypoints.back().routeIndex));
  const size_t before = way.size(),
               first = route.waypoints.empty() ? before : route.waypoints.front().routeIndex + size_t{1};
  std::ranges::reverse(way);
  endAtGate(board, hasGate, way, before - std::min(first, before));
  std::ranges::reverse(way);
  const int32_t shortenedBy = static_cast<int32_t>(before) - static_cast<int32_t>(way.size());
  moveAll([shortenedBy](int32_t& index) { index -= shortenedBy; });
}

}  // namespace game
