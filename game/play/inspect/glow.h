// How happiness spreads from the parks along the streets to the doors, as lights that turn on one after the other: a
// tile every quarter of a second.
//
//   for (const Glow& light : GlowOfPark(board, happiness, park))
//     timeline.Insert(light.delaySeconds, [=] { show(light); });
#pragma once

#include "game/city/happiness/happiness_system.h"

namespace game {

class BoardTiles;

struct Glow {
  enum class Kind : uint8_t {
    Road,      // this road lights up
    Arm,       // a light from here towards a neighbour
    Building,  // happiness has reached this building
  };
  Kind kind = Kind::Road;
  float delaySeconds = 0;  // from the first light
  TileCoordinates at, towards;
  bool isFromSource = false;  // the arm leads to a park
  int32_t level = 0;          // 1 to 5; 0: dark

  friend bool operator==(const Glow&, const Glow&) = default;
};

// Sorted by discovery, not by time; keep that order for equal times.
std::vector<Glow> GlowOfPark(const BoardTiles& board, const HappinessSystem& happiness, TileCoordinates park);
// Streets reached by several parks are brighter.
std::vector<Glow> GlowOfAllParks(const BoardTiles& board, const HappinessSystem& happiness);

}  // namespace game
