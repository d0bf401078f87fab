// Small value holders used by routines and lists of external programs.
#pragma once

#include <functional>
#include <utility>
#include <vector>

#include "sdk/forms/either.h"
#include "sdk/forms/option.h"

namespace sdk {

template <class T>
using IOption = Option<T>;
template <class TLeft, class TRight>
using IEither = Either<TLeft, TRight>;

// A value that is set later by other code.
template <class T>
class Ref {
 public:
  bool IsSet = false;
  const T& Value() const { return value_; }
  void SetValue(T value) {
    value_ = std::move(value);
    IsSet = true;
  }

 private:
  T value_{};
};

// Pairs in order of insertion; keys may repeat.
template <class TKey, class TValue>
struct KeyValueList : std::vector<std::pair<TKey, TValue>> {
  void Add(TKey key, TValue value) { this->emplace_back(std::move(key), std::move(value)); }
};

// The pairs whose option is set, with its value; evaluated lazily.
template <class C>
auto FlattenValues(C&& data) {
  const auto pairOf = [](const auto& entry) {
    const auto& [key, option] = entry;
    using Pair = std::pair<std::decay_t<decltype(key)>, std::decay_t<decltype(option.Value())>>;
    return option.IsSet() ? Option<Pair>::Some({key, option.Value()}) : Option<Pair>();
  };
  return std::forward<C>(data) | std::views::transform(pairOf) | std::views::join;
}

// Compares options by their value alone.
template <class T>
struct ValueEqualityComparer {
  bool Equals(const Option<T>& a, const Option<T>& b) const { return a == b; }
  size_t GetHashCode(const Option<T>& option) const { return std::hash<Option<T>>()(option); }
};
template <class T>
constexpr ValueEqualityComparer<T> ValueComparer() {
  return {};
}

}  // namespace sdk

template <class L, class R>
struct std::hash<sdk::Either<L, R>> {
  size_t operator()(const sdk::Either<L, R>& either) const {
    return either.Match([](const L& left) { return std::hash<L>()(left); },
                        [](const R& right) { return std::hash<R>()(right); });
  }
};
