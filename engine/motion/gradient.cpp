/*
 * Finds the colour and the opacity for a time separately, each from the two keys around it, and
 * joins them at the end. Times outside the keys take the nearest end key.
 */
#include "engine/motion/gradient.h"

#include <algorithm>

namespace engine {

// Calls `mixed` with the keys around a time and how far it is between them.
template <class K, class F>
static auto interpolate(const std::vector<K>& keys, float time, F&& mixed) {
  // The keys must be sorted and not empty. The first later key is strictly after the one before
  // it, so the division below is never by zero.
  const auto next = std::find_if(keys.begin(), keys.end(), [&](const K& key) { return key.time > time; });
  if (next == keys.begin()) return mixed(keys.front(), keys.front(), 0.0f);
  if (next == keys.end()) return mixed(keys.back(), keys.back(), 0.0f);
  const K& before = *(next - 1);
  return mixed(before, *next, (time - before.time) / (next->time - before.time));
}

Color Gradient::at(float time) const {
  Color color;
  if (!colors.empty()) {
    color = interpolate(colors, time,
                        [](const ColorKey& a, const ColorKey& b, float t) { return mix(a.color, b.color, t); });
  }
  // Replaces whatever opacity the colour keys brought along.
  color.a = alphas.empty() ? 1 : interpolate(alphas, time, [](const AlphaKey& a, const AlphaKey& b, float t) {
    return a.alpha + (b.alpha - a.alpha) * t;
  });
  return color;
}

}  // namespace engine
