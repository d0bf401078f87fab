#pragma once

#include <compare>
#include <functional>
#include <string>

namespace sdk {

// The value of a success that carries no data.
struct Unit {
  std::string ToString() const { return "()"; }
  friend constexpr auto operator<=>(Unit, Unit) = default;
};

}  // namespace sdk

template <>
struct std::hash<sdk::Unit> {
  size_t operator()(sdk::Unit) const { return 0; }
};
