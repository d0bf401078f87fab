/*
 * Keeps log lines in memory and sends each line to the logger that belongs to the calling thread's
 * key. ThreadedLogger::Log picks the key, the subclass finds or creates its logger, and that
 * logger stores the line under its own lock.
 */
#include "sdk/content/loggers.h"

#include "base/text/text.h"

namespace sdk::content {

void RamLogger::Log(LogLevel, const std::string& message) {
  const std::string line =
      startedAt_ ? base::format("{0:c}: {1}", base::TimeSpan{base::steadyNow().ticks - startedAt_->ticks}, message)
                 : message;
  const std::lock_guard guard(lock_);
  lines_.push_back(line);
}

std::string RamLogger::GetAllLinesAsOneString() const {
  const std::lock_guard guard(lock_);
  return base::join(lines_, "\n");
}

void RamLogger::Clear() {
  const std::lock_guard guard(lock_);
  lines_.clear();
}

const void*& ThreadedLogger::CurrentLoggingKey() {
  thread_local const void* key = nullptr;
  return key;
}

void ThreadedLogger::Log(LogLevel level, const std::string& message) {
  const void* key = CurrentLoggingKey();
  GetOrCreateLoggerForThread(key ? key : defaultKey_).Log(level, message);
}

ThreadedRamLogger::ThreadedRamLogger(const void* defaultLoggingKey, bool useTimestamps)
    : ThreadedLogger(defaultLoggingKey), startedAt_(useTimestamps ? std::optional(base::steadyNow()) : std::nullopt) {}

RamLogger& ThreadedRamLogger::GetOrCreateLoggerForThread(const void* loggingKey) {
  const std::lock_guard guard(lock_);
  // An existing logger is left as it is. A std::map never moves its elements, so the reference
  // stays valid after the lock is released.
  return loggers_.try_emplace(loggingKey, startedAt_).first->second;
}

}  // namespace sdk::content
