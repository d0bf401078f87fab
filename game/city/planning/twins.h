// Two buildings of a kind that can become a better one.
#pragma once

#include "game/city/board/gameboard_model.h"

namespace game {

struct Twins {
  TileCoordinates one, other;
  int32_t price = 0, apart = 0;
};

// The cheapest pair of the town, of these the nearest.
std::optional<Twins> CheapestTwins(const IProtoDatabase& db, const GameboardModel& board);
// The dearest one that so many coins pay: what a full purse is for.
std::optional<Twins> DearestTwins(const IProtoDatabase& db, const GameboardModel& board, int32_t coins);

}  // namespace game
