// Saves allocations of the JSON readers.
#pragma once

#include <algorithm>
#include <cstring>
#include <iterator>
#include <string_view>

#include "base/data/compact_text.h"

namespace base {

// A cache: saves hold thousands of similar maps, and the same long texts again and again.
class JsonCache {
 public:
  // Repeated long texts, like dates, share one block.
  CompactText text(std::string_view text) {
    if (text.size() <= CompactText::kInlineBytes) return text;
    uint64_t end;  // the last bytes, where ids and dates differ
    std::memcpy(&end, text.data() + text.size() - sizeof end, sizeof end);
    CompactText& cached = texts_[end * 0x9E3779B97F4A7C15ull >> 58];
    if (cached != text) cached = text;
    return cached;
  }

  // The size of the last map at this depth: how much to reserve for the next one. Capped, so that a small map after a
  // large one does not waste much.
  size_t& membersAt(int depth) { return members_[std::min<size_t>(depth, std::size(members_) - 1)]; }
  static constexpr size_t kMaxMembers = 16;

 private:
  CompactText texts_[64];
  size_t members_[8] = {};
};

}  // namespace base
