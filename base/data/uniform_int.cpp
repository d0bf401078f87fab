#include "base/data/uniform_int.h"

namespace base {

int64_t uniformInt(int64_t from, int64_t to, const RandomSource& source) {
  if (to <= from) return from;
  const uint64_t range = static_cast<uint64_t>(to) - static_cast<uint64_t>(from);
  const uint64_t highest = UINT64_MAX - (UINT64_MAX % range + 1) % range;
  uint64_t value = 0;
  do source(&value, sizeof value);
  while (value > highest);
  return static_cast<int64_t>(static_cast<uint64_t>(from) + value % range);
}

}  // namespace base
