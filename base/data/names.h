// Names of enumeration members, listed once beside the enumeration:
//
//   template <> struct base::Names<Color> {
//     static constexpr EnumName list[] = {{"Red", Color::Red}, {"Green", Color::Green}};
//   };
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

namespace base {

struct EnumName {
  std::string_view name;
  int64_t value;
  template <class E>
  constexpr EnumName(std::string_view name, E value) : name(name), value(static_cast<int64_t>(value)) {}
};

template <class E>
struct Names;

template <class E>
concept Named = std::is_enum_v<E> && requires {
  Names<E>::list;
};

// For code that knows the enumeration only at run time.
using EnumTable = std::span<const EnumName>;
const EnumName* findName(EnumTable table, int64_t value);
const EnumName* findValue(EnumTable table, std::string_view name);
const EnumName* findValueIgnoringCase(EnumTable table, std::string_view name);
std::string enumText(EnumTable table, int64_t value);   // the number if it has no name
std::string flagsText(EnumTable table, int64_t value);  // "A, B"; the number if unnamed bits are set

template <Named E>
std::string nameOf(E value) {
  return enumText(Names<E>::list, static_cast<int64_t>(value));
}
template <Named E>
bool isDeclared(E value) {
  return findName(Names<E>::list, static_cast<int64_t>(value)) != nullptr;
}
template <Named E>
std::optional<E> parseName(std::string_view name) {
  const EnumName* found = findValue(Names<E>::list, name);
  return found ? std::optional(static_cast<E>(found->value)) : std::nullopt;
}
template <Named E>
std::optional<E> parseNameIgnoringCase(std::string_view name) {
  const EnumName* found = findValueIgnoringCase(Names<E>::list, name);
  return found ? std::optional(static_cast<E>(found->value)) : std::nullopt;
}

}  // namespace base
