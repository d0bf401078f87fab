// Decides whether a write changes anything. Objects behind pointers are only equal if they are the same object.
#pragma once

#include <cmath>
#include <concepts>
#include <type_traits>

namespace game {

// The type's own equality; NaN equals NaN, and values without an equality always differ.
struct SameValue {
  template <class T>
  bool operator()(const T& a, const T& b) const {
    if constexpr (std::is_floating_point_v<T>) {
      return a == b || (std::isnan(a) && std::isnan(b));
    } else if constexpr (std::equality_comparable<T>) {
      return a == b;
    } else {
      return false;
    }
  }
};

// For holders that announce every write.
struct NeverSame {
  template <class T>
  bool operator()(const T&, const T&) const {
    return false;
  }
};

}  // namespace game
