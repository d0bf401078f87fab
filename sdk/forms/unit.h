#pragma once

#include <compare>
#include <functional>
#include <string>

#include "base/data/any.h"
#include "base/error/error.h"

namespace sdk {

// The value of a success that carries no data.
struct Unit {
  std::string ToString() const { return "()"; }
  int32_t CompareTo(Unit) const { return 0; }
  // Comes after an empty value; throws for other types.
  int32_t CompareTo(const base::Any& other) const {
    if (other && !other.as<Unit>()) throw base::BadArgument("Value does not fall within the expected range.");
    return !other;
  }
  friend constexpr auto operator<=>(Unit, Unit) = default;
};

}  // namespace sdk

template <>
struct std::hash<sdk::Unit> {
  size_t operator()(sdk::Unit) const { return 0; }
};
