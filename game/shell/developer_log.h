// Log targets for a developer without a computer: the game's own console, or a file. In development builds they are
// called "screen" and "file"; a line in "logging_config" sends something there: "|enable|Info|.*|screen".
#pragma once

#include <mutex>
#include <string>
#include <vector>

#include "base/text/format.h"
#include "sdk/tasks/logging/appender.h"

namespace game {

class InGameConsoleDebugLog {
 public:
  static std::vector<std::string> Lines();  // all levels
  static std::vector<std::string> Lines(sdk::LogLevel level);
  static void AddLog(std::string message);
  static void AddLog(sdk::LogLevel level, const std::string& message);
  static void Clear();

 private:
  static std::vector<std::string>& listOf(sdk::LogLevel level);
  static inline std::mutex lock_;  // every thread may log
  static inline std::vector<std::string> all_, debug_, warnings_, errors_;
};

class InGameConsoleAppender final : public sdk::IAppender {
 public:
  void WriteMessage(sdk::LogLevel level, std::string_view name, std::string_view message,
                    const std::exception_ptr& e) override;
};

class FileAppender final : public sdk::IAppender {
 public:
  explicit FileAppender(std::string fileName) : FileName(std::move(fileName)) {}
  const std::string FileName;
  void WriteMessage(sdk::LogLevel level, std::string_view name, std::string_view message,
                    const std::exception_ptr& e) override;
};

// One line for the developer's console.
struct UU {
  template <class... T>
  static void Log(std::string_view format, const T&... args) {
    write(base::format(format, args...));
  }

 private:
  static void write(const std::string& text);
};

}  // namespace game
