// What a screen hangs into the save or into a model:
//
//   following_ += board.CityScore.Changed.on(safely([this] { showScore(); }));
//
// A fault in it is reported and stays in that screen. Without this it would reach whoever changed the value, and take
// back the player's action. Components that listen for all their life have `listen`, which does the same.
#pragma once

#include <string>
#include <utility>

#include "base/data/inform.h"
#include "engine/scene/faults.h"

namespace engine {

template <class F>
auto safely(F call, const char* path = __builtin_FILE(), int line = __builtin_LINE()) {
  return [call = std::move(call), path, line](auto&&... args) mutable {
    try {
      base::inform(call, std::forward<decltype(args)>(args)...);
    } catch (...) {
      const std::string_view file = path;
      reportFault(std::string(file.substr(file.rfind('/') + 1)) + ":" + std::to_string(line), std::current_exception());
    }
  };
}

}  // namespace engine
