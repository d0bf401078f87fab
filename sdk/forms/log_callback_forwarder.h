#pragma once

#include "sdk/device/console_appender.h"

namespace sdk::forms {

// Does not subscribe by itself: the caller must connect `Handler` to the console, and disconnect it later.
class LogCallbackForwarder {
 public:
  LogCallbackForwarder(std::shared_ptr<sdk::Logger> logger, bool preventRecursion)
      : logger_(std::move(logger)), preventRecursion_(preventRecursion) {}
  explicit LogCallbackForwarder(std::string logName = std::string(sdk::LogCallbackForwarder::FullName),
                                bool preventRecursion = true)
      : LogCallbackForwarder(std::make_shared<sdk::Logger>(std::move(logName)), preventRecursion) {}

  void Handler(const std::string& condition, const std::string& stackTrace, engine::ConsoleKind type) {
    sdk::LogCallbackForwarder::Forward(*logger_, preventRecursion_, condition, stackTrace, type);
  }
  void Dispose() { logger_->Dispose(); }

 private:
  const std::shared_ptr<sdk::Logger> logger_;
  const bool preventRecursion_;
};

}  // namespace sdk::forms
