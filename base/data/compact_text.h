// An immutable text of 16 bytes: up to 14 bytes are stored inside, longer texts share one reference-counted block. Keys
// and texts of plain values are mostly short, so reading a save allocates almost nothing for them.
#pragma once

#include <atomic>
#include <cstdint>
#include <cstring>
#include <functional>
#include <string>
#include <string_view>

namespace base {

class CompactText {
 public:
  static constexpr size_t kInlineBytes = 14;

  CompactText() { std::memset(bytes_, 0, sizeof bytes_); }
  CompactText(std::string_view text) {
    if (text.size() <= kInlineBytes) {
      std::memset(bytes_, 0, sizeof bytes_);
      copySmall(text.data(), text.size());
      bytes_[15] = static_cast<unsigned char>(text.size());
    } else {
      share(text);
    }
  }
  CompactText(const std::string& text) : CompactText(std::string_view(text)) {}
  CompactText(const char* text) : CompactText(std::string_view(text)) {}
  CompactText(const CompactText& other) {
    std::memcpy(bytes_, other.bytes_, sizeof bytes_);
    if (shared()) block()->references.fetch_add(1, std::memory_order_relaxed);
  }
  CompactText(CompactText&& other) noexcept {
    std::memcpy(bytes_, other.bytes_, sizeof bytes_);
    other.bytes_[15] = 0;
  }
  CompactText& operator=(CompactText other) noexcept {
    unsigned char held[16];
    std::memcpy(held, bytes_, 16);
    std::memcpy(bytes_, other.bytes_, 16);
    std::memcpy(other.bytes_, held, 16);
    return *this;
  }
  ~CompactText() {
    if (shared()) release();
  }

  size_t size() const { return shared() ? block()->size : bytes_[15]; }
  bool empty() const { return size() == 0; }
  std::string_view view() const {
    if (shared()) return {reinterpret_cast<const char*>(block() + 1), block()->size};
    return {reinterpret_cast<const char*>(bytes_), bytes_[15]};
  }
  std::string str() const { return std::string(view()); }
  operator std::string_view() const { return view(); }

  friend bool operator==(const CompactText& a, const CompactText& b) {
    if (a.shared() || b.shared()) return a.view() == b.view();
    uint64_t x[2], y[2];  // unused bytes are zero
    std::memcpy(x, a.bytes_, 16);
    std::memcpy(y, b.bytes_, 16);
    return x[0] == y[0] && x[1] == y[1];
  }
  friend bool operator==(const CompactText& a, std::string_view b) { return a.view() == b; }
  friend bool operator==(const CompactText& a, const std::string& b) { return a.view() == b; }
  friend bool operator==(const CompactText& a, const char* b) { return a.view() == b; }
  friend bool operator<(const CompactText& a, const CompactText& b) { return a.view() < b.view(); }

 private:
  friend class Value;
  static constexpr unsigned char kShared = 15;
  struct Block {
    std::atomic<uint32_t> references;
    size_t size;
  };
  bool shared() const { return bytes_[15] == kShared; }
  // Two overlapping copies of fixed size beat a call with a length.
  void copySmall(const char* from, size_t size) {
    const auto both = [&](auto word) {
      std::memcpy(&word, from, sizeof word);
      std::memcpy(bytes_, &word, sizeof word);
      std::memcpy(&word, from + size - sizeof word, sizeof word);
      std::memcpy(bytes_ + size - sizeof word, &word, sizeof word);
    };
    if (size >= 8)
      both(uint64_t());
    else if (size >= 4)
      both(uint32_t());
    else if (size >= 2)
      both(uint16_t());
    else if (size == 1)
      bytes_[0] = static_cast<unsigned char>(*from);
  }
  Block* block() const {
    Block* block;
    std::memcpy(&block, bytes_, sizeof block);
    return block;
  }
  void share(std::string_view text);
  void release();

  alignas(8) unsigned char bytes_[16];  // last byte: the length if stored inside, or kShared
};

}  // namespace base

template <>
struct std::hash<base::CompactText> {
  size_t operator()(const base::CompactText& text) const { return std::hash<std::string_view>()(text.view()); }
};
