// Wraps a function that a screen subscribes to the save or to a model:
//
//   scoreSubscriptions_ += board.CityScore.Changed.on(safely([this] { showScore(); }));
//
// An exception in it is reported and goes no further. Otherwise it would reach the code that changed the value, and
// undo the player's action. Components that listen for their whole life use `listen`, which does the same.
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
