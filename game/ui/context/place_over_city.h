// Keeps things that float over the city from covering each other. Each has a place here and takes it again in every
// frame in which it is visible. `place_over_city.cpp` lists which kinds each kind has to avoid. Marks wait until their
// place is free; words and pointers move beside it meanwhile.
//
//   if (place_.IsFree(OverCity::Bubble, box)) place_.Take(OverCity::Bubble, box);
//   at += place_.MoveAside(OverCity::Sum, box);  // the way to the nearest free place, which is taken at once
#pragma once

#include <cstdint>

#include "engine/draw/box.h"

namespace game {

enum class OverCity : uint32_t {
  Pointer,  // gives way to all others: an arrow at the edge, or the smile on a roof
  Arrival,  // a bubble that is just appearing
  Bubble,
  Site,    // where something is being built
  Sum,     // "+12"
  Sign,    // on land that can be opened
  News,    // words that have to be read
  Answer,  // what the player has opened or holds
  Hand,    // demonstrates a gesture
};

// Whether two rectangles overlap; a `share` above 1 also counts near misses.
bool Overlap(const engine::Box& a, const engine::Box& b, float share = 1);

// All boxes are in world coordinates of the interface.
class PlaceOverCity {
 public:
  PlaceOverCity();
  PlaceOverCity(const PlaceOverCity&) = delete;
  ~PlaceOverCity();

  void Take(OverCity kind, const engine::Box& box);
  bool IsFree(OverCity kind, const engine::Box& box, float share = 1) const;
  static bool IsShownByHand(const engine::Box& box);
  glm::vec2 MoveAside(OverCity kind, const engine::Box& wished);
  bool HasRoom() const { return IsFree(kind_, box_); }  // the place it took is free

 private:
  bool isTaken() const;  // in this frame or the last one
  glm::vec2 detourFrom(OverCity kind, const engine::Box& wished) const;

  OverCity kind_ = OverCity::Pointer;
  engine::Box box_;
  int64_t lastTakenFrame_ = -2;
  glm::vec2 currentOffset_{0}, targetOffset_{0};
  double freeSince_ = 0;
};

}  // namespace game
