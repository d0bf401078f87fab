// An immutable text of 16 bytes: up to 14 bytes are stored inside, longer texts share one reference-counted block. Keys
// and texts of plain values are mostly short, so reading a save allocates almost nothing for them.
#pragma once

#include <atomic>
#include <cstdint>
#include <cstring>
#include <functional>
#include <string>
#include <string_view>
#include <utility>

namespace base {

class CompactText {
 public:
  static constexpr size_t kInlineBytes = 14;

  CompactText() = default;
  CompactText(std::string_view text) {
    if (text.size() <= kInlineBytes) {
      keepInside(text.data(), text.size());
    } else {
      low_ = reinterpret_cast<uint64_t>(share(text));
      high_ = static_cast<uint64_t>(kShared) << 56;
    }
  }
  CompactText(const std::string& text) : CompactText(std::string_view(text)) {}
  CompactText(const char* text) : CompactText(std::string_view(text)) {}
  CompactText(const CompactText& other) : low_(other.low_), high_(other.high_) {
    if (isShared()) block()->references.fetch_add(1, std::memory_order_relaxed);
  }
  CompactText(CompactText&& other) noexcept
      : low_(std::exchange(other.low_, 0)), high_(std::exchange(other.high_, 0)) {}
  CompactText& operator=(CompactText other) noexcept {
    std::swap(low_, other.low_);
    std::swap(high_, other.high_);
    return *this;
  }
  ~CompactText() {
    if (isShared()) release(block());
  }

  size_t size() const { return isShared() ? block()->size : high_ >> 56; }
  bool empty() const { return size() == 0; }
  std::string_view view() const {
    if (isShared()) return {reinterpret_cast<const char*>(block() + 1), block()->size};
    return {reinterpret_cast<const char*>(this), high_ >> 56};
  }
  std::string str() const { return std::string(view()); }
  operator std::string_view() const { return view(); }

  friend bool operator==(const CompactText& a, const CompactText& b) {
    if (a.isShared() || b.isShared()) return a.view() == b.view();
    return a.low_ == b.low_ && a.high_ == b.high_;  // unused bytes are zero
  }
  friend bool operator==(const CompactText& a, std::string_view b) { return a.view() == b; }
  friend bool operator==(const CompactText& a, const std::string& b) { return a.view() == b; }
  friend bool operator==(const CompactText& a, const char* b) { return a.view() == b; }
  friend bool operator<(const CompactText& a, const CompactText& b) { return a.view() < b.view(); }

 private:
  friend class Value;  // stores other kinds of data in the same two words, with higher tags
  CompactText(uint64_t low, uint64_t high) : low_(low), high_(high) {}
  static constexpr unsigned char kShared = 15;
  struct Block {
    std::atomic<uint32_t> references;
    size_t size;
  };
  bool isShared() const { return high_ >> 56 == kShared; }
  // Reads whole words that may overlap, and stores whole words: a call with a length is slower, and so is reading a
  // word again just after parts of it were stored.
  void keepInside(const char* from, size_t size) {
    const auto word = [from](auto word, size_t offset) -> uint64_t {
      std::memcpy(&word, from + offset, sizeof word);
      return word;
    };
    high_ = static_cast<uint64_t>(size) << 56;
    if (size >= 8) {
      low_ = word(uint64_t(), 0);
      // For 10 bytes: shifts out all but the last two of bytes 2 to 9. In two steps, as for 8 bytes it shifts by 64
      // bits, which is undefined in one.
      high_ |= word(uint64_t(), size - 8) >> 8 >> (15 - size) * 8;
    } else if (size >= 4) {
      low_ = word(uint32_t(), 0) | word(uint32_t(), size - 4) << (size - 4) * 8;
    } else if (size >= 2) {
      low_ = word(uint16_t(), 0) | word(uint16_t(), size - 2) << (size - 2) * 8;
    } else if (size == 1) {
      low_ = word(uint8_t(), 0);
    }
  }
  Block* block() const { return reinterpret_cast<Block*>(low_); }
  // Static, so that the compiler can keep short texts in registers.
  static Block* share(std::string_view text);
  static void release(Block* block);

  uint64_t low_ = 0, high_ = 0;  // the highest byte: the length if stored inside, or kShared
};

}  // namespace base

template <>
struct std::hash<base::CompactText> {
  size_t operator()(const base::CompactText& text) const { return std::hash<std::string_view>()(text.view()); }
};
