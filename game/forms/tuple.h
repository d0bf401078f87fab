/*
 * Holds two values that can be compared, printed and hashed together. Each of these needs support
 * from both types only where it is used.
 */
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "base/text/format.h"

namespace game::util {

// A pair of values.
template <class T1, class T2>
class Tuple {
 public:
  Tuple(T1 value1, T2 value2) : value1_(std::move(value1)), value2_(std::move(value2)) {}
  static Tuple Create(T1 value1, T2 value2) { return {std::move(value1), std::move(value2)}; }

  const T1& Value1() const { return value1_; }
  const T2& Value2() const { return value2_; }
  std::string ToString() const { return base::format("({0}, {1})", value1_, value2_); }
  int32_t GetHashCode() const {
    // Unsigned arithmetic lets large products wrap. The different factors make order count: with
    // component hashes 1 and 2 the result is 499, and with 2 and 1 it is 401.
    return static_cast<int32_t>(static_cast<uint32_t>(std::hash<T1>()(value1_)) * 101 +
                                static_cast<uint32_t>(std::hash<T2>()(value2_)) * 199);
  }
  friend bool operator==(const Tuple&, const Tuple&) = default;

 private:
  T1 value1_;
  T2 value2_;
};

}  // namespace game::util
