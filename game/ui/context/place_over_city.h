// Whatever hangs over the city leaves its neighbours room. Each thing has a place here, and takes it anew in every
// frame in which it is seen; what is listed in `place_over_city.cpp` as mattering more to its kind stands in its way
// there. Marks wait until their place is free, words and pointers stand beside it meanwhile.
//
//   if (place_.isFree(OverCity::Bubble, box)) place_.take(OverCity::Bubble, box);
//   at += place_.aside(OverCity::Sum, box);   // the way to the nearest free place, which is taken at once
#pragma once

#include <cstdint>

#include "engine/ui/text/shape.h"

namespace game {

enum class OverCity : uint32_t {
  Pointer,  // at the edge, to something out of sight
  Arrival,  // a bubble that nobody has seen yet
  Bubble,
  Site,    // where something is being built
  Sum,     // "+12"
  Sign,    // of land that can be opened
  News,    // words that somebody has to read
  Answer,  // what the player has opened or holds
  Hand,    // shows how something is done
};

// Of two rectangles; with a `share` above 1 also while they are still so much apart.
bool Meet(const engine::Box& a, const engine::Box& b, float share = 1);

// All boxes lie in the world of the interface.
class PlaceOverCity {
 public:
  PlaceOverCity();
  PlaceOverCity(const PlaceOverCity&) = delete;
  ~PlaceOverCity();

  void take(OverCity kind, const engine::Box& box);
  bool isFree(OverCity kind, const engine::Box& box, float share = 1) const;
  static bool IsShownByHand(const engine::Box& box);
  glm::vec2 aside(OverCity kind, const engine::Box& wished);
  bool hasRoom() const { return isFree(kind_, box_); }  // there was such a place

 private:
  bool isTaken() const;  // in this frame or the last one
  glm::vec2 wayFrom(OverCity kind, const engine::Box& wished) const;

  OverCity kind_ = OverCity::Pointer;
  engine::Box box_;
  int64_t frame_ = -2;
  glm::vec2 aside_{0}, goal_{0};
  double freeSince_ = 0;
};

}  // namespace game
