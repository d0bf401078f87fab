/*
 * Turns an ease number into a function that gives the value between a start and an end for a share
 * of the way. Most curves are written once in their slow-start form; `out` and `inOut` derive the
 * others by mirroring, and `between` stretches the shape to the two values. EaseFunctionOf picks
 * the finished function from a table by its position.
 */
#include "game/view/tween/ease.h"

#include <algorithm>
#include <cmath>

#include "base/error/error.h"

namespace game {

namespace {

constexpr float kPi = 3.1415927f;
using Shape = float (*)(float t);  // maps 0 to 1 onto 0 to 1

template <Shape shape>
float between(float start, float end, float share) {
  // From 10 to 20 with a shape value of 0.25 gives 12.5. Shapes may leave the range of 0 to 1, and
  // then the value passes the start or the end.
  return start + (end - start) * shape(share);
}

// Uses `in` for the first half, and its mirror image for the second.
template <Shape in>
float inOut(float t) {
  // With the square at t = 0.75, the second half gives 1 - 0.5 * 0.25 = 0.875.
  return t < 0.5f ? 0.5f * in(2 * t) : 1 - 0.5f * in(2 - 2 * t);
}
template <Shape in>
float out(float t) {
  return 1 - in(1 - t);
}

// The only shape that limits its input; the others rely on a share from 0 to 1.
float linear(float t) { return std::clamp(t, 0.0f, 1.0f); }
template <int power>
float raised(float t) {
  float result = t;
  for (int i = 1; i < power; ++i) result *= t;
  return result;
}
float sine(float t) { return 1 - std::cos(t * kPi / 2); }
// Beyond 1 the root would be of a negative number, and the result not a number.
float circ(float t) { return 1 - std::sqrt(1 - t * t); }
// Goes backwards first: at t = 0.5 it is about -0.09.
float back(float t) { return t * t * (2.70158f * t - 1.70158f); }
float inOutBack(float t) {
  if (t == 0 || t == 1) return t;
  const auto half = [](float u) { return 0.5f * u * u * (3.5949094f * u - 2.5949094f); };
  return t < 0.5f ? half(2 * t) : 1 - half(2 - 2 * t);
}
// Reaches 1 at the middle and is 0 again at t = 1, so the value ends at the start, not at the end.
float singleBounce(float t) { return 4 * (t - t * t); }
float expo(float t) { return std::exp2(10 * (t - 1)); }
float elastic(float t) {
  // Fixes both ends exactly; the formula alone would give about -0.0005 at 0.
  if (t <= 0 || t >= 1) return t <= 0 ? 0.0f : 1.0f;
  return -std::exp2(10 * (t - 1)) * std::sin((t - 1.075f) * 2 * kPi / 0.3f);
}
float outBounce(float t) {
  if (t <= 0 || t >= 1) return t <= 0 ? 0.0f : 1.0f;
  constexpr float k = 7.5625f;
  // Four parabolas that meet at height 1. At t = 0.3636 the first has risen to 1, and the second
  // leaves from there, sinks to 0.75 and comes back.
  const auto arc = [t](float middle, float lift) { return k * (t - middle) * (t - middle) + lift; };
  if (t < 0.36363637f) return arc(0, 0);
  if (t < 0.72727275f) return arc(0.54545456f, 0.75f);
  if (t < 0.9090909090909091) return arc(0.8181818f, 0.9375f);
  return arc(0.95454544f, 0.984375f);
}
float inBounce(float t) { return 1 - outBounce(1 - t); }

// The inner control values depend only on the distance, not on the start value.
float bezierCubic(float start, float end, float t) {
  const float s = 1 - t, way = end - start;
  return s * s * s * start + 3 * s * s * t * (0.55f * way) + 3 * s * t * t * (0.45f * way) + t * t * t * end;
}

// The order must be that of the Ease values, as the number is the index.
constexpr EaseFunction kEases[] = {
    between<linear>,
    between<out<raised<2>>>,
    between<raised<2>>,
    between<inOut<raised<2>>>,
    between<raised<3>>,
    between<out<raised<3>>>,
    between<inOut<raised<3>>>,
    between<out<sine>>,
    between<sine>,
    between<inOut<sine>>,
    between<back>,
    between<out<back>>,
    between<inOutBack>,
    between<singleBounce>,
    between<expo>,
    between<out<expo>>,
    between<inOut<expo>>,
    bezierCubic,
    between<elastic>,
    between<out<elastic>>,
    between<inOut<elastic>>,
    between<inBounce>,
    between<outBounce>,
    between<inOut<inBounce>>,
    between<circ>,
    between<out<circ>>,
    between<inOut<circ>>,
    between<raised<4>>,
    between<out<raised<4>>>,
    between<inOut<raised<4>>>,
    between<out<raised<5>>>,
    between<raised<5>>,
    between<inOut<raised<5>>>,
};
// Compares only the count with the last value; two entries that changed places would go unnoticed.
static_assert(std::size(kEases) == static_cast<size_t>(Ease::EaseInOutQuint) + 1);

}  // namespace

EaseFunction EaseFunctionOf(Ease ease) {
  // A negative number becomes a huge index here, so the one check below catches it too.
  const auto index = static_cast<size_t>(ease);
  if (index >= std::size(kEases)) throw base::OutOfRange("Unknown ease number " + std::to_string(index) + ".");
  return kEases[index];
}

}  // namespace game
