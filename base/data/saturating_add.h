// Saturating addition for money, points and anything else players own: it stops at the limit and never wraps to a debt.
//
//   coins = base::saturatingAdd(coins, prize);
#pragma once

#include <concepts>
#include <limits>

namespace base {

template <std::integral Int>
constexpr Int saturatingAdd(Int amount, Int increase) {
  Int sum = 0;
  if (!__builtin_add_overflow(amount, increase, &sum)) return sum;
  return increase < 0 ? std::numeric_limits<Int>::min() : std::numeric_limits<Int>::max();
}

}  // namespace base
