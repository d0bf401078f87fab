// Pairs of matching buildings that can merge into a better one.
#pragma once

#include "game/city/board/gameboard_model.h"

namespace game {

struct Twins {
  TileCoordinates first, second;
  int32_t price = 0, distance = 0;
};

// The city's cheapest pair, or the cheapest of that zone; if several cost the same, the closest one.
std::optional<Twins> CheapestTwins(const IProtoDatabase& db, const GameboardModel& board,
                                   std::optional<ZoneType> zone = {});
// The most expensive pair that costs at most `coins`: a use for a full purse.
std::optional<Twins> MostExpensiveTwins(const IProtoDatabase& db, const GameboardModel& board, int32_t coins);

}  // namespace game
