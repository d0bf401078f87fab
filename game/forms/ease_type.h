// The promised names of easing curves. A few have an equivalent in `Ease`; the others use a soft end instead.
#pragma once

#include "game/view/tween/ease.h"

namespace game::forms {

enum class EaseType : int32_t {
  Linear,
  EaseInSine,
  EaseOutSine,
  EaseInOutSine,
  EaseInQuad,
  EaseOutQuad,
  EaseInOutQuad,
  EaseInCubic,
  EaseOutCubic,
  EaseInOutCubic,
  EaseInQuart,
  EaseOutQuart,
  EaseInOutQuart,
  EaseInQuint,
  EaseOutQuint,
  EaseInOutQuint,
  EaseInExpo,
  EaseOutExpo,
  EaseInOutExpo,
  EaseInCirc,
  EaseOutCirc,
  EaseInOutCirc,
  EaseInElastic,
  EaseOutElastic,
  EaseInOutElastic,
  EaseInBack,
  EaseOutBack,
  EaseInOutBack,
  EaseInBounce,
  EaseOutBounce,
  EaseInOutBounce,
  AnimationCurve,
  EaseInStrong,
  EaseOutStrong,
  EaseInOutStrong,
};

struct EaseTypeExt {
  static Ease Convert(EaseType type);
};

}  // namespace game::forms
