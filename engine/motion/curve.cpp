/*
 * Evaluates a curve by finding the two keys around a time and blending their values and slopes
 * with a cubic. This needs keys in order of time, so the constructor sorts them, and smooth
 * derives its slopes only after that. Keys at equal times keep their given order, which allows a
 * sudden jump.
 */
#include "engine/motion/curve.h"

#include <algorithm>
#include <cmath>

namespace engine {

Curve::Curve(std::vector<Key> keys) : keys_(std::move(keys)) {
  std::stable_sort(keys_.begin(), keys_.end(), [](const Key& a, const Key& b) { return a.time < b.time; });
}

Curve Curve::smooth(std::vector<Key> points) {
  Curve curve(std::move(points));
  auto& keys = curve.keys_;
  const auto slope = [&](size_t a, size_t b) {
    const float span = keys[b].time - keys[a].time;
    return span > 0 ? (keys[b].value - keys[a].value) / span : 0.0f;
  };
  for (size_t i = 0; i < keys.size(); ++i) {
    if (keys.size() < 2) break;
    const size_t before = i == 0 ? 0 : i - 1, after = std::min(i + 1, keys.size() - 1);
    // Values 0, 1, 0 at times 0, 1, 2 have slopes 1 and -1 around the middle; the negative product
    // makes that key flat.
    const bool turns = i > 0 && i + 1 < keys.size() && slope(before, i) * slope(i, after) <= 0;
    keys[i].in = keys[i].out = turns ? 0 : slope(before, after);  // flat at peaks, to avoid overshooting
  }
  return curve;
}

Curve Curve::linear(float from, float to) {
  return Curve({{0, from, to - from, to - from}, {1, to, to - from, to - from}});
}
Curve Curve::ease(float from, float to) { return Curve({{0, from, 0, 0}, {1, to, 0, 0}}); }

float Curve::at(float time) const {
  if (keys_.empty()) return 0;
  // Written as a negation so that a time that is not a number also ends here.
  if (!(time > keys_.front().time)) return keys_.front().value;
  if (time >= keys_.back().time) return keys_.back().value;
  const auto next =
      std::upper_bound(keys_.begin(), keys_.end(), time, [](float t, const Key& key) { return t < key.time; });
  const Key &a = *(next - 1), &b = *next;
  if (std::isinf(a.out) || std::isinf(b.in)) return a.value;
  // The span is above zero even with duplicate times, as b is the first key later than the given
  // time. Slopes are multiplied by it because t runs from 0 to 1.
  const float span = b.time - a.time, t = (time - a.time) / span, t2 = t * t, t3 = t2 * t;
  return (2 * t3 - 3 * t2 + 1) * a.value + (t3 - 2 * t2 + t) * span * a.out + (3 * t2 - 2 * t3) * b.value +
         (t3 - t2) * span * b.in;
}

}  // namespace engine
