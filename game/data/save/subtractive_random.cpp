/*
 * Gives a repeatable sequence from a table of 55 numbers mixed from the seed; entry 0 is unused.
 * Each draw subtracts one entry from another and replaces the first with the result.
 */
#include "game/data/save/subtractive_random.h"

#include <limits>

namespace game {
namespace {
constexpr int32_t kRandomModulus = std::numeric_limits<int32_t>::max();
}

SubtractiveRandom::SubtractiveRandom(int32_t seed) {
  // The lowest int32_t cannot be negated without overflow. Seeds 5 and -5 give the same sequence.
  const int32_t size = seed == std::numeric_limits<int32_t>::min() ? kRandomModulus : seed < 0 ? -seed : seed;
  int32_t value = 161803398 - size, next = 1;
  table_[55] = value;
  for (int i = 1; i < 55; ++i) {
    // 21 and 55 share no divisor, so the steps 21, 42, 8 and so on reach each index from 1 to 54
    // once.
    const int index = 21 * i % 55;
    table_[index] = next;
    next = value - next;
    if (next < 0) next += kRandomModulus;
    value = table_[index];
  }
  for (int round = 0; round < 4; ++round) {
    for (int i = 1; i < 56; ++i) {
      table_[i] -= table_[1 + (i + 30) % 55];
      if (table_[i] < 0) table_[i] += kRandomModulus;
    }
  }
}

int32_t SubtractiveRandom::Next() {
  if (++a_ == 56) a_ = 1;
  if (++b_ == 56) b_ = 1;
  int32_t draw = table_[a_] - table_[b_];
  // Keeps the largest result at 2147483646.
  if (draw == kRandomModulus) --draw;
  if (draw < 0) draw += kRandomModulus;
  return table_[a_] = draw;
}

}  // namespace game
