// Where finished log lines end.
#pragma once

#include <exception>
#include <string>
#include <string_view>

#include "base/text/date.h"
#include "sdk/tasks/logging/log.h"

namespace sdk {

class IAppender {
 public:
  virtual ~IAppender() = default;
  virtual void WriteMessage(LogLevel level, std::string_view name, std::string_view message,
                            const std::exception_ptr& e) = 0;
};

// One finished line, also as it waits to be written later.
struct LogMessage {
  LogLevel Level = LogLevel::Info;
  std::string Name;
  std::string Message;
  std::exception_ptr Exception;
  std::string StackTrace;   // empty unless an appender wants it
  base::Date TimeOccurred;  // UTC
};

class AppenderBase : public IAppender {
 public:
  void WriteMessage(LogLevel level, std::string_view name, std::string_view message,
                    const std::exception_ptr& e) override;
  virtual bool UsesStackTrace() const { return false; }
  virtual bool UsesStackTraceForLevel(LogLevel) const { return false; }
  virtual void ProcessLoggedMessages() {}
  // Called on the logging thread. What it throws is swallowed; what it logs itself is dropped.
  virtual void WriteMessage(const LogMessage& line) = 0;
};

// Writes lines to the standard output.
class ConsoleAppender : public AppenderBase {
 public:
  using AppenderBase::WriteMessage;
  void WriteMessage(const LogMessage& line) override;
};

}  // namespace sdk
