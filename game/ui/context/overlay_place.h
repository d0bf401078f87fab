// Keeps overlays from covering each other: bubbles, texts and signs that float over the city. Each has a place here
// and takes it again in every frame in which it is visible. `overlay_place.cpp` lists which kinds each kind has to
// avoid. Marks wait until their place is free; texts and pointers move beside it meanwhile.
//
//   if (place_.IsFree(OverlayKind::Bubble, box)) place_.Take(OverlayKind::Bubble, box);
//   at += place_.MoveAside(OverlayKind::Amount, box);  // the way to the nearest free place, which is taken at once
#pragma once

#include <cstdint>

#include "engine/draw/box.h"

namespace game {

enum class OverlayKind : uint32_t {
  Pointer,    // gives way to all others: an arrow at the edge, or the smile on a roof
  NewBubble,  // only just appearing
  Bubble,
  Site,     // where something is being built
  Amount,   // "+12"
  Sign,     // on land that can be opened
  Message,  // a text that has to be read
  Opened,   // what the player has opened or holds
  Hand,     // demonstrates a gesture
};

// Whether two rectangles overlap; a `share` above 1 also counts near misses.
bool Overlap(const engine::Box& a, const engine::Box& b, float share = 1);

// All boxes are in world coordinates of the interface.
class OverlayPlace {
 public:
  OverlayPlace();
  OverlayPlace(const OverlayPlace&) = delete;
  ~OverlayPlace();

  void Take(OverlayKind kind, const engine::Box& box);
  bool IsFree(OverlayKind kind, const engine::Box& box, float share = 1) const;
  static bool IsShownByHand(const engine::Box& box);
  glm::vec2 MoveAside(OverlayKind kind, const engine::Box& wanted);
  bool HasRoom() const { return IsFree(kind_, box_); }  // the place it took is free

 private:
  bool isInUse() const;  // in this frame or the last one
  glm::vec2 findDetour(OverlayKind kind, const engine::Box& wanted) const;

  OverlayKind kind_ = OverlayKind::Pointer;
  engine::Box box_;
  int64_t lastTakenFrame_ = -2;
  glm::vec2 currentOffset_{0}, targetOffset_{0};
  double freeSince_ = 0;
};

}  // namespace game
