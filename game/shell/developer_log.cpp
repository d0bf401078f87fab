/*
 * Takes log lines to three places: lists in memory, a file and the engine's console. The in-game
 * appender adds time, level and logger name and stores the line, from where Lines hands it out;
 * the file appender writes the bare message. The lists share one lock and the file writes another.
 */
#include "game/shell/developer_log.h"

#include <mutex>

#include "base/io/files.h"
#include "base/tasks/clock.h"
#include "engine/device/console.h"

namespace game {

std::vector<std::string>& InGameConsoleDebugLog::listOf(sdk::LogLevel level) {
  // Takes no lock, so callers must already hold lock_. Levels other than Error and Warn share
  // debug_.
  return level == sdk::LogLevel::Error ? errors_ : level == sdk::LogLevel::Warn ? warnings_ : debug_;
}

std::vector<std::string> InGameConsoleDebugLog::Lines() {
  const std::lock_guard guard(lock_);
  // Copied under the lock, so the caller can read on while other threads add lines.
  return all_;
}
std::vector<std::string> InGameConsoleDebugLog::Lines(sdk::LogLevel level) {
  const std::lock_guard guard(lock_);
  return listOf(level);
}

void InGameConsoleDebugLog::AddLog(std::string message) {
  const std::lock_guard guard(lock_);
  // Without a level, the line appears only in the full list.
  all_.push_back(std::move(message));
}
void InGameConsoleDebugLog::AddLog(sdk::LogLevel level, const std::string& message) {
  const std::lock_guard guard(lock_);
  listOf(level).push_back(message);
  all_.push_back(message);
}

void InGameConsoleDebugLog::Clear() {
  const std::lock_guard guard(lock_);
  for (auto* lines : {&all_, &debug_, &warnings_, &errors_}) lines->clear();
}

void InGameConsoleAppender::WriteMessage(sdk::LogLevel level, std::string_view name, std::string_view message,
                                         const std::exception_ptr& e) {
  const char* format = e ? "{0:yyyy-MM-dd HH:mm:ss.fffffffzzz} [{1}] {2}: {3} - with exception:"
                         : "{0:yyyy-MM-dd HH:mm:ss.fffffffzzz} [{1}] {2}: {3}";
  InGameConsoleDebugLog::AddLog(level,
                                base::format(format, base::utcNow().toLocal(), name, sdk::LevelText(level), message));
}

void UU::write(const std::string& text) { engine::writeConsole(engine::ConsoleKind::Log, text, "UU"); }

void FileAppender::WriteMessage(sdk::LogLevel, std::string_view, std::string_view message, const std::exception_ptr&) {
  static std::mutex lock;  // shared, as two appenders may write to one file
  const std::lock_guard hold(lock);
  base::appendFile(FileName, std::string(message) + "\n");
}

}  // namespace game
