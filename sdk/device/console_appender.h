// The log and the engine's console: lines go there, and what others write there comes back into the log.
#pragma once

#include <memory>

#include "base/data/event.h"
#include "engine/device/console.h"
#include "sdk/tasks/logging/appender.h"

namespace sdk {

// Writes at once on the main thread; lines of other threads wait for the next frame. When its object of the scene is
// gone, lines go to the standard output: those about the end of the game matter most.
class KilnConsoleAppender : public AppenderBase {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.QLogger.KilnConsoleAppender";
  KilnConsoleAppender();  // main thread; throws where no game runs

  using AppenderBase::WriteMessage;
  void WriteMessage(const LogMessage& line) override;
  void ProcessLoggedMessages() override;

  struct Lines;

 private:
  const std::shared_ptr<Lines> lines_;
};

// Passes what the engine and others write to its console on to a logger, while it lives. Our own lines stay out.
class LogCallbackForwarder {
 public:
  static constexpr std::string_view FullName = "Qorvane.Core.KilnUtil.LogCallbackForwarder";
  explicit LogCallbackForwarder(std::string logName = std::string(FullName), bool preventRecursion = true);
  // One message of the console.
  static void Forward(Logger& logger, bool preventRecursion, const std::string& condition,
                      const std::string& stackTrace, engine::ConsoleKind kind);

 private:
  Logger logger_;
  base::Subscription written_;
};

}  // namespace sdk
