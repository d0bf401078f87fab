/*
 * Recognises crossings from the road masks of neighbouring tiles, and reshapes a route around
 * them. Both edits work in place on the tile list, to which stops and waypoints refer by index.
 * Straighten swaps single tiles, so the list keeps its length and the indices stay valid;
 * StopBeforeCrossings may cut tiles out and then corrects the indices itself.
 */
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
  // The direction is the position of the step in CardinalNeighbors, so the two tiles must be
  // direct neighbours.
  const auto direction = static_cast<int32_t>(std::ranges::find(steps, to - from) - steps.begin());
  return AreSeparated(RoadMask(board, from.index), direction, RoadMask(board, to.index));
}

// Whether streets meet here. Unlike `IsCrossing`, also true if some of them lie side by side.
bool isJunction(const BoardTiles& board, TileCoordinates tile) {
  const auto isJoined = [&](TileCoordinates step) {
    return board.IsRoad(tile + step) && !areUnconnected(board, tile, tile + step);
  };
  return board.IsRoad(tile) && std::ranges::count_if(TileCoordinates::CardinalNeighbors, isJoined) >= kMinArms;
}

// The first and the last tile count as no turn; going straight back does count.
bool turnsAt(const std::vector<TileCoordinates>& tiles, size_t index) {
  return index > 0 && index + 1 < tiles.size() && tiles[index] - tiles[index - 1] != tiles[index + 1] - tiles[index];
}

}  // namespace

bool IsCrossing(const BoardTiles& board, TileCoordinates tile) {
  if (!board.IsRoad(tile) || std::popcount(static_cast<uint32_t>(RoadMask(board, tile.index))) < kMinArms) return false;
  // Three arms are not enough: one neighbour that is separated from this tile rules it out.
  return std::ranges::none_of(TileCoordinates::CardinalNeighbors,
                              [&](TileCoordinates step) { return areUnconnected(board, tile, tile + step); });
}

void Straighten(const BoardTiles& board, Route& route) {
  std::vector<TileCoordinates>& tiles = route.data;
  const auto isFixed = [&route](size_t index) {
    const auto isThere = [index](const auto& entry) { return entry.routeIndex == static_cast<int32_t>(index); };
    return std::ranges::any_of(route.waypoints, isThere) || std::ranges::any_of(route.stops, isThere);
  };
  const auto turnsAround = [&tiles](size_t index) {
    return turnsAt(tiles, index - 1) + turnsAt(tiles, index) + turnsAt(tiles, index + 1);
  };
  // A swap can make another one worthwhile, hence the repeated passes. They end because a swap is
  // kept only if it lowers the number of turns.
  for (bool hasChanged = true; std::exchange(hasChanged, false);) {
    for (size_t i = 1; i + 1 < tiles.size(); ++i) {
      // The opposite corner of the square: for (0,0), (1,0), (1,1) the middle tile would become
      // (0,1).
      const TileCoordinates before = tiles[i - 1], after = tiles[i + 1], other = before + after - tiles[i];
      if (!turnsAt(tiles, i) || before == after || !board.IsRoad(tiles[i]) || !board.IsRoad(other) || isFixed(i))
        continue;
      if (areUnconnected(board, before, other) || areUnconnected(board, other, after)) continue;
      // Moving tile i affects no turns except those at i - 1, i and i + 1, so comparing these is
      // enough.
      const int now = turnsAround(i);
      const TileCoordinates old = std::exchange(tiles[i], other);
      if (turnsAround(i) < now)
        hasChanged = true;
      else
        tiles[i] = old;
    }
  }
}

void StopBeforeCrossings(const BoardTiles& board, Route& route) {
  std::vector<TileCoordinates>& tiles = route.data;
  const auto canStopEarlier = [&](int32_t routeIndex) {
    const auto index = static_cast<size_t>(routeIndex);
    // An index above 1 is required so that a stop does not move back onto the home tile.
    return index > 1 && index < tiles.size() && isJunction(board, tiles[index]) && board.IsRoad(tiles[index - 1]);
  };
  for (size_t i = 0; i < route.stops.size(); ++i) {
    while (canStopEarlier(route.stops[i].routeIndex)) {
      // A copy, because the loops below change this stop's own index while others are still
      // compared with it.
      const int32_t stopIndex = route.stops[i].routeIndex;
      const auto next = tiles.begin() + stopIndex + 1;
      const bool turnsBack = next < tiles.end() && *next == *(next - 2);
      // With tiles A B C B D and a stop at C, index 2, this leaves A B D: the stop moves to 1, and
      // index 3 becomes 1 as well.
      if (turnsBack) tiles.erase(next - 1, next + 1);
      const auto move = [&](int32_t& other) {
        other -= other == stopIndex ? 1 : other > stopIndex && turnsBack ? 2 : 0;
      };
      for (Route::Waypoint& waypoint : route.waypoints) move(waypoint.routeIndex);
      for (Route::Stop& stop : route.stops) move(stop.routeIndex);
    }
  }
}

}  // namespace game
