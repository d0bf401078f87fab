// The name of a type in log rules, in stored files and on the server: namespace and name joined by dots.
#pragma once

#include <string>

#include "base/data/type_name.h"

namespace sdk {

std::string ToDottedName(std::string_view name);  // "game::CityData" becomes "game.CityData"

// If this name differs from the C++ name, the type defines it:
//
//   static constexpr std::string_view FullName = "Qorvane.Core.QLogger.Config";
template <class T>
std::string FullNameOf() {
  if constexpr (requires { T::FullName; }) {
    return std::string(T::FullName);
  } else {
    return ToDottedName(base::typeName<T>());
  }
}

}  // namespace sdk
