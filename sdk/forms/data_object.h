#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <functional>
#include <iterator>

namespace sdk {

// Helpers for records that compare and hash by value.
class DataObject {
 protected:
  static constexpr uint32_t RotateBits(uint32_t val, int count) { return std::rotl(val, count); }

  template <class A, class B, class F = std::equal_to<>>
  static bool SequenceEqual(const A& a, const B& b, F compare = {}) {
    return std::equal(std::begin(a), std::end(a), std::begin(b), std::end(b), compare);
  }

  // Compares two maps, either of which may be null; the order of keys does not matter.
  template <class M>
  static bool DictionaryEqual(const M* a, const M* b) {
    if (a == b) return true;
    if (!a || !b || a->size() != b->size()) return false;
    return std::all_of(a->begin(), a->end(), [&](const auto& entry) {
      const auto* other = b->find(entry.first);
      return other && *other == entry.second;
    });
  }
};

}  // namespace sdk
