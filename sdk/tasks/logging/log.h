// How every class writes to the log:
//
//   Log<Bank>::Info("{0} coins for player {1}", coins, player);
//   Log<Bank>::Error(e, "The purchase failed.");
//
// The rules in config.h decide where a line goes. A disabled line costs one comparison and is not formatted.
#pragma once

#include <array>
#include <atomic>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "base/data/event.h"
#include "base/data/names.h"
#include "sdk/tasks/logging/full_name.h"
#include "sdk/tasks/logging/print_util.h"

namespace sdk {

enum class LogLevel : int32_t { Trace, Debug, Info, Warn, Error };
inline constexpr int kLogLevels = 5;
std::string_view LevelText(LogLevel level);  // "WARN"

// An argument of a log call: rendered only when the line is written.
class LogArg {
 public:
  template <class T>
  LogArg(const T& value)
      : value_(&value),
        text_([](const void* argument) { return PrintUtil::ConvertToString(*static_cast<const T*>(argument)); }) {
    if constexpr (Throwable<T>)
      error_ = [](const void* argument) -> std::exception_ptr { return ErrorOf(*static_cast<const T*>(argument)); };
  }
  std::string Text() const { return text_(value_); }
  std::exception_ptr Exception() const { return error_ ? error_(value_) : nullptr; }  // if the argument is an exception

 private:
  const void* value_;
  std::string (*text_)(const void*);
  std::exception_ptr (*error_)(const void*) = nullptr;
};

class Logger {
 public:
  explicit Logger(std::string name);
  ~Logger();
  Logger(const Logger&) = delete;
  void Dispose();  // stays usable, but ignores later changes of the rules

  const std::string& Name() const { return name_; }
  bool IsEnabled(LogLevel level) const;

  // A message and its arguments; an exception may come before or after the message.
  template <class... A>
  void Trace(const A&... args) {
    call(LogLevel::Trace, args...);
  }
  template <class... A>
  void Debug(const A&... args) {
    call(LogLevel::Debug, args...);
  }
  template <class... A>
  void Info(const A&... args) {
    call(LogLevel::Info, args...);
  }
  template <class... A>
  void Warn(const A&... args) {
    call(LogLevel::Warn, args...);
  }
  template <class... A>
  void Error(const A&... args) {
    call(LogLevel::Error, args...);
  }

  // For a level chosen at run time; invalid levels are ignored.
  template <class... A>
  void Log(LogLevel level, const A&... args) {
    if (static_cast<uint32_t>(level) < kLogLevels) call(level, args...);
  }

  // Used by all the functions above; call it directly with a list of arguments. If one of them is an exception without
  // a placeholder, it is attached to the line.
  void Write(LogLevel level, std::string_view message, std::span<const LogArg> args,
             std::exception_ptr error = nullptr);

  // Asks every appender to write its pending lines.
  static void ProcessLoggedMessages();

 private:
  static constexpr uint32_t kUnknown = 0xFFFFFFFF;  // masks have 31 bits at most

  template <class First, class... A>
  void call(LogLevel level, const First& first, const A&... args) {
    if (appenderMasks_[static_cast<int>(level)].load(std::memory_order_relaxed) == 0) return;
    if constexpr (Throwable<First>) {
      writeError(level, ErrorOf(first), args...);
    } else {
      if constexpr (std::is_pointer_v<First>) {
        if (!first) return;
      }
      const std::array<LogArg, sizeof...(A)> list{LogArg(args)...};
      writeCall(level, first, list);
    }
  }
  template <class... A>
  void writeError(LogLevel level, std::exception_ptr error, std::string_view message, const A&... args) {
    const std::array<LogArg, sizeof...(A)> list{LogArg(args)...};
    Write(level, message, list, std::move(error));
  }
  template <class... A>
  void writeError(LogLevel level, std::exception_ptr error, const char* message, const A&... args) {
    if (message) writeError(level, std::move(error), std::string_view(message), args...);
  }
  void writeCall(LogLevel level, std::string_view message, std::span<const LogArg> args);
  uint32_t appenders(LogLevel level) const;
  void configure() const;
  void forget();

  const std::string name_;
  // Per level: bit i set means that the appender with index i wants the line. Learned at the first use.
  mutable std::array<std::atomic<uint32_t>, kLogLevels> appenderMasks_;
  mutable std::atomic<uint32_t> stacks_{0};  // levels at which an appender wants the call stack
  base::Subscription configSubscription_;
};

// One logger for each name, kept until the process ends.
class LoggerFactory {
 public:
  static LoggerFactory& Instance();
  Logger& ForName(std::string_view name);
  template <class T>
  Logger& ForType() {
    return ForName(FullNameOf<T>());
  }

 private:
  struct Loggers;
  LoggerFactory();
  Loggers& loggers_;
};

template <class T>
class Log {
 public:
  static Logger& Instance() {
    static Logger& logger = LoggerFactory::Instance().ForType<T>();
    return logger;
  }
  template <class... A>
  static void Trace(const A&... args) {
    Instance().Trace(args...);
  }
  template <class... A>
  static void Debug(const A&... args) {
    Instance().Debug(args...);
  }
  template <class... A>
  static void Info(const A&... args) {
    Instance().Info(args...);
  }
  template <class... A>
  static void Warn(const A&... args) {
    Instance().Warn(args...);
  }
  template <class... A>
  static void Error(const A&... args) {
    Instance().Error(args...);
  }
  template <class... A>
  static void LogLevel(sdk::LogLevel level, const A&... args) {
    Instance().Log(level, args...);
  }
};

}  // namespace sdk

template <>
struct base::Names<sdk::LogLevel> {
  static constexpr EnumName list[] = {{"Trace", sdk::LogLevel::Trace},
                                      {"Debug", sdk::LogLevel::Debug},
                                      {"Info", sdk::LogLevel::Info},
                                      {"Warn", sdk::LogLevel::Warn},
                                      {"Error", sdk::LogLevel::Error}};
};
