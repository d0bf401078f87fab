// What readers of JSON remember while they read: saves hold thousands of maps alike, and the same long texts again and
// again.
#pragma once

#include <algorithm>
#include <cstring>
#include <iterator>
#include <string_view>

#include "base/data/compact_text.h"

namespace base {

class JsonMemory {
 public:
  // Long texts that come again, like dates, share one block.
  CompactText text(std::string_view text) {
    if (text.size() <= CompactText::kInside) return text;
    uint64_t end;  // where ids and dates differ
    std::memcpy(&end, text.data() + text.size() - sizeof end, sizeof end);
    CompactText& known = texts_[end * 0x9E3779B97F4A7C15ull >> 58];
    if (known != text) known = text;
    return known;
  }

  // How many members the last map at this depth had: room for the next one. A small map behind a large one must not
  // waste much of it.
  size_t& membersAt(int depth) { return members_[std::min<size_t>(depth, std::size(members_) - 1)]; }
  static constexpr size_t kMostMembers = 16;

 private:
  CompactText texts_[64];
  size_t members_[8] = {};
};

}  // namespace base
