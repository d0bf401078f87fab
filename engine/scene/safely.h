// What a screen hangs into the save or into a model:
//
//   following_ += board.CityScore.Changed.on(safely([this] { showScore(); }));
//
// A fault in it is reported and stays in that screen. Without this it would reach whoever changed the value, and take
// back the player's action. Components that listen for all their life have `follow`, which does the same.
#pragma once

#include <source_location>
#include <string>
#include <type_traits>
#include <utility>

#include "engine/scene/faults.h"

namespace engine {

template <class F>
auto safely(F call, std::source_location at = std::source_location::current()) {
  return [call = std::move(call), at](auto&&... args) mutable {
    try {
      if constexpr (std::is_invocable_v<F&, decltype(args)...>) {
        call(std::forward<decltype(args)>(args)...);
      } else {
        call();
      }
    } catch (...) {
      const std::string_view file = at.file_name();
      reportFault(std::string(file.substr(file.rfind('/') + 1)) + ":" + std::to_string(at.line()),
                  std::current_exception());
    }
  };
}

}  // namespace engine
