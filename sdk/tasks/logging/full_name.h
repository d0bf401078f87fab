// The name under which rules, stored files and the server know a type: namespace and name joined by dots.
#pragma once

#include <string>

#include "base/data/type_name.h"

namespace sdk {

std::string dotted(std::string_view name);  // "game::CityData" becomes "game.CityData"

// A type whose C++ name differs from the agreed one says so itself:
//
//   static constexpr std::string_view FullName = "Qorvane.Core.QLogger.Config";
template <class T>
std::string fullNameOf() {
  if constexpr (requires { T::FullName; }) {
    return std::string(T::FullName);
  } else {
    return dotted(base::typeName<T>());
  }
}

}  // namespace sdk
