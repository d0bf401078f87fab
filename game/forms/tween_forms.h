// Promised functions for animations, with a sequence that the caller keeps.
#pragma once

#include "game/view/tween/tween.h"

namespace game::forms {

// Easing functions that only compute the value.
struct EaseFunctionsSet {
// Defines one function that passes its arguments to Eased. The function's name and the Ease value
// are separate because they can differ, as with EaseLinear and Linear.
#define GAME_EASE(name, ease) \
  static float name(float start, float end, float ratio) { return Eased(Ease::ease, start, end, ratio); }
// Makes three functions from one shape: Quad gives EaseInQuad, EaseOutQuad and EaseInOutQuad. The
// Ease values must have the same names.
#define GAME_EASES(shape)                 \
  GAME_EASE(EaseIn##shape, EaseIn##shape) \
  GAME_EASE(EaseOut##shape, EaseOut##shape) GAME_EASE(EaseInOut##shape, EaseInOut##shape)
  GAME_EASE(EaseLinear, Linear)
  GAME_EASE(EaseSingleBounce, EaseSingleBounce)
  GAME_EASE(EaseBezierCubic, EaseBezierCubic)
  GAME_EASES(Quad)
  GAME_EASES(Cubic)
  GAME_EASES(Quart)
  GAME_EASES(Quint)
  GAME_EASES(Sine)
  GAME_EASES(Expo)
  GAME_EASES(Circ)
  GAME_EASES(Back)
  GAME_EASES(Elastic)
  GAME_EASES(Bounce)
#undef GAME_EASES
#undef GAME_EASE
};

struct QTween {
  static constexpr Ease DEFAULT_EASE = Ease::EaseOutExpo;
  static constexpr int32_t MAX_TWEENS_SIZE = 2000, DEFAULT_POOL_SIZE = 1000;  // not enforced
  static std::shared_ptr<Sequence> CreateSequence(bool autoStart = true) {
    return std::make_shared<Sequence>(autoStart);
  }
  static std::shared_ptr<Group> CreateGroup(bool autoStart = true) { return std::make_shared<Group>(autoStart); }
};

// Animates numbers and makes delayed calls. A sequence animates one number: a new animation cancels its previous one.
class TweenHelper {
 public:
  using Kept = std::shared_ptr<Sequence>;
  explicit TweenHelper(engine::SceneObject& host) : host_(host) {}

  void TweenFloat(Kept& tweenSequence, float targetValue, float currentValue, float duration, Ease easeType,
                  std::function<void(float)> callback, std::function<void()> complete) {
    // The target comes before the current value in this signature, but Number takes the start
    // first, so the two are swapped here. The 0 stands between the callbacks, so `complete` must
    // stay last.
    restarted(tweenSequence)
        .Number(host_, currentValue, targetValue, duration, easeType, std::move(callback), 0, std::move(complete));
  }
  void LinearTweenFloat(Kept& tweenSequence, float targetValue, float currentValue, float duration,
                        std::function<void(float)> callback, std::function<void()> complete) {
    TweenFloat(tweenSequence, targetValue, currentValue, duration, Ease::Linear, std::move(callback),
               std::move(complete));
  }
  void CallbackLater(Kept& tweenSequence, float duration, std::function<void()> complete) {
    // Uses the same restart as the animations: a delayed call on a sequence cancels the number it
    // was animating, and a later animation cancels the waiting call. Separate sequences are needed
    // to run both.
    restarted(tweenSequence).WaitFor(host_, duration, std::move(complete));
  }

 private:
  // Takes the caller's pointer by reference, so a sequence created on first use is stored there
  // and found again by the next call. Reset comes before anything is added, which is what cancels
  // the earlier work. The returned reference relies on the caller keeping that pointer.
  static Sequence& restarted(Kept& sequence) {
    if (!sequence) sequence = QTween::CreateSequence();
    sequence->Reset();
    return *sequence;
  }
  const engine::Ref<engine::SceneObject> host_;
};

}  // namespace game::forms
