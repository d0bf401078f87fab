/*
 * Lets floating boxes of different kinds negotiate for space through one shared list of all
 * OverlayPlace objects. Taking a place only records kind, box and frame number; a place that isn't
 * taken again lapses by itself, so there is no release. The queries compare a box with the places
 * still in use whose kind the asking kind has to avoid. MoveAside builds on them: it picks an
 * offset, takes the shifted box and returns an offset that slides there.
 */
#include "game/ui/context/overlay_place.h"

#include <algorithm>
#include <cmath>
#include <glm/common.hpp>
#include <glm/geometric.hpp>
#include <vector>

#include "engine/scene/frame_time.h"
#include "game/ui/context/free_room.h"

namespace game {

namespace {

using enum OverlayKind;

std::vector<const OverlayPlace*> allPlaces;

// One bit for each kind, so that a set of kinds fits in a number: Bubble (2) and Sign (5) give 4 +
// 32 = 36. Values must stay below 32.
template <class... Kind>
constexpr uint32_t kindMask(Kind... kind) {
  return ((1u << static_cast<uint32_t>(kind)) | ...);
}

// The kinds that `kind` has to avoid. The less a kind can wait or move, the fewer it avoids.
constexpr uint32_t kindsToAvoid(OverlayKind kind) {
  switch (kind) {
    case Pointer:
      return kindMask(Pointer, Bubble, Amount, Sign, Message, Opened, Hand);
    case NewBubble:
      return kindMask(Site, Amount, Sign, Message, Opened, Hand);
    case Bubble:
      return kindMask(Site, Sign, Message, Opened, Hand);
    case Amount:
      return kindMask(Bubble, Amount, Sign, Message, Opened);
    case Sign:
      return kindMask(Opened);
    case Message:
      return kindMask(Amount, Sign, Message, Opened);
    case Site:
    case Opened:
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
  // Both sides are doubled: twice the distance between the centres against the sum of the full
  // sizes. On one axis 0..10 and 8..20 give 18 < 22, an overlap; 0..10 and 10..20 give 20 < 20, so
  // touching edges don't count.
  const glm::vec2 apart = glm::abs(a.low + a.high - b.low - b.high), both = (a.size() + b.size()) * share;
  return apart.x < both.x && apart.y < both.y;
}

OverlayPlace::OverlayPlace() { allPlaces.push_back(this); }
OverlayPlace::~OverlayPlace() { std::erase(allPlaces, this); }

void OverlayPlace::Take(OverlayKind kind, const engine::Box& box) {
  kind_ = kind;
  box_ = box;
  lastTakenFrame_ = engine::frameTime().frame;
}

// The extra frame covers places that are queried before their owner has taken them again in this
// frame. The initial -2 makes a new place unused even in frame 0.
bool OverlayPlace::isInUse() const { return engine::frameTime().frame - lastTakenFrame_ <= 1; }

bool OverlayPlace::IsFree(OverlayKind kind, const engine::Box& box, float share) const {
  return std::ranges::none_of(allPlaces, [&, avoided = kindsToAvoid(kind)](const OverlayPlace* other) {
    return other != this && (avoided & kindMask(other->kind_)) && other->isInUse() && Overlap(other->box_, box, share);
  });
}

bool OverlayPlace::IsShownByHand(const engine::Box& box) {
  return std::ranges::any_of(allPlaces, [&](const OverlayPlace* other) {
    return other->kind_ == Hand && other->isInUse() && Overlap(other->box_, box);
  });
}

// The cheapest way past one of the others, on any side; moving up costs the least.
glm::vec2 OverlayPlace::findDetour(OverlayKind kind, const engine::Box& wanted) const {
  constexpr float kGapUnits = 4, kCostDown = 1.6f, kCostAcross = 1.3f, kMinFreeShare = 0.9f;
  glm::vec2 best(0);
  float lowestCost = INFINITY;
  // Costs weigh the direction: 14 units down cost 22.4 and 14 across 18.2, so across wins, while
  // 14 up would cost 14. The cheap cost test comes first and spares the searches.
  const auto tryDetour = [&](const glm::vec2& detour) {
    const float cost = detour.x != 0  ? std::abs(detour.x) * kCostAcross
                       : detour.y < 0 ? -detour.y * kCostDown
                                      : detour.y;
    const engine::Box candidate = shiftedBox(wanted, detour);
    if (cost >= lowestCost || FreeRoom::VisibleShare(candidate) < kMinFreeShare || !IsFree(kind, candidate)) return;
    lowestCost = cost;
    best = detour;
  };
  for (const OverlayPlace* other : allPlaces) {
    if (other == this || !(kindsToAvoid(kind) & kindMask(other->kind_)) || !other->isInUse()) continue;
    tryDetour({0, other->box_.high.y - wanted.low.y + kGapUnits});
    tryDetour({0, other->box_.low.y - wanted.high.y - kGapUnits});
    tryDetour({other->box_.high.x - wanted.low.x + kGapUnits, 0});
    tryDetour({other->box_.low.x - wanted.high.x - kGapUnits, 0});
  }
  // Still zero if no candidate passed; the caller then stays at its wanted box although that is
  // blocked.
  return best;
}

// It keeps its detour until its own place has been free for a while, and slides there.
glm::vec2 OverlayPlace::MoveAside(OverlayKind kind, const engine::Box& wanted) {
  constexpr double kReturnsAfterSeconds = 1;
  constexpr float kSlideRate = 16;  // share of the remaining way per second
  // Must be read before Take below, which marks the place as in use.
  const bool appears = !isInUse();
  const double now = engine::frameTime().now;
  // While the wanted box is blocked this restarts the wait, so the second counts from the last
  // blocked frame.
  if (!IsFree(kind, wanted)) freeSince_ = now;
  if (appears || now - freeSince_ > kReturnsAfterSeconds) targetOffset_ = glm::vec2(0);
  if (!IsFree(kind, shiftedBox(wanted, targetOffset_))) targetOffset_ = findDetour(kind, wanted);
  const auto seconds = engine::frameSeconds();
  // The exponential makes the slide independent of the frame rate: at 1/60 s it covers about 23%
  // of the remaining way. Something that just appears starts at its target without sliding.
  currentOffset_ =
      appears ? targetOffset_ : glm::mix(currentOffset_, targetOffset_, 1 - std::exp(-kSlideRate * seconds));
  // Takes the final box, not the sliding one, so that others already avoid where it will end up.
  Take(kind, shiftedBox(wanted, targetOffset_));
  return currentOffset_;
}

}  // namespace game
