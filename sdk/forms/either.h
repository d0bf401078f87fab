#pragma once

#include <functional>
#include <string>
#include <utility>
#include <variant>

#include "sdk/tasks/logging/print_util.h"

namespace sdk {

// One of two: data or an error body, text or bytes.
template <class TLeft, class TRight>
class Either {
 public:
  Either(TLeft left) : value_(std::in_place_index<0>, std::move(left)) {}
  Either(TRight right) requires(!std::is_same_v<TLeft, TRight>) : value_(std::in_place_index<1>, std::move(right)) {}
  static Either Left(TLeft left) { return Either(std::in_place_index<0>, std::move(left)); }
  static Either Right(TRight right) { return Either(std::in_place_index<1>, std::move(right)); }

  // Calls the function that fits the value.
  template <class L, class R>
  auto Match(L&& funcLeft, R&& funcRight) const {
    return value_.index() == 0 ? funcLeft(std::get<0>(value_)) : funcRight(std::get<1>(value_));
  }
  std::string ToString() const {
    return Match([](const TLeft& left) { return "Either(Left(" + PrintUtil::ConvertToPlainString(left) + "))"; },
                 [](const TRight& right) { return "Either(Right(" + PrintUtil::ConvertToPlainString(right) + "))"; });
  }
  friend bool operator==(const Either&, const Either&) = default;

 private:
  template <size_t I, class V>
  Either(std::in_place_index_t<I> place, V value) : value_(place, std::move(value)) {}
  std::variant<TLeft, TRight> value_;
};

}  // namespace sdk
