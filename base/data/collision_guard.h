// Detects keys that were chosen to have equal hashes: a map compares each new one with all of them, so a text of 1 MB
// could keep its reader busy for a minute. Readers of foreign maps and sets use one for each:
//
//   CollisionGuard guard;
//   for (const std::string& key : received) {
//     if (guard.refuses(key, map.size())) throw BadFormat("The keys have equal hashes.");
//     map.set(key, …);
//   }
#pragma once

#include <vector>

#include "base/data/ordered.h"

namespace base {

class CollisionGuard {
 public:
  static constexpr size_t kMinCheckedKeys = 100;  // smaller maps are always fast

  // Call for each new key; `count` is the number of earlier ones.
  template <class K>
  bool refuses(const K& key, size_t count) {
    if (count < kMinCheckedKeys) return false;
    const size_t hash = KeyHash<K>()(key);
    return addAndCheckFull(smallTable_, kSmallTableSize, hash, count) ||
           (count > kMinKeysForLargeTable && addAndCheckFull(largeTable_, kLargeTableSize, hash, count));
  }

 private:
  static constexpr size_t kSmallTableSize = 4096, kLargeTableSize = 65'536, kMinKeysForLargeTable = 20'000;
  static constexpr size_t kTolerance = 40;  // how many keys a place may have beyond four times the average
  using Counts = std::vector<uint16_t>;     // of keys, by the last bits of their hash

  static bool addAndCheckFull(Counts& counts, size_t size, size_t hash, size_t count) {
    if (counts.empty()) counts.resize(size);
    return ++counts[hash % size] > kTolerance + 4 * count / size;
  }

  Counts smallTable_, largeTable_;
};

}  // namespace base
