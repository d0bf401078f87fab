// Plain data as in JSON. Copies share their lists and maps (chat metadata is changed in place); `clone` copies deeply
// and is required before another thread gets the value.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "base/data/compact_text.h"
#include "base/data/ordered.h"
#include "base/text/text.h"

namespace base {

enum class Kind : unsigned char { Null, Bool, Int, Double, Text, List, Map };
std::string_view kindName(Kind kind);

class Value;
using ValueList = std::vector<Value>;
using ValueMap = OrderedMap<CompactText, Value>;

class Value {
 public:
  Value() noexcept { clear(); }
  Value(std::nullptr_t) noexcept { clear(); }
  template <class T>
  requires std::is_same_v<T, bool> Value(T value)
  noexcept { put(kBool, static_cast<int64_t>(value)); }
  template <class T>
  requires(std::is_integral_v<T> && !std::is_same_v<T, bool> && !std::is_same_v<T, char>) Value(T value)
  noexcept { put(kInt, static_cast<int64_t>(value)); }
  Value(double value) noexcept { put(kDouble, value); }
  Value(std::string_view text) { new (bytes_) CompactText(text); }
  Value(const std::string& text) : Value(std::string_view(text)) {}
  Value(const char* text) : Value(std::string_view(text)) {}
  Value(const CompactText& text) { new (bytes_) CompactText(text); }
  Value(CompactText&& text) noexcept { new (bytes_) CompactText(std::move(text)); }
  Value(const OptText& text) : Value() {
    if (text) *this = Value(*text);
  }
  Value(ValueList items);
  Value(ValueMap items);
  static Value list(std::initializer_list<Value> items = {});
  static Value map(std::initializer_list<std::pair<std::string_view, Value>> items = {});

  Value(const Value& other) noexcept {
    std::memcpy(bytes_, other.bytes_, sizeof bytes_);
    if (counted()) retain();
  }
  Value(Value&& other) noexcept {
    std::memcpy(bytes_, other.bytes_, sizeof bytes_);
    other.clear();
  }
  Value& operator=(Value other) noexcept {
    unsigned char held[16];
    std::memcpy(held, bytes_, 16);
    std::memcpy(bytes_, other.bytes_, 16);
    std::memcpy(other.bytes_, held, 16);
    return *this;
  }
  ~Value() {
    if (counted()) release();
  }

  Kind kind() const { return bytes_[15] <= CompactText::kShared ? Kind::Text : static_cast<Kind>(bytes_[15] - kNull); }
  bool isNull() const { return bytes_[15] == kNull; }
  bool isText() const { return kind() == Kind::Text; }
  bool isList() const { return bytes_[15] == kList; }
  bool isMap() const { return bytes_[15] == kMap; }
  bool isNumber() const { return bytes_[15] == kInt || bytes_[15] == kDouble; }

  // Each throws WrongType when the value is of another kind; asDouble takes whole numbers too.
  bool asBool() const;
  int64_t asInt() const;
  double asDouble() const;
  // The results refer into the value. On a temporary they would dangle, also in a range-for, so store it in a variable
  // first.
  std::string_view asText() const&;
  ValueList& asList() const&;
  ValueMap& asMap() const&;
  std::string asText() const&& { return std::string(asText()); }
  ValueList& asList() const&& = delete;
  ValueMap& asMap() const&& = delete;

  // The member, or null if this is not a map or has no such key.
  const Value* find(std::string_view key) const&;
  const Value* find(std::string_view key) const&& = delete;
  // The same for a member of one kind: find<Kind::Text>("id").
  template <Kind K>
  const Value* find(std::string_view key) const& {
    const Value* value = find(key);
    return value && value->kind() == K ? value : nullptr;
  }
  template <Kind K>
  const Value* find(std::string_view key) const&& = delete;
  // The member, or a null value.
  const Value& operator[](std::string_view key) const&;
  Value operator[](std::string_view key) const&& { return (*this)[key]; }
  size_t size() const;  // of a list or map, else 0

  Value clone() const;
  // Same kind and content; members of maps in any order; NaN equals NaN.
  friend bool operator==(const Value& a, const Value& b);

 private:
  // These tags continue those of CompactText, which uses the same bytes.
  static constexpr unsigned char kNull = 16, kBool = 17, kInt = 18, kDouble = 19, kList = 21, kMap = 22;
  template <class T>
  struct Shared {
    std::atomic<uint32_t> references{1};
    T items;
  };
  void clear() noexcept {
    std::memset(bytes_, 0, sizeof bytes_);
    bytes_[15] = kNull;
  }
  template <class T>
  void put(unsigned char tag, T data) noexcept {
    std::memset(bytes_, 0, sizeof bytes_);
    std::memcpy(bytes_, &data, sizeof data);
    bytes_[15] = tag;
  }
  template <class T>
  T get() const noexcept {
    T data;
    std::memcpy(&data, bytes_, sizeof data);
    return data;
  }
  bool counted() const { return bytes_[15] == CompactText::kShared || bytes_[15] >= kList; }
  void retain() const noexcept;
  void release() noexcept;

  alignas(8) unsigned char bytes_[16];
};

}  // namespace base
