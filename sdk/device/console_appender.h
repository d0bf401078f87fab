// Connects the log with the engine's console: log lines go there, and other console output comes into the log.
#pragma once

#include <memory>

#include "base/data/event.h"
#include "engine/device/console.h"
#include "sdk/tasks/logging/appender.h"

namespace sdk {

// Writes immediately on the main thread; lines from other threads wait for the next frame. Once its scene object is
// gone, lines go to stdout, as those about the shutdown matter most.
class KilnConsoleAppender : public AppenderBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.QLogger.KilnConsoleAppender";
  KilnConsoleAppender();  // main thread; throws if no game is running

  using AppenderBase::WriteMessage;
  void WriteMessage(const LogMessage& line) override;
  void ProcessLoggedMessages() override;

  struct Lines;

 private:
  const std::shared_ptr<Lines> lines_;
};

// While it exists, passes the console output of the engine and other code on to a logger. The log's own lines are left
// out.
class LogCallbackForwarder {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.KilnUtil.LogCallbackForwarder";
  explicit LogCallbackForwarder(std::string logName = std::string(FullName), bool preventRecursion = true);
  // One message of the console.
  static void Forward(Logger& logger, bool preventRecursion, const std::string& condition,
                      const std::string& stackTrace, engine::ConsoleKind kind);

 private:
  Logger logger_;
  base::Subscription consoleSubscription_;
};

}  // namespace sdk
