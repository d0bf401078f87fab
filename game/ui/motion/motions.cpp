#include "game/ui/motion/motions.h"

#include <cmath>

#include "base/text/format.h"
#include "engine/scene/frame_time.h"
#include "engine/ui/opacity_group.h"
#include "game/shell/short_number.h"
#include "game/shell/translate.h"
#include "game/ui/binding/text_binders.h"
#include "game/ui/motion/arrival.h"
#include "game/ui/motion/button_shine.h"
#include "game/ui/motion/rewrites.h"
#include "game/ui/motion/unfolds.h"

namespace game {

using engine::Ref;
using engine::SceneObject;
using glm::vec3;

static void setSize(SceneObject& object, const glm::vec2& size) { object.transform().setLocalScale(vec3(size, 1)); }

constexpr float kUnseenScale = 1e-3f;  // not 0: widgets still measure themselves

Sequence& Arrives::addMove() { return *moves_.emplace_back(std::make_unique<Sequence>()); }

// Starts a move at scale `size`, hidden until `after` has passed.
Sequence& Arrives::startAtScale(SceneObject& object, const glm::vec2& size, float after) {
  Sequence& move = addMove();
  if (after > 0) {
    setSize(object, glm::vec2(kUnseenScale));
    move.WaitFor(object, after, [object = Ref<SceneObject>(object), size] { setSize(*object, size); });
  } else {
    setSize(object, size);
  }
  return move;
}

// Starts too small, overshoots a little, then settles.
void Arrives::grow(float from, float peak, float seconds) {
  Sequence& move = startAtScale(object(), glm::vec2(from), delay);
  move.ScaleTo(object(), vec3(peak, peak, 1), seconds * 0.6f, Ease::EaseOutQuad);
  move.ScaleTo(object(), vec3(1), seconds * 0.4f, Ease::EaseInOutSine);
}

// Starts large, but never so large that words leave the screen. Their width is measured late, as binders set the text
// only after this has begun.
void Arrives::stamp() {
  static constexpr float kLargestScale = 1.7f, kPressedScale = 0.92f;
  const Ref<SceneObject> self(object());
  const auto from = [self] {
    const auto* rect = self->get<engine::Rect>();
    auto* words = self->get<engine::Label>();
    const float width = rect && words ? words->sizeWish(0).liked : 0;
    return width > 0 ? std::clamp(rect->size().x / width, 1.0f, kLargestScale) : kLargestScale;
  };
  Sequence& move = startAtScale(object(), glm::vec2(kUnseenScale), delay);
  move.Custom(object(), 0.13f, {}, [self, from](float share) {
    setSize(*self, glm::vec2(Eased(Ease::EaseOutQuad, from(), kPressedScale, share)));
  });
  move.ScaleTo(object(), vec3(1), 0.09f, Ease::EaseInOutSine);
}

void Arrives::rise(SceneObject& object, float height, float after) {
  const vec3 position = object.transform().localPosition();
  object.transform().setLocalPosition(position - vec3(0, height, 0));
  addMove().Custom(
      object, 0.25f, {},
      [object = Ref<SceneObject>(object), position, height](float share) {
        object->transform().setLocalPosition(position - vec3(0, Eased(Ease::EaseOutCubic, height, 0, share), 0));
      },
      after);
}

// The distance that moves a sheet below the screen; 0 if it is not at the lower edge.
static float distanceBelowScreen(const SceneObject& sheet) {
  constexpr float kSpareHeight = 300;  // room for a figure on top, and for a screen a little longer than its parent
  const auto* rect = sheet.get<engine::Rect>();
  const engine::Rect* parent = rect ? rect->above() : nullptr;
  if (!parent || rect->anchorMin().y > 0) return 0;
  return sheet.transform().localPosition().y + rect->box().high.y - parent->box().low.y + kSpareHeight;
}

bool Arrives::slideInFromBelow() {
  constexpr float kUnmeasuredHeight = 900;  // of a sheet whose words are not laid out yet
  const float distance = distanceBelowScreen(object());
  if (distance <= 0) return false;
  auto& rect = object().need<engine::Rect>();
  restingPlace_ = rect.anchored();
  rect.setAnchored(*restingPlace_ - vec3(0, std::max(distance, kUnmeasuredHeight), 0));
  addMove().LocalMoveTo(object(), *restingPlace_, 0.25f, Ease::EaseOutCubic, delay);
  return true;
}

// Pieces that fill the screen measure it first, so it stays invisible for two frames.
engine::Routine Arrives::cover(Ref<Arrives> self) {
  const Ref<engine::OpacityGroup> group(&self->object().getOrAdd<engine::OpacityGroup>());
  group->alpha = 0;
  co_yield engine::NextFrame{};
  co_yield engine::NextFrame{};
  if (!self || !group) co_return;
  group->alpha = 1;
  if (self->object().active()) self->slideInFromBelow();
}

void Arrives::fallAndTremble() {
  constexpr float kFallHeight = 420, kFallSeconds = 0.23f, kTrembleSeconds = 0.15f, kTrembleDegrees = 2.5f;
  Sequence& move = startAtScale(object(), glm::vec2(1), delay);
  const vec3 position = object().transform().localPosition();
  const auto fall = [self = Ref<SceneObject>(object()), position](float share) {
    self->transform().setLocalPosition(position + vec3(0, kFallHeight * (1 - share * share), 0));
  };
  fall(0);            // it becomes visible one frame before it moves
  fade(0, 1, 0.08f);  // on tall screens it starts below the upper edge
  move.Custom(object(), kFallSeconds, {}, fall);
  move.ScaleTo(object(), {1.09f, 0.84f, 1}, 0.04f, Ease::EaseOutQuad);
  move.ScaleTo(object(), vec3(1), 0.14f, Ease::EaseInOutSine);
  move.ScaleTo(object(), {1.06f, 0.88f, 1}, 0.08f, Ease::EaseOutQuad);
  move.Custom(object(), kTrembleSeconds, {}, [self = Ref<SceneObject>(object())](float share) {
    self->transform().setLocalEuler({0, 0, share < 1 ? kTrembleDegrees * std::sin(share * 18.85f) : 0});
  });
}

static void hideClosedChest(const SceneObject& opened) {
  if (!opened.parent()) return;
  for (SceneObject* sibling : opened.parent()->children()) {
    const auto* piece = sibling->get<Arrives>();
    if (piece && piece->how == Arrives::How::Chest) sibling->getOrAdd<engine::OpacityGroup>().alpha = 0;
  }
}

// Turns the lid of an opening chest, from almost shut to beyond its place and back.
static void liftLid(Sequence& move, SceneObject& chest, float delay) {
  constexpr float kShutDegrees = -75, kOvershootDegrees = 9, kLiftSeconds = 0.12f, kSettleSeconds = 0.13f;
  const auto turn = [self = Ref<SceneObject>(&chest)](float angle) {
    if (SceneObject* lid = self->find("Lid")) lid->transform().setLocalEuler({angle, 0, 0});
  };
  move.Number(chest, kShutDegrees, kOvershootDegrees, kLiftSeconds, Ease::EaseOutQuad, turn, delay);
  move.Number(chest, kOvershootDegrees, 0, kSettleSeconds, Ease::EaseInOutSine, turn);
}

void Arrives::openChest() {
  // The same delay as below, so that no frame shows both chests, or none.
  addMove().WaitFor(object(), delay, [self = Ref<SceneObject>(object())] { hideClosedChest(*self); });
  liftLid(addMove(), object(), delay);
  Sequence& move = startAtScale(object(), {1.04f, 0.85f}, delay);
  move.ScaleTo(object(), {0.97f, 1.14f, 1}, 0.12f, Ease::EaseOutQuad);
  move.ScaleTo(object(), vec3(1), 0.13f, Ease::EaseInOutSine);
}

void Arrives::hop() {
  Sequence& move = startAtScale(object(), delay > 0 ? glm::vec2(1.1f, 0.3f) : glm::vec2(1), delay);
  move.ScaleTo(object(), {1.1f, 0.82f, 1}, 0.07f, Ease::EaseOutQuad);
  move.ScaleTo(object(), {0.95f, 1.08f, 1}, 0.12f, Ease::EaseOutQuad);
  move.ScaleTo(object(), {1.04f, 0.93f, 1}, 0.13f, Ease::EaseInQuad);
  move.ScaleTo(object(), vec3(1), 0.1f, Ease::EaseInOutSine);
}

void Arrives::unroll() {
  Sequence& move = startAtScale(object(), {1, 0}, delay);
  move.ScaleTo(object(), {1, 1.16f, 1}, 0.16f, Ease::EaseOutQuad);
  move.ScaleTo(object(), vec3(1), 0.12f, Ease::EaseInOutSine);
}

void Arrives::raiseParts() {
  for (size_t i = 0; i < object().children().size(); ++i) {
    SceneObject& part = *object().children()[i];
    const float after = delay + 0.04f * static_cast<float>(i);
    remember(part);
    const vec3 size = part.transform().localScale();
    startAtScale(part, glm::vec2(kUnseenScale), 0).ScaleTo(part, size, 0.1f, Ease::EaseOutQuad, after);
    rise(part, 26, after);
  }
}

void Arrives::remember(SceneObject& object) {
  restingPieces_.push_back({object, object.transform().localPosition(), object.transform().localScale()});
}

// Cards are opaque from their first frame: otherwise the card that they replace would shine through.
void Arrives::onEnabled() {
  shownInFrame_ = engine::frameTime().frame;
  switch (how) {
    case How::Dialog:
      if (slideInFromBelow()) return;
      remember(object());
      grow(0.8f, 1.03f, 0.25f);
      return rise(object(), 60, delay);
    case How::Parts:
      return raiseParts();
    case How::Hop:
      return hop();
    case How::Stamp:
      return stamp();
    case How::Unroll:
      return unroll();
    case How::Pop:
      return grow(0.5f, 1.14f, 0.25f);
    case How::Chest:
      remember(object());
      return fallAndTremble();
    case How::Opens:
      return openChest();
    case How::Cover:
      return void(start(cover(Ref<Arrives>(this))));
    case How::Light:
      fade(0, 1, 0.2f);
      return grow(kUnseenScale, 1, 0.4f);
    case How::Dark:
      return fade(0, 1, 0.2f);
    case How::Swap:
      if (isStateChange_) grow(0.92f, 1.02f, 0.18f);
      return;
  }
}

void Arrives::fade(float from, float to, float seconds) {
  auto& group = object().getOrAdd<engine::OpacityGroup>();
  group.alpha = from;
  addMove().Number(
      object(), from, to, seconds, Ease::Linear, [&group](float now) { group.alpha = now; }, delay);
}

// Starts from the current place.
void Arrives::Leave(float seconds) {
  moves_.clear();
  if (how == How::Dark || how == How::Light) return fade(object().getOrAdd<engine::OpacityGroup>().alpha, 0, seconds);
  Sequence& move = addMove();
  // A figure behind a sheet sinks with it: shrinking, it would float over the city.
  const bool sinks = how == How::Dialog || how == How::Cover || (how == How::Hop && !isLeaving_);
  const float distance = sinks ? distanceBelowScreen(object()) : 0;
  if (distance > 0) {
    const vec3 from = object().need<engine::Rect>().anchored();
    if (!restingPlace_) restingPlace_ = from;
    return move.LocalMoveTo(object(), from - vec3(0, distance, 0), seconds, Ease::EaseInQuad);
  }
  if (how != How::Parts) return move.ScaleTo(object(), vec3(kUnseenScale), seconds, Ease::EaseInQuad);
  for (SceneObject* part : object().children()) addMove().ScaleTo(*part, vec3(kUnseenScale), seconds, Ease::EaseInQuad);
}

void Arrives::Show(bool isShown) {
  constexpr float kSeconds = 0.1f;
  SceneObject& piece = object();
  if (isShown == (piece.activeSelf() && !isLeaving_)) return;
  if (isShown || how == How::Swap || !piece.active() || engine::frameTime().frame <= shownInFrame_ + 1) {
    piece.setActive(false);  // ends its leaving
    isStateChange_ = isShown;
    return piece.setActive(isShown);
  }
  isLeaving_ = true;
  Leave(kSeconds);
  piece.getOrAdd<engine::OpacityGroup>().takesTouches = false;  // they belong to what replaces it
  addMove().WaitFor(piece, kSeconds, [&piece] { piece.setActive(false); });
}

void PlayExits(SceneObject& object, float seconds) {
  if (auto* piece = object.get<Arrives>()) return piece->Leave(seconds);
  for (SceneObject* child : object.children()) {
    if (child->active()) PlayExits(*child, seconds);
  }
}

// It may be hidden in the middle of a move, and must be in place the next time.
void Arrives::onDisabled() {
  moves_.clear();
  if (std::exchange(isLeaving_, false)) {
    // Missing if the whole object is being destroyed.
    if (auto* group = object().get<engine::OpacityGroup>()) group->takesTouches = true;
    object().setActive(false);
  }
  for (const Home& home : restingPieces_) {
    if (!home.object) continue;
    home.object->transform().setLocalPosition(home.place);
    home.object->transform().setLocalScale(home.size);
  }
  restingPieces_.clear();
  auto* rect = object().get<engine::Rect>();
  if (const auto restingPlace = std::exchange(restingPlace_, {}); restingPlace && rect)
    rect->setAnchored(*restingPlace);
  if (how != How::Parts) setSize(object(), glm::vec2(1));
  if (auto* group = how == How::Light ? object().get<engine::OpacityGroup>() : nullptr) group->alpha = 1;
}

void Swells::Swell() {
  swell_.Reset();
  swell_.ScaleTo(object(), {size, size, 1}, 0.08f, Ease::EaseOutQuad);
  swell_.ScaleTo(object(), vec3(1), 0.15f, Ease::EaseInOutSine);
}

void Swells::onDisabled() {
  swell_.Reset();
  setSize(object(), glm::vec2(1));
}

void UICountBinder::show(int64_t number) {
  shownNumber_ = number;
  constexpr int64_t kFirstShortened = 10'000'000;  // longer numbers don't fit a counter
  engine::Label* label = widget(_target);
  if (!label) return;
  const bool isShort = stringFormat.empty() || number >= kFirstShortened;
  label->setText(isShort ? CounterNumber(number) : base::format(PlayersCulture(), stringFormat, number));
}

void UICountBinder::OnBind() {
  const auto number = NumberIn(value(bindProperty));
  if (!number) return;
  const auto to = static_cast<int64_t>(*number);
  if (to == targetNumber_) return;
  const bool isFirst = !std::exchange(targetNumber_, to);
  if (isFirst || duration <= 0 || !object().active()) {
    countSequence_.Reset();
    return show(to);
  }
  if (countSequence_.IsRunning()) return;  // it continues to the new number, as each frame may bring another one
  countSequence_.Custom(object(), duration, {}, [this, from = shownNumber_](float share) {
    const double progress = Eased(Ease::EaseOutQuad, 0, 1, share);
    const int64_t target = *targetNumber_;
    show(share >= 1 ? target : from + static_cast<int64_t>(static_cast<double>(target - from) * progress));
  });
}

}  // namespace game
