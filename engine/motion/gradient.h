// A colour over time from 0 to 1; colour and opacity have keys of their own.
#pragma once

#include <vector>

#include "engine/motion/color.h"

namespace engine {

class Gradient {
 public:
  struct ColorKey {
    float time = 0;
    Color color;  // its opacity is ignored
    friend bool operator==(const ColorKey&, const ColorKey&) = default;
  };
  struct AlphaKey {
    float time = 0, alpha = 1;
    friend bool operator==(const AlphaKey&, const AlphaKey&) = default;
  };

  std::vector<ColorKey> colors;  // sorted by time; empty: white
  std::vector<AlphaKey> alphas;  // empty: opaque

  Color at(float time) const;
  bool empty() const { return colors.empty() && alphas.empty(); }
  friend bool operator==(const Gradient&, const Gradient&) = default;
};

}  // namespace engine
