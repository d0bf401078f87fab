// Error reports of the tween system.
#pragma once

#include <cstdint>
#include <exception>
#include <functional>
#include <string>

namespace game {

struct TweenLog {
  enum class LogLevel : int32_t { Info, Error, Warning };
  using Logger = std::function<void(LogLevel level, const std::string& text, std::exception_ptr error)>;
  static void SendTo(Logger logger);  // null: report them like other faults

  // If on, errors include the call stack that created the motion. This slows down each creation.
  static bool TracesCreators();
  static void TraceCreators(bool on);
};

}  // namespace game
