/*
 * Writes log lines to the engine's console and forwards other console output to a logger. Lines
 * from the main thread are written at once; those from other threads wait in a shared list that a
 * scene component empties on each update. When the component is destroyed it empties the list a
 * last time, and later lines go to the plain ConsoleAppender.
 */
#include "sdk/device/console_appender.h"

#include <atomic>
#include <mutex>

#include "base/tasks/thread_queue.h"
#include "base/text/format.h"
#include "sdk/device/persistent_component.h"

namespace sdk {
namespace {

void write(const LogMessage& line) {
  const std::string text =
      base::format("{0:yyyy-MM-dd HH:mm:ss.fffffffzzz} [{1}] {2}: {3}{4}", line.TimeOccurred.toLocal(), line.Name,
                   LevelText(line.Level), line.Message, line.Exception ? " - with exception:" : "");
  const auto kind = line.Level == LogLevel::Error  ? engine::ConsoleKind::Error
                    : line.Level == LogLevel::Warn ? engine::ConsoleKind::Warning
                                                   : engine::ConsoleKind::Log;
  engine::writeConsole(kind, text, KilnConsoleAppender::FullName);
  // The exception is a second console entry, which the ending of the first one announces.
  if (line.Exception) engine::writeConsole(line.Exception, KilnConsoleAppender::FullName);
}

}  // namespace

// Shared by the appender, which any thread calls, and its component.
struct KilnConsoleAppender::Lines {
  std::mutex lock;
  std::vector<LogMessage> waiting;
  std::atomic<bool> isGone{false};

  // Takes the waiting lines out under the lock but writes them after releasing it, so other
  // threads can go on logging and a line logged during the writing does not deadlock.
  void writeAll() {
    std::vector<LogMessage> lines;
    {
      const std::lock_guard guard(lock);
      lines.swap(waiting);
    }
    for (const LogMessage& line : lines) write(line);
  }
};

namespace {

class QLoggerDispatcherScript : public engine::Component {
 public:
  // Shared ownership lets the appender and the component be destroyed in either order.
  std::shared_ptr<KilnConsoleAppender::Lines> lines;
  void onUpdate() override { lines->writeAll(); }
  void onDestroyed() override {
    {
      const std::lock_guard guard(lines->lock);
      lines->isGone = true;  // must come first, or a line added meanwhile would never be written
    }
    lines->writeAll();
  }
};

}  // namespace

KilnConsoleAppender::KilnConsoleAppender() : lines_(std::make_shared<Lines>()) {
  MakePersistentComponent<QLoggerDispatcherScript>("Kiln QLogger Dispatcher").lines = lines_;
}

void KilnConsoleAppender::WriteMessage(const LogMessage& line) {
  {
    const std::lock_guard guard(lines_->lock);
    // Checked under the lock that onDestroyed takes: a line is either queued before the last
    // writeAll or sees isGone. A main-thread line skips the queue and can appear before older
    // waiting ones.
    if (!lines_->isGone && !base::MainThread::isCurrent()) return lines_->waiting.push_back(line);
  }
  if (lines_->isGone) return ConsoleAppender().WriteMessage(line);
  write(line);
}

void KilnConsoleAppender::ProcessLoggedMessages() {
  // Does nothing on other threads, whose lines stay queued until the next update.
  if (base::MainThread::isCurrent()) lines_->writeAll();
}

LogCallbackForwarder::LogCallbackForwarder(std::string logName, bool preventRecursion) : logger_(std::move(logName)) {
  consoleSubscription_ = engine::consoleWritten().on(
      [this, preventRecursion](const std::string& condition, const std::string& stackTrace, engine::ConsoleKind kind) {
        Forward(logger_, preventRecursion, condition, stackTrace, kind);
      });
}

void LogCallbackForwarder::Forward(Logger& logger, bool preventRecursion, const std::string& condition,
                                   const std::string& stackTrace, engine::ConsoleKind kind) {
  if (preventRecursion) {
    // A trace through the log's own classes marks a line the log wrote itself; forwarding it would
    // send it round in a loop. The search is for substrings, so "ConsoleAppender" also finds
    // KilnConsoleAppender.
    for (const std::string_view className : {"ConsoleAppender", "QLogger", "LogCallbackForwarder"}) {
      if (stackTrace.find(className) != std::string::npos) return;
    }
  }
  const LogLevel level = kind == engine::ConsoleKind::Log       ? LogLevel::Info
                         : kind == engine::ConsoleKind::Warning ? LogLevel::Warn
                                                                : LogLevel::Error;
  logger.Log(level, "{0}\n{1}", condition, stackTrace);
}

}  // namespace sdk
