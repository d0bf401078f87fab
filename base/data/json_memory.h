// What the JSON readers share.
#pragma once

#include <algorithm>
#include <charconv>
#include <cstring>
#include <iterator>
#include <memory>
#include <string_view>

#include "base/data/compact_text.h"
#include "base/data/ordered.h"

namespace base {

// Detects names that were chosen to have equal hashes. A map compares each new one with all of them: a text of 1 MB
// keeps a reader busy for a minute. Names that are numbers may become the keys of another map, so both hashes count.
class JsonCrowd {
 public:
  static constexpr size_t kFrom = 500;  // smaller maps are always fast

  // `count`: the members so far. `crowd` is created when needed.
  static bool isMadeBy(std::string_view name, size_t count, std::unique_ptr<JsonCrowd>& crowd) {
    if (!crowd) crowd = std::make_unique<JsonCrowd>();
    const size_t most = 100 + count / 500;  // eight times as many as usual
    if (++crowd->texts_[KeyHash<std::string_view>()(name) % kParts] > most) return true;
    int64_t number = 0;
    const auto [end, error] = std::from_chars(name.data(), name.data() + name.size(), number);
    return error == std::errc() && end == name.data() + name.size() &&
           ++crowd->numbers_[KeyHash<int64_t>()(number) % kParts] > most;
  }

 private:
  static constexpr size_t kParts = 4096;
  uint32_t texts_[kParts] = {}, numbers_[kParts] = {};
};

// A cache: saves hold thousands of similar maps, and the same long texts again and again.
class JsonMemory {
 public:
  // Repeated long texts, like dates, share one block.
  CompactText text(std::string_view text) {
    if (text.size() <= CompactText::kInside) return text;
    uint64_t end;  // the last bytes, where ids and dates differ
    std::memcpy(&end, text.data() + text.size() - sizeof end, sizeof end);
    CompactText& known = texts_[end * 0x9E3779B97F4A7C15ull >> 58];
    if (known != text) known = text;
    return known;
  }

  // The size of the last map at this depth: how much to reserve for the next one. Capped, so that a small map after a
  // large one does not waste much.
  size_t& membersAt(int depth) { return members_[std::min<size_t>(depth, std::size(members_) - 1)]; }
  static constexpr size_t kMostMembers = 16;

 private:
  CompactText texts_[64];
  size_t members_[8] = {};
};

}  // namespace base
