// Field tables that are compiled once, in a .cpp, and not with every include of their header:
//
//   shop.h      CITY_FIELDS_OF(game, Shop);               after the namespace; with a base class
//               CITY_FIELDS_DERIVED_OF(game, Shop, game::DialogBase);
//   shop.cpp    CITY_TABLE_OF(game, Shop, field<&T::Open>("Open"), call<&T::Close>("Close"));
#pragma once

#include <array>
#include <span>

#include "base/data/type.h"

namespace base {

template <class... E>
constexpr std::array<Entry, sizeof...(E)> entriesOf(const E&... entries) {
  return {entries...};
}

}  // namespace base

#define CITY_FIELDS_OF(Space, Class)                \
  template <>                                       \
  struct base::Fields<Space::Class> {               \
    struct Table;                                   \
    static const std::span<const base::Entry> list; \
  }
#define CITY_FIELDS_DERIVED_OF(Space, Class, BaseClass) \
  template <>                                           \
  struct base::Fields<Space::Class> {                   \
    using Base = BaseClass;                             \
    struct Table;                                       \
    static const std::span<const base::Entry> list;     \
  }
// The table is a member of `Fields`, so a class can make that a friend to expose private members.
#define CITY_TABLE_OF(Space, Class, ...)       \
  struct base::Fields<Space::Class>::Table {   \
    static constexpr auto entries = [] {       \
      using T [[maybe_unused]] = Space::Class; \
      using namespace Space;                   \
      return base::entriesOf(__VA_ARGS__);     \
    }();                                       \
  };                                           \
  constinit const std::span<const base::Entry> base::Fields<Space::Class>::list = Table::entries
