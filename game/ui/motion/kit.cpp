/*
 * Animates widgets as they appear, swell or count. Arrives builds its moves when it is enabled,
 * according to `how`, and drops them and restores the widget when it is disabled. Swells plays a
 * short pulse on request, and UICountBinder runs from the number on display to a newly bound one.
 * Each keeps its sequences as members, so that they can be cut short.
 */
#include "game/ui/motion/kit.h"

#include "base/text/format.h"
#include "game/shell/short_number.h"
#include "game/shell/words.h"
#include "game/ui/binding/text_binders.h"
#include "game/ui/motion/button_shine.h"

namespace game {

using engine::Ref;
using engine::SceneObject;
using glm::vec3;

static void setSize(SceneObject& object, const glm::vec2& size) { object.transform().setLocalScale(vec3(size, 1)); }

// Too small, a little too large, right.
void Arrives::grow(SceneObject& object, float from, float over, float seconds, float after) {
  // The first 60% of the time goes to the overshoot and the rest to settling. Stamp comes from the
  // other side: from 1.7 down to 0.92 in 0.132 seconds, then up to 1 in 0.088.
  auto& move = *moves_.emplace_back(std::make_unique<Sequence>());
  setSize(object, glm::vec2(from));
  move.ScaleTo(object, vec3(over, over, 1), seconds * 0.6f, Ease::EaseOutQuad, after);
  move.ScaleTo(object, vec3(1), seconds * 0.4f, Ease::EaseInOutSine);
}

void Arrives::onEnabled() {
  const auto rises = [this](SceneObject& object, float by, float seconds, float after) {
    const vec3 place = object.transform().localPosition();
    // Noted before the object is lowered, as onDisabled puts it back here.
    places_.emplace_back(object, place);
    object.transform().setLocalPosition(place - vec3(0, by, 0));
    auto& move = *moves_.emplace_back(std::make_unique<Sequence>());
    move.Custom(
        object, seconds, {},
        [object = Ref<SceneObject>(object), place, by](float share) {
          object->transform().setLocalPosition(place - vec3(0, eased(Ease::EaseOutCubic, by, 0, share), 0));
        },
        after);
  };
  switch (how) {
    case How::Dialog:
      grow(object(), 0.8f, 1.03f, 0.25f, delay);
      return rises(object(), 60, 0.25f, delay);
    case How::Parts:
      // Each part starts 0.04 seconds after the one before, so the third waits 0.08 beyond the
      // delay.
      for (size_t i = 0; i < object().children().size(); ++i)
        rises(*object().children()[i], 26, 0.25f, delay + 0.04f * static_cast<float>(i));
      return;
    case How::Hop: {
      auto& move = *moves_.emplace_back(std::make_unique<Sequence>());
      move.ScaleTo(object(), {1.1f, 0.82f, 1}, 0.07f, Ease::EaseOutQuad, delay);
      move.ScaleTo(object(), {0.95f, 1.08f, 1}, 0.12f, Ease::EaseOutQuad);
      move.ScaleTo(object(), {1.04f, 0.93f, 1}, 0.13f, Ease::EaseInQuad);
      return move.ScaleTo(object(), vec3(1), 0.1f, Ease::EaseInOutSine);
    }
    case How::Stamp:
      return grow(object(), 1.7f, 0.92f, 0.22f, delay);
    case How::Unroll: {
      auto& move = *moves_.emplace_back(std::make_unique<Sequence>());
      setSize(object(), {1, 0});
      move.ScaleTo(object(), {1, 1.16f, 1}, 0.16f, Ease::EaseOutQuad, delay);
      return move.ScaleTo(object(), vec3(1), 0.12f, Ease::EaseInOutSine);
    }
  }
}

// It may be hidden in the middle of its way, and must be right the next time.
void Arrives::onDisabled() {
  // The moves go first, so that none can shift an object after it has been put back.
  moves_.clear();
  for (const auto& [object, place] : places_) {
    if (object) object->transform().setLocalPosition(place);
  }
  places_.clear();
  // Parts moves only the children and never scales, so the object's own scale is left alone.
  if (how != How::Parts) setSize(object(), glm::vec2(1));
}

void Swells::Swell() {
  // A call during a swell replaces it instead of queueing behind it.
  swell_.Reset();
  swell_.ScaleTo(object(), {size, size, 1}, 0.08f, Ease::EaseOutQuad);
  swell_.ScaleTo(object(), vec3(1), 0.15f, Ease::EaseInOutSine);
}

void Swells::onDisabled() {
  swell_.Reset();
  setSize(object(), glm::vec2(1));
}

void UICountBinder::show(int64_t number) {
  // Kept even without a label, because the next count starts from it.
  shown_ = number;
  constexpr int64_t kTooLong = 10'000'000;  // for a counter
  engine::Label* label = widget(_target);
  if (!label) return;
  // 9,999,999 is the last number written in full.
  label->setText(number < kTooLong ? base::format(playersCulture(), stringFormat, number) : ShortNumber(number));
}

void UICountBinder::OnBind() {
  const auto number = numberIn(value(bindProperty));
  if (!number) return;
  const auto to = static_cast<int64_t>(*number);
  // The same number bound again must not restart a count that is under way.
  if (to == to_) return;
  const bool first = !std::exchange(to_, to);
  run_.Reset();
  if (first || duration <= 0 || !object().active()) return show(to);
  // Starts from what is on display, so a new number in the middle of a count causes no jump. From
  // 100 to 200, half the time shows 175, as the easing is fast at first.
  run_.Custom(object(), duration, {}, [this, from = shown_, to](float share) {
    const double way = eased(Ease::EaseOutQuad, 0, 1, share);
    // The last step shows the target itself, free of rounding through double.
    show(share >= 1 ? to : from + static_cast<int64_t>(static_cast<double>(to - from) * way));
  });
}

void registerMotionKit() {
  engine::registerComponent<Arrives>();
  engine::registerComponent<Swells>();
  engine::registerComponent<ButtonShine>();
  engine::registerComponent<UICountBinder>();
}

}  // namespace game
