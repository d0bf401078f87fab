// Easing curves between two values; `share` is the elapsed fraction of the time. Only `Linear` clamps it to 0..1. The
// exponential curves end a thousandth short of the target.
#pragma once

#include <cstdint>

#include "base/data/names.h"

namespace game {

// Names the easing curves and turns each name into a function. EaseFunctionOf gives a plain
// function pointer, which a caller can look up once and then call in each frame, while Eased looks
// it up on every call. The Names table below ties each enumerator to its text, so a new curve
// needs an entry there as well as here. Values are numbered by position from 0, so inserting one
// in the middle renumbers those after it.
enum class Ease : int32_t {
  Linear,
  EaseOutQuad,
  EaseInQuad,
  EaseInOutQuad,
  EaseInCubic,
  EaseOutCubic,
  EaseInOutCubic,
  EaseOutSine,
  EaseInSine,
  EaseInOutSine,
  EaseInBack,
  EaseOutBack,
  EaseInOutBack,
  EaseSingleBounce,  // to the end and back
  EaseInExpo,
  EaseOutExpo,
  EaseInOutExpo,
  EaseBezierCubic,
  EaseInElastic,
  EaseOutElastic,
  EaseInOutElastic,
  EaseInBounce,
  EaseOutBounce,
  EaseInOutBounce,
  EaseInCirc,
  EaseOutCirc,
  EaseInOutCirc,
  EaseInQuart,
  EaseOutQuart,
  EaseInOutQuart,
  EaseOutQuint,
  EaseInQuint,
  EaseInOutQuint,
};

using EaseFunction = float (*)(float start, float end, float share);
EaseFunction EaseFunctionOf(Ease ease);
inline float Eased(Ease ease, float start, float end, float share) { return EaseFunctionOf(ease)(start, end, share); }

}  // namespace game

template <>
struct base::Names<game::Ease> {
  using E = game::Ease;
// The text is made from the enumerator itself, so GAME_EASE(Linear) becomes { "Linear", E::Linear
// } and the two cannot differ.
#define GAME_EASE(name) \
  { #name, E::name }
  // Same order as the enum. The compiler does not notice an enumerator that is left out here.
  static constexpr EnumName list[] = {
      GAME_EASE(Linear),           GAME_EASE(EaseOutQuad),      GAME_EASE(EaseInQuad),     GAME_EASE(EaseInOutQuad),
      GAME_EASE(EaseInCubic),      GAME_EASE(EaseOutCubic),     GAME_EASE(EaseInOutCubic), GAME_EASE(EaseOutSine),
      GAME_EASE(EaseInSine),       GAME_EASE(EaseInOutSine),    GAME_EASE(EaseInBack),     GAME_EASE(EaseOutBack),
      GAME_EASE(EaseInOutBack),    GAME_EASE(EaseSingleBounce), GAME_EASE(EaseInExpo),     GAME_EASE(EaseOutExpo),
      GAME_EASE(EaseInOutExpo),    GAME_EASE(EaseBezierCubic),  GAME_EASE(EaseInElastic),  GAME_EASE(EaseOutElastic),
      GAME_EASE(EaseInOutElastic), GAME_EASE(EaseInBounce),     GAME_EASE(EaseOutBounce),  GAME_EASE(EaseInOutBounce),
      GAME_EASE(EaseInCirc),       GAME_EASE(EaseOutCirc),      GAME_EASE(EaseInOutCirc),  GAME_EASE(EaseInQuart),
      GAME_EASE(EaseOutQuart),     GAME_EASE(EaseInOutQuart),   GAME_EASE(EaseOutQuint),   GAME_EASE(EaseInQuint),
      GAME_EASE(EaseInOutQuint)};
#undef GAME_EASE
};
