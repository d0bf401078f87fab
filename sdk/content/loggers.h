// The loggers of the content framework. A line is only formatted if its level is logged:
//
//   Trace(config.Logger, "{0} deleted (reason: {1})", file, reason);
#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "base/tasks/clock.h"
#include "base/text/format.h"
#include "sdk/tasks/logging/log.h"
#include "sdk/tasks/logging/secrets.h"

namespace sdk::content {

class ILogger {
 public:
  virtual ~ILogger() = default;
  virtual bool IsEnabled(LogLevel) const { return true; }
  virtual void Log(LogLevel level, const std::string& message) = 0;
};
using LoggerPtr = std::shared_ptr<ILogger>;

// Without arguments, a text is logged as it is, with its braces.
template <class... A>
void LogLine(const LoggerPtr& logger, LogLevel level, std::string_view pattern, const A&... args) {
  if (!logger || !logger->IsEnabled(level)) return;
  logger->Log(level, sizeof...(args) > 0 ? base::format(pattern, args...) : std::string(pattern));
}
template <class... A>
void Trace(const LoggerPtr& logger, std::string_view pattern, const A&... args) {
  LogLine(logger, LogLevel::Trace, pattern, args...);
}
template <class... A>
void Debug(const LoggerPtr& logger, std::string_view pattern, const A&... args) {
  LogLine(logger, LogLevel::Debug, pattern, args...);
}
template <class... A>
void Info(const LoggerPtr& logger, std::string_view pattern, const A&... args) {
  LogLine(logger, LogLevel::Info, pattern, args...);
}
template <class... A>
void Warn(const LoggerPtr& logger, std::string_view pattern, const A&... args) {
  LogLine(logger, LogLevel::Warn, pattern, args...);
}
template <class... A>
void Error(const LoggerPtr& logger, std::string_view pattern, const A&... args) {
  LogLine(logger, LogLevel::Error, pattern, args...);
}

// Writes to the game's log, by its rules.
class QLoggerAdapter : public ILogger {
 public:
  explicit QLoggerAdapter(Logger& logger) : logger_(logger) {}
  bool IsEnabled(LogLevel level) const override { return logger_.IsEnabled(level); }
  void Log(LogLevel level, const std::string& message) override { logger_.Write(level, WithoutSecrets(message), {}); }

 private:
  Logger& logger_;
};

// Keeps its lines in memory, each with the time since the start of the stopwatch when it has one.
class RamLogger final : public ILogger {
 public:
  explicit RamLogger(std::optional<base::TimeSpan> stopwatchStart = std::nullopt) : startedAt_(stopwatchStart) {}
  void Log(LogLevel level, const std::string& message) override;
  std::string GetAllLinesAsOneString() const;
  void Clear();

 private:
  const std::optional<base::TimeSpan> startedAt_;
  mutable std::mutex lock_;
  std::vector<std::string> lines_;
};

// One logger for each key. A thread sets `CurrentLoggingKey` while it works.
class ThreadedLogger : public ILogger {
 public:
  explicit ThreadedLogger(const void* defaultLoggingKey) : defaultKey_(defaultLoggingKey) {}
  static const void*& CurrentLoggingKey();  // of the calling thread
  void Log(LogLevel level, const std::string& message) override;
  virtual ILogger& GetOrCreateLoggerForThread(const void* loggingKey) = 0;

 private:
  const void* const defaultKey_;
};

class ThreadedRamLogger final : public ThreadedLogger {
 public:
  ThreadedRamLogger(const void* defaultLoggingKey, bool useTimestamps);
  RamLogger& GetOrCreateLoggerForThread(const void* loggingKey) override;

 private:
  const std::optional<base::TimeSpan> startedAt_;
  std::mutex lock_;
  std::map<const void*, RamLogger> loggers_;
};

class CompositeLogger final : public ILogger {
 public:
  std::vector<LoggerPtr> Loggers;  // filled before the first line
  void Log(LogLevel level, const std::string& message) override {
    for (const LoggerPtr& logger : Loggers) logger->Log(level, message);
  }
};

}  // namespace sdk::content
