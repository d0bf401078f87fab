// Long work, done some milliseconds at a time while others are served in between: called again until it is true.
#pragma once

#include <functional>
#include <optional>
#include <utility>

#include "base/tasks/clock.h"

namespace backend {

using Steps = std::function<bool()>;

// `next` does one thing after the other, until it finds none and is false.
inline Steps inSteps(std::function<bool()> next) {
  static constexpr base::TimeSpan kStep{5 * base::TimeSpan::kMillisecond};
  return [next = std::move(next)] {
    const base::TimeSpan begin = base::steadyNow();
    while (next()) {
      if (base::steadyNow() - begin > kStep) return false;
    }
    return true;
  };
}

// Each entry of a map, though some come and go meanwhile.
template <class Map, class One>
Steps forEach(Map& map, One one) {
  return inSteps([&map, one = std::move(one), last = std::optional<typename Map::key_type>()]() mutable {
    const auto next = last ? map.upper_bound(*last) : map.begin();
    if (next == map.end()) return false;
    last = next->first;
    one(*next);
    return true;
  });
}

}  // namespace backend
