// The targets of finished log lines.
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

// A finished line, which may be stored for later writing.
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
  // Called on the thread that logs. Its exceptions are ignored; lines that it logs itself are dropped.
  virtual void WriteMessage(const LogMessage& line) = 0;
};

// Writes lines to the standard output.
class ConsoleAppender : public AppenderBase {
 public:
  using AppenderBase::WriteMessage;
  void WriteMessage(const LogMessage& line) override;
};

}  // namespace sdk
