// Long work, done some milliseconds at a time while other callers are served: call it until it returns true.
#pragma once

#include <functional>
#include <optional>
#include <utility>

#include "base/tasks/clock.h"

namespace backend {

using Steps = std::function<bool()>;

// `next` does one piece of work, and returns false when there is none left.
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

// Visits each entry of a map, which may change between the steps.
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
