// Lists the flags that a value consists of.
#pragma once

#include <algorithm>
#include <bit>
#include <vector>

#include "base/data/names.h"
#include "base/error/error.h"

namespace sdk {

struct EnumUtils {
  // The members whose bits are all set in the value, in ascending order: by default only those with a single bit,
  // optionally also the member 0 and those with several bits.
  template <base::Named E>
  static std::vector<E> GetFlags(E value, bool includeZero = false, bool includeUnions = false) {
    std::vector<uint64_t> members;
    for (const base::EnumName& entry : base::Names<E>::list) {
      if (entry.value < 0 || static_cast<int64_t>(value) < 0) throw base::Overflow("Flags are never negative.");
      members.push_back(static_cast<uint64_t>(entry.value));
    }
    std::sort(members.begin(), members.end());
    std::vector<E> flags;
    for (const uint64_t member : members) {
      const int bits = std::popcount(member);
      const bool wanted = bits == 1 || (bits == 0 ? includeZero : includeUnions);
      if (wanted && (member & ~static_cast<uint64_t>(value)) == 0) flags.push_back(static_cast<E>(member));
    }
    return flags;
  }
};

}  // namespace sdk
