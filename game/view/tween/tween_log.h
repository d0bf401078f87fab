// What goes wrong with motions, for whoever searches the fault.
#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <string>

namespace game {

struct TweenLog {
  enum class LogLevel : int32_t { Info, Error, Warning };
  using Logger = std::function<void(LogLevel level, const std::string& text, std::exception_ptr error)>;
  static void SendTo(Logger logger);  // none: it is reported like every other fault

  // A failing motion also tells who has begun it. This costs time with each of them.
  static bool TracesCreators();
  static void TraceCreators(bool on);
};

}  // namespace game
