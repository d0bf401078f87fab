#include "game/city/traffic/crossings.h"

#include <algorithm>
#include <bit>

#include "game/city/board/board_tiles.h"
#include "game/city/routing/road_mask.h"

namespace game {

namespace {

constexpr int kMinArms = 3;  // of a crossing: streets that meet there

// Whether a junction touches a second one that it is not connected to.
bool areUnconnected(const BoardTiles& board, TileCoordinates from, TileCoordinates to) {
  const auto& steps = TileCoordinates::CardinalNeighbors;
  const auto direction = static_cast<int32_t>(std::ranges::find(steps, to - from) - steps.begin());
  return IsFacing(RoadMask(board, from.index), direction, RoadMask(board, to.index));
}

// Whether streets meet here. Unlike `IsCrossing`, also true if some of them lie side by side.
bool isJunction(const BoardTiles& board, TileCoordinates tile) {
  const auto isJoined = [&](TileCoordinates step) {
    return board.IsRoad(tile + step) && !areUnconnected(board, tile, tile + step);
  };
  return board.IsRoad(tile) && std::ranges::count_if(TileCoordinates::CardinalNeighbors, isJoined) >= kMinArms;
}

bool turnsAt(const std::vector<TileCoordinates>& way, size_t place) {
  return place > 0 && place + 1 < way.size() && way[place] - way[place - 1] != way[place + 1] - way[place];
}

}  // namespace

bool IsCrossing(const BoardTiles& board, TileCoordinates tile) {
  if (!board.IsRoad(tile) || std::popcount(static_cast<uint32_t>(RoadMask(board, tile.index))) < kMinArms) return false;
  return std::ranges::none_of(TileCoordinates::CardinalNeighbors,
                              [&](TileCoordinates step) { return areUnconnected(board, tile, tile + step); });
}

void Straighten(const BoardTiles& board, Route& route) {
  std::vector<TileCoordinates>& way = route.data;
  const auto isFixed = [&route](size_t place) {
    const auto isThere = [place](const auto& one) { return one.routeIndex == static_cast<int32_t>(place); };
    return std::ranges::any_of(route.waypoints, isThere) || std::ranges::any_of(route.stops, isThere);
  };
  const auto turnsAround = [&way](size_t place) {
    return turnsAt(way, place - 1) + turnsAt(way, place) + turnsAt(way, place + 1);
  };
  for (bool hasChanged = true; std::exchange(hasChanged, false);) {
    for (size_t i = 1; i + 1 < way.size(); ++i) {
      const TileCoordinates before = way[i - 1], after = way[i + 1], other = before + after - way[i];
      if (!turnsAt(way, i) || before == after || !board.IsRoad(way[i]) || !board.IsRoad(other) || isFixed(i)) continue;
      if (areUnconnected(board, before, other) || areUnconnected(board, other, after)) continue;
      const int now = turnsAround(i);
      const TileCoordinates old = std::exchange(way[i], other);
      if (turnsAround(i) < now)
        hasChanged = true;
      else
        way[i] = old;
    }
  }
}

void StopBeforeCrossings(const BoardTiles& board, Route& route) {
  std::vector<TileCoordinates>& way = route.data;
  const auto canStopEarlier = [&](int32_t there) {
    const auto place = static_cast<size_t>(there);
    return place > 1 && place < way.size() && isJunction(board, way[place]) && board.IsRoad(way[place - 1]);
  };
  for (size_t i = 0; i < route.stops.size(); ++i) {
    while (canStopEarlier(route.stops[i].routeIndex)) {
      const int32_t there = route.stops[i].routeIndex;
      const auto next = way.begin() + there + 1;
      const bool turnsBack = next < way.end() && *next == *(next - 2);
      if (turnsBack) way.erase(next - 1, next + 1);
      const auto move = [&](int32_t& other) { other -= other == there ? 1 : other > there && turnsBack ? 2 : 0; };
      for (Route::Waypoint& waypoint : route.waypoints) move(waypoint.routeIndex);
      for (Route::Stop& stop : route.stops) move(stop.routeIndex);
    }
  }
}

}  // namespace game
