/*
 * Arbitrates between things that float over the city by a list of PlaceOverCity objects, which is
 * separate from the one that OverlayPlace uses: neither class sees the other's boxes. An owner
 * renews its place through Take or MoveAside, and the frame number stored there decides whether
 * others still have to respect it. IsFree filters the list by kind, age and overlap, and the
 * detour search and MoveAside rely on it for each candidate.
 */
#include "game/ui/context/place_over_city.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <vector>

#include "engine/scene/frame_time.h"
#include "game/ui/context/free_room.h"

namespace game {

namespace {

using enum OverCity;

// Raw pointers, entered by the constructor and erased by the destructor. Copying is deleted, since
// a copied object would not be entered here.
std::vector<const PlaceOverCity*> allPlaces;

// Sum (4) and News (6) give 16 + 64 = 80; testing a kind against a set is then a single `&`.
template <class... Kind>
constexpr uint32_t kindMask(Kind... kind) {
  return ((1u << static_cast<uint32_t>(kind)) | ...);
}

// The kinds that `kind` has to avoid. The less a kind can wait or move, the fewer it avoids.
constexpr uint32_t kindsToAvoid(OverCity kind) {
  switch (kind) {
    case Pointer:
      return kindMask(Pointer, Bubble, Sum, Sign, News, Answer, Hand);
    case Arrival:
      return kindMask(Site, Sum, Sign, News, Answer, Hand);
    case Bubble:
      return kindMask(Site, Sign, News, Answer, Hand);
    case Sum:
      return kindMask(Bubble, Sum, Sign, News, Answer);
    case Sign:
      return kindMask(Answer);
    case News:
      return kindMask(Sum, Sign, News, Answer);
    case Site:
    case Answer:
    case Hand:
      return 0;
  }
  return 0;
}

engine::Box shiftedBox(const engine::Box& box, const glm::vec2& offset) {
  return {box.low + offset, box.high + offset};
}

}  // namespace

bool Overlap(const engine::Box& a, const engine::Box& b, float share) {
  // low + high is twice the centre, which saves halving the sizes. A gap of 1 between two boxes 10
  // wide gives 22 < 20, no overlap; with a share of 1.2 it is 22 < 24, a near miss that counts.
  const glm::vec2 apart = glm::abs(a.low + a.high - b.low - b.high), both = (a.size() + b.size()) * share;
  return apart.x < both.x && apart.y < both.y;
}

PlaceOverCity::PlaceOverCity() { allPlaces.push_back(this); }
PlaceOverCity::~PlaceOverCity() { std::erase(allPlaces, this); }

// Doesn't check whether the box is free; callers that must wait ask IsFree first.
void PlaceOverCity::Take(OverCity kind, const engine::Box& box) {
  kind_ = kind;
  box_ = box;
  lastTakenFrame_ = engine::frameTime().frame;
}

bool PlaceOverCity::isTaken() const { return engine::frameTime().frame - lastTakenFrame_ <= 1; }

bool PlaceOverCity::IsFree(OverCity kind, const engine::Box& box, float share) const {
  return std::ranges::none_of(allPlaces, [&, avoided = kindsToAvoid(kind)](const PlaceOverCity* other) {
    // Skipping `this` matters: its own box from the last frame would otherwise block it.
    return other != this && (avoided & kindMask(other->kind_)) && other->isTaken() && Overlap(other->box_, box, share);
  });
}

bool PlaceOverCity::IsShownByHand(const engine::Box& box) {
  return std::ranges::any_of(allPlaces, [&](const PlaceOverCity* other) {
    return other->kind_ == Hand && other->isTaken() && Overlap(other->box_, box);
  });
}

// The cheapest way past one of the others, on any side; moving up costs the least.
glm::vec2 PlaceOverCity::detourFrom(OverCity kind, const engine::Box& wished) const {
  constexpr float kGapUnits = 4, kCostDown = 1.6f, kCostAcross = 1.3f, kMinFreeShare = 0.9f;
  glm::vec2 best(0);
  float least = INFINITY;
  const auto tryDetour = [&](const glm::vec2& detour) {
    const float cost = detour.x != 0  ? std::abs(detour.x) * kCostAcross
                       : detour.y < 0 ? -detour.y * kCostDown
                                      : detour.y;
    const engine::Box candidate = shiftedBox(wished, detour);
    if (cost >= least || FreeRoom::ShareFor(candidate) < kMinFreeShare || !IsFree(kind, candidate)) return;
    least = cost;
    best = detour;
  };
  // Each neighbour offers four moves along one axis that clear it by the gap. If it spans y 10..30
  // and the wished box 0..20, up is 30 - 0 + 4 = 34 and down is 10 - 20 - 4 = -14. IsFree then
  // checks each move against the other neighbours, too.
  for (const PlaceOverCity* other : allPlaces) {
    if (other == this || !(kindsToAvoid(kind) & kindMask(other->kind_)) || !other->isTaken()) continue;
    tryDetour({0, other->box_.high.y - wished.low.y + kGapUnits});
    tryDetour({0, other->box_.low.y - wished.high.y - kGapUnits});
    tryDetour({other->box_.high.x - wished.low.x + kGapUnits, 0});
    tryDetour({other->box_.low.x - wished.high.x - kGapUnits, 0});
  }
  return best;
}

// It keeps its detour until its own place has been free for a while, and slides there.
glm::vec2 PlaceOverCity::MoveAside(OverCity kind, const engine::Box& wished) {
  constexpr double kReturnsAfterSeconds = 1;
  constexpr float kSlideRate = 16;  // share of the remaining way per second
  const bool appears = !isTaken();
  const double now = engine::frameTime().now;
  if (!IsFree(kind, wished)) freeSince_ = now;
  // The delay stops it from jumping back and forth when a neighbour leaves only briefly. Something
  // that reappears forgets its old detour.
  if (appears || now - freeSince_ > kReturnsAfterSeconds) targetOffset_ = glm::vec2(0);
  // The old detour is kept as long as it is free, even if a cheaper one opens up.
  if (!IsFree(kind, shiftedBox(wished, targetOffset_))) targetOffset_ = detourFrom(kind, wished);
  const auto seconds = engine::frameSeconds();
  currentOffset_ =
      appears ? targetOffset_ : glm::mix(currentOffset_, targetOffset_, 1 - std::exp(-kSlideRate * seconds));
  Take(kind, shiftedBox(wished, targetOffset_));
  // The sliding offset is for drawing; the place held is already at the target offset.
  return currentOffset_;
}

}  // namespace game
