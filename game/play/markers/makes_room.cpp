#include "game/play/markers/makes_room.h"

#include <algorithm>
#include <glm/common.hpp>
#include <tuple>

#include "engine/scene/frame_time.h"
#include "engine/ui/label.h"
#include "game/input/input_system.h"
#include "game/ui/binding/show_animation.h"
#include "game/ui/context/free_room.h"

namespace game {

namespace {
constexpr float kFadeSeconds = 0.15f;  // to come or go
constexpr float kBetweenBubblesSeconds = 0.08f;
constexpr float kHidesBelowShare = 0.95f, kReturnsAtShare = 1.08f;  // distance as a share of its size
constexpr float kAfterHandSeconds = 3;                              // the hand keeps passing by
constexpr float kAfterOthersSeconds = 0.5f;  // an animal may hop back and forth in front of a sign
constexpr float kAfterBorderSeconds = 1;     // a hero may walk along the border of the free room
constexpr float kStaysInsideShare = 0.5f;    // share of the free room that a bubble needs to stay
std::vector<MakesRoom*> allBubbles;          // by age
}  // namespace

void MakesRoom::onCreated() { allBubbles.push_back(this); }
void MakesRoom::onDestroyed() {
  std::erase(allBubbles, this);
  for (MakesRoom* other : allBubbles)
    if (other->givesWayTo_ == this) other->givesWayTo_ = nullptr;
}

engine::Box MakesRoom::boxAmongBubbles() const {
  const glm::vec2 position(transform().localPosition());
  const float scale = pick().FullScale();
  const engine::Box plate = object().need<engine::Rect>().box();
  engine::Box box{position + plate.low * scale, position + plate.high * scale};
  if (!isOpen()) return box;
  const glm::vec2 details = Details->need<engine::Rect>().size() * scale;
  box.low.x = std::min(box.low.x, position.x - details.x / 2);
  box.high.x = std::max(box.high.x, position.x + details.x / 2);
  box.high.y += details.y;
  return box;
}

engine::Box MakesRoom::screenBox() const {
  const engine::Box box = boxAmongBubbles();
  const engine::Transform& among = object().parent()->transform();
  return {glm::vec2(among.toWorld(glm::vec3(box.low, 0))), glm::vec2(among.toWorld(glm::vec3(box.high, 0)))};
}

// How much of it is in the free room: 0 under the counters.
float MakesRoom::freeShare() const { return FreeRoom::VisibleShare(screenBox()); }

void ShowsTheWay::onLateUpdate() {
  const auto corners = object().need<engine::Rect>().corners();  // the hand is rotated
  engine::Box box{glm::vec2(corners[0]), glm::vec2(corners[0])};
  for (const glm::vec3& corner : corners) {
    box.low = glm::min(box.low, glm::vec2(corner));
    box.high = glm::max(box.high, glm::vec2(corner));
  }
  overlayPlace_.Take(OverlayKind::Hand, box);
}

// Checks for something more important than a bubble at this place.
void MakesRoom::checkSurroundings() {
  keepAwaySeconds_ -= engine::frameSeconds();
  if (gone() || !pick().IsWanted()) return;
  const engine::Box box = screenBox();
  const OverlayKind kind = isOpen() ? OverlayKind::Opened : isShown() ? OverlayKind::Bubble : OverlayKind::NewBubble;
  if (OverlayPlace::IsShownByHand(box))
    keepAwaySeconds_ = kAfterHandSeconds;
  else if (!isOpen() && freeShare() < (isShown() ? kStaysInsideShare : 1))
    keepAwaySeconds_ = std::max(keepAwaySeconds_, kAfterBorderSeconds);
  else if (keepAwaySeconds_ <= kAfterOthersSeconds &&
           !overlayPlace_.IsFree(kind, box, isShown() ? kHidesBelowShare : 1))
    keepAwaySeconds_ = kAfterOthersSeconds;
}

// Bubbles that come first in this order keep their place; the others are only compared with those that stay. While the
// player taps, visible ones come first, as the next tap may be meant for them.
void MakesRoom::arrange() {
  constexpr double kStaysAfterTouchSeconds = 1;
  const bool isTapping = engine::frameTime().now < InputSystem::Instance().TouchedAt + kStaysAfterTouchSeconds;
  struct Bubble {
    std::tuple<bool, bool, int32_t, bool, float, size_t> order;
    engine::Box box;
    MakesRoom* self;
  };
  static std::vector<Bubble> wanted, staying;  // static, to reuse their memory
  wanted.clear();
  staying.clear();
  for (size_t i = 0; i < allBubbles.size(); ++i) {
    MakesRoom& bubble = *allBubbles[i];
    bubble.hiddenBubbles_ = 0;
    bubble.isOverLimit_ = false;
    bubble.checkSurroundings();
    if (bubble.gone() || !bubble.pick().IsWanted() || bubble.TargetMoves) {
      bubble.givesWayTo_ = nullptr;
    } else {
      const bool isNew = !bubble.isShown();
      wanted.push_back({{!bubble.isOpen(), isTapping && isNew, -bubble.Weight, isNew, bubble.pick().Depth(), i},
                        bubble.boxAmongBubbles(),
                        &bubble});
    }
  }
  std::ranges::sort(wanted, {}, &Bubble::order);
  for (const Bubble& bubble : wanted) {
    const float share = bubble.self->givesWayTo_ ? kReturnsAtShare : kHidesBelowShare;
    const auto overlapping =
        std::ranges::find_if(staying, [&](const Bubble& other) { return Overlap(other.box, bubble.box, share); });
    bubble.self->givesWayTo_ = overlapping == staying.end() ? nullptr : overlapping->self;
    if (overlapping == staying.end()) {
      staying.push_back(bubble);
    } else if (overlapping->self->represents(*bubble.self)) {
      ++overlapping->self->hiddenBubbles_;
    }
  }
  constexpr int32_t kMaxBubblesInSight = 6;  // more would hide the city
  int32_t inSight = 0, coming = 0;
  for (const Bubble& bubble : staying) {
    bubble.self->isOverLimit_ =
        bubble.self->keepAwaySeconds_ <= 0 && bubble.self->freeShare() > 0 && ++inSight > kMaxBubblesInSight;
    if (!bubble.self->wasWanted_) bubble.self->waitSeconds_ = kBetweenBubblesSeconds * static_cast<float>(coming++);
  }
}

bool MakesRoom::represents(const MakesRoom& other) const {
  return CountBadge && other.givesWayTo_ == this && !other.gone() && other.object().name() == object().name();
}

std::vector<engine::Ref<GuitarPick>> MakesRoom::RepresentedPicks() const {
  std::vector<engine::Ref<GuitarPick>> represented;
  for (const MakesRoom* other : allBubbles)
    if (represents(*other)) represented.emplace_back(&other->pick());
  return represented;
}

// In each frame, the first bubble to be updated arranges all of them.
void MakesRoom::arrangeOncePerFrame() {
  static int64_t settledFrame = -1;
  if (std::exchange(settledFrame, engine::frameTime().frame) != engine::frameTime().frame) arrange();
}

void MakesRoom::onLateUpdate() {
  if (gone()) return;  // removed in this frame
  arrangeOncePerFrame();
  GuitarPick& bubble = pick();
  const float step = wasWanted_ ? engine::frameSeconds() / kFadeSeconds : 1;
  shownShare_ =
      std::clamp(shownShare_ + (givesWayTo_ || isOverLimit_ || keepAwaySeconds_ > 0 ? -step : step), 0.0f, 1.0f);
  wasWanted_ = bubble.IsWanted();
  bubble.RoomScale = !wasWanted_ || waitSeconds_ > 0 ? 0 : shownShare_;
  waitSeconds_ -= engine::frameSeconds();
  if (bubble.RoomScale > 0) overlayPlace_.Take(isOpen() ? OverlayKind::Opened : OverlayKind::Bubble, screenBox());
  if (!CountBadge) return;
  ShowAnimated(*CountBadge, hiddenBubbles_ > 0);
  if (hiddenBubbles_ == 0) return;  // the last number stays while it leaves
  if (auto* number = CountBadge->below<engine::Label>(engine::Search::All))
    number->setText(std::to_string(hiddenBubbles_ + 1));
}

}  // namespace game
