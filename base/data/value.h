// Plain data as in JSON. Copies share lists and maps until a non-const `asList` or `asMap`: read with `std::as_const`.
#pragma once

#include <bit>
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
  Value() noexcept : words_(0, kNull) {}
  Value(std::nullptr_t) noexcept : Value() {}
  template <class T>
  requires std::is_same_v<T, bool> Value(T value)
  noexcept : words_(value, kBool) {}
  template <class T>
  requires(std::is_integral_v<T> && !std::is_same_v<T, bool> && !std::is_same_v<T, char>) Value(T value)
  noexcept : words_(static_cast<uint64_t>(static_cast<int64_t>(value)), kInt) {}
  Value(double value) noexcept : words_(std::bit_cast<uint64_t>(value), kDouble) {}
  Value(std::string_view text) : words_(text) {}
  Value(const std::string& text) : Value(std::string_view(text)) {}
  Value(const char* text) : Value(std::string_view(text)) {}
  Value(const CompactText& text) : words_(text) {}
  Value(CompactText&& text) noexcept : words_(std::move(text)) {}
  Value(const OptText& text) : Value() {
    if (text) *this = Value(*text);
  }
  Value(ValueList items);
  Value(ValueMap items);
  static Value list(std::initializer_list<Value> items = {});
  static Value map(std::initializer_list<std::pair<std::string_view, Value>> items = {});

  Value(const Value& other) : words_(other.words_) {
    if (tag() >= kList) share();
  }
  Value(Value&& other) noexcept : words_(std::move(other.words_)) { other.words_.high_ = kNull; }
  Value& operator=(Value other) noexcept {
    std::swap(words_.low_, other.words_.low_);
    std::swap(words_.high_, other.words_.high_);
    return *this;
  }
  ~Value() {
    if (tag() >= kList) release();
  }

  Kind kind() const { return isText() ? Kind::Text : static_cast<Kind>((tag() - kNull) >> 56); }
  bool isNull() const { return tag() == kNull; }
  bool isText() const { return tag() < kNull; }
  bool isList() const { return tag() == kList; }
  bool isMap() const { return tag() == kMap; }
  bool isNumber() const { return tag() == kInt || tag() == kDouble; }

  // Each throws WrongType when the value is of another kind; asDouble takes whole numbers too.
  bool asBool() const;
  int64_t asInt() const;
  double asDouble() const;
  // The results refer into the value. On a temporary they would dangle, also in a range-for, so store it in a variable
  // first.
  std::string_view asText() const&;
  const ValueList& asList() const&;
  const ValueMap& asMap() const&;
  ValueList& asList() &;
  ValueMap& asMap() &;
  std::string asText() const&& { return std::string(asText()); }
  const ValueList& asList() const&& = delete;
  const ValueMap& asMap() const&& = delete;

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

  // Same kind and content; members of maps in any order; NaN equals NaN.
  friend bool operator==(const Value& a, const Value& b);

 private:
  // These tags continue those of texts.
  static constexpr uint64_t kNull = 16ull << 56, kBool = 17ull << 56, kInt = 18ull << 56, kDouble = 19ull << 56,
                            kList = 21ull << 56, kMap = 22ull << 56;
  template <class T>
  struct Shared {
    std::atomic<uint32_t> references{1};
    bool isChangeable = false;  // a caller may keep a reference to change the items, so each copy gets its own
    T items;
  };
  template <class T>
  Shared<T>* shared() const noexcept {
    return reinterpret_cast<Shared<T>*>(words_.low_);
  }
  uint64_t tag() const { return words_.high_; }
  void share();
  template <class T>
  T& changeable();
  void release() noexcept;

  CompactText words_;  // a text, or the data and tag of another kind
};

}  // namespace base
