/*
 * Translates the promised curve names into the curves that the tweens offer. A value without an
 * equivalent is reported on the console and replaced, so the caller gets a usable curve in either
 * case.
 */
#include "game/forms/ease_type.h"

#include <array>

#include "engine/device/console.h"

namespace game::forms {

// Indexed by the number of the EaseType, so the order must be that of the enum and a new value
// needs its name at the same place.
static constexpr std::array kNames = {
    "Linear",           "EaseInSine",     "EaseOutSine",  "EaseInOutSine",  "EaseInQuad",     "EaseOutQuad",
    "EaseInOutQuad",    "EaseInCubic",    "EaseOutCubic", "EaseInOutCubic", "EaseInQuart",    "EaseOutQuart",
    "EaseInOutQuart",   "EaseInQuint",    "EaseOutQuint", "EaseInOutQuint", "EaseInExpo",     "EaseOutExpo",
    "EaseInOutExpo",    "EaseInCirc",     "EaseOutCirc",  "EaseInOutCirc",  "EaseInElastic",  "EaseOutElastic",
    "EaseInOutElastic", "EaseInBack",     "EaseOutBack",  "EaseInOutBack",  "EaseInBounce",   "EaseOutBounce",
    "EaseInOutBounce",  "AnimationCurve", "EaseInStrong", "EaseOutStrong",  "EaseInOutStrong"};

Ease EaseTypeExt::Convert(EaseType type) {
  switch (type) {
    using enum EaseType;
    case Linear:
      return Ease::Linear;
    case EaseInSine:
      return Ease::EaseInSine;
    case EaseOutSine:
      return Ease::EaseOutSine;
    case EaseInQuad:
      return Ease::EaseInQuad;
    case EaseOutQuad:
      return Ease::EaseOutQuad;
    case EaseInOutQuad:
      return Ease::EaseInOutQuad;
    case EaseInCubic:
      return Ease::EaseInCubic;
    case EaseOutCubic:
      return Ease::EaseOutCubic;
    case EaseInOutCubic:
      return Ease::EaseInOutCubic;
    case EaseInExpo:
      return Ease::EaseInExpo;
    case EaseOutExpo:
      return Ease::EaseOutExpo;
    case EaseInBack:
      return Ease::EaseInBack;
    case EaseOutBack:
      return Ease::EaseOutBack;
    // The one case whose target has a different name.
    case EaseOutBounce:
      return Ease::EaseSingleBounce;
    default:
      break;
  }
  // A negative value turns into a huge number here and fails the bound check below, so -1 is
  // printed as "-1". EaseInOutSine has number 3, is logged by name and becomes EaseOutExpo.
  const auto number = static_cast<size_t>(type);
  engine::writeConsole(engine::ConsoleKind::Error,
                       "obsolete and unknown EaseType=" +
                           (number < kNames.size() ? kNames[number] : std::to_string(static_cast<int32_t>(type))),
                       "EaseType");
  return Ease::EaseOutExpo;
}

}  // namespace game::forms
