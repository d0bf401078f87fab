// Lists the members of a class that templates may name. Write it once, after the class and outside of its namespace:
//
//   BINDABLE(OutOfCurrencyViewModel, ScreenModel, GetAmount, CloseDialog);
//
// Templates can set and read a plain member; a const function without arguments is read, any other function is called.
// If a name needs more than that (a setter, a wire number), write the table by hand: base/data/type.h.
#pragma once

#include <array>

#include "base/data/type.h"

namespace game::detail {

template <class F>
inline constexpr bool isGetter = false;
template <class C, class R>
inline constexpr bool isGetter<R (C::*)() const> = !std::is_void_v<R>;
template <class C, class R>
inline constexpr bool isGetter<R (C::*)() const noexcept> = !std::is_void_v<R>;

template <auto M>
constexpr base::Entry Listed(std::string_view name) {
  if constexpr (std::is_member_object_pointer_v<decltype(M)>) {
    return base::field<M>(name);
  } else if constexpr (isGetter<decltype(M)>) {
    return base::prop<M>(name);
  } else {
    return base::call<M>(name);
  }
}

template <class... E>
constexpr std::array<base::Entry, sizeof...(E)> Entries(const E&... list) {
  return {list...};
}

}  // namespace game::detail

#define GAME_LISTED(name, ...) \
  ::game::detail::Listed<&T::name>(#name) __VA_OPT__(, GAME_LISTED_AGAIN GAME_NOTHING(__VA_ARGS__))
#define GAME_LISTED_AGAIN() GAME_LISTED
#define GAME_NOTHING ()
#define GAME_SCAN(...) GAME_SCAN3(GAME_SCAN3(GAME_SCAN3(GAME_SCAN3(__VA_ARGS__))))
#define GAME_SCAN3(...) GAME_SCAN2(GAME_SCAN2(GAME_SCAN2(GAME_SCAN2(__VA_ARGS__))))
#define GAME_SCAN2(...) GAME_SCAN1(GAME_SCAN1(GAME_SCAN1(GAME_SCAN1(__VA_ARGS__))))
#define GAME_SCAN1(...) __VA_ARGS__

// Use it for a class that templates set or read and whose base class has such a list, too, as that of each view model
// does. Without that, use AUTHORED; for what is stored or sent, CITY_TABLE (game/data/wire/message.h).
#define BINDABLE(Class, BaseClass, ...)                                                                    \
  template <>                                                                                              \
  struct base::Fields<game::Class> {                                                                       \
    using Base = game::BaseClass;                                                                          \
    using T = game::Class;                                                                                 \
    static constexpr auto list = ::game::detail::Entries(__VA_OPT__(GAME_SCAN(GAME_LISTED(__VA_ARGS__)))); \
  }

// Use it for a class that templates set or read and whose base class has no such list; otherwise use BINDABLE.
#define AUTHORED(Class, ...)                                                                               \
  template <>                                                                                              \
  struct base::Fields<game::Class> {                                                                       \
    using T = game::Class;                                                                                 \
    static constexpr auto list = ::game::detail::Entries(__VA_OPT__(GAME_SCAN(GAME_LISTED(__VA_ARGS__)))); \
  }
