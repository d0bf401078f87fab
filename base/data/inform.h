#pragma once

#include <type_traits>
#include <utility>

namespace base {

// Calls the listener with the arguments, or without any if it takes none.
template <class F, class... A>
void inform(F& listener, A&&... args) {
  if constexpr (std::is_invocable_v<F&, A...>) {
    listener(std::forward<A>(args)...);
  } else {
    listener();
  }
}

}  // namespace base
