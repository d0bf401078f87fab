#pragma once

#include <string_view>

namespace base {

// As written in C++: "game::CityData".
template <class T>
constexpr std::string_view typeName() {
  constexpr std::string_view text = __PRETTY_FUNCTION__;  // "... [with T = game::CityData; ...]"
  constexpr size_t from = text.find("T = ") + 4;
  constexpr size_t semicolon = text.find(';', from);
  constexpr size_t to = semicolon == std::string_view::npos ? text.rfind(']') : semicolon;
  return text.substr(from, to - from);
}

}  // namespace base
