// A value that may be missing. Unlike std::optional, options compare by their value alone: an empty one equals one that
// holds the default.
#pragma once

#include <functional>
#include <optional>
#include <ranges>
#include <string>
#include <utility>

#include "sdk/tasks/logging/print_util.h"

namespace sdk {

template <class T>
class Option {
 public:
  Option() = default;  // empty
  static Option Some(T value) { return Option(std::move(value)); }
  static Option None() { return {}; }
  // Empty for a null pointer, an empty function, std::nullopt and the like.
  static Option Create(T value) {
    if constexpr (requires { value == nullptr; }) {
      if (value == nullptr) return {};
    } else if constexpr (requires { value.has_value(); }) {
      if (!value.has_value()) return {};
    }
    return Option(std::move(value));
  }

  bool IsSet() const { return set_; }
  bool IsEmpty() const { return !set_; }
  const T& Value() const { return value_; }
  const T& ValueOrDefault() const { return value_; }
  T ValueOrElse(T fallback) const { return set_ ? value_ : std::move(fallback); }

  template <class P>
  requires std::is_invocable_r_v<bool, P&, const T&>
  bool Exists(P predicate) const { return set_ && predicate(value_); }
  template <class P>
  requires std::is_invocable_r_v<bool, P&, const T&>
  bool Contains(P predicate) const { return Exists(std::move(predicate)); }
  bool Contains(const T& expectedValue) const { return set_ && value_ == expectedValue; }

  template <class F, class U = std::decay_t<std::invoke_result_t<F&, const T&>>>
  Option<U> Map(F mapper) const {
    return set_ ? Option<U>::Some(mapper(value_)) : Option<U>();
  }
  template <class F, class O = std::invoke_result_t<F&, const T&>>
  O FlatMap(F mapper) const {
    return set_ ? mapper(value_) : O();
  }
  // Looks the value up in a map.
  template <class M, class U = std::decay_t<decltype(std::declval<const M&>().at(std::declval<const T&>()))>>
  Option<U> FlatLookup(const M& map) const {
    return set_ && map.contains(value_) ? Option<U>::Some(map.at(value_)) : Option<U>();
  }
  template <class P>
  Option Filter(P predicate) const {
    return Exists(std::move(predicate)) ? *this : Option();
  }

  std::string ToString() const { return set_ ? "Some(" + PrintUtil::ConvertToPlainString(value_) + ")" : "None"; }

  // A range of zero or one value.
  const T* begin() const { return &value_; }
  const T* end() const { return &value_ + set_; }

  friend bool operator==(const Option& a, const Option& b) { return a.value_ == b.value_; }

 private:
  explicit Option(T value) : value_(std::move(value)), set_(true) {}
  T value_{};
  bool set_ = false;
};

struct OptionExtensions {
  // The values that are set, in order; evaluated lazily.
  template <class C>
  static auto Flatten(C&& options) {
    return std::forward<C>(options) | std::views::join;
  }
  template <class C>
  static auto FirstOption(const C& collection) {
    using T = std::decay_t<decltype(*collection.begin())>;
    for (const auto& item : collection) return Option<T>::Create(item);
    return Option<T>();
  }
};

}  // namespace sdk

template <class T>
struct std::hash<sdk::Option<T>> {
  size_t operator()(const sdk::Option<T>& option) const { return std::hash<T>()(option.Value()); }
};
