/*
 * Turns the arguments of a log call into a LogMessage stamped with the UTC time, and prints such
 * messages to standard output.
 */
#include "sdk/tasks/logging/appender.h"

#include <cstdio>

#include "base/error/error.h"
#include "base/io/local_address.h"
#include "base/tasks/clock.h"
#include "base/text/format.h"

namespace sdk {

void AppenderBase::WriteMessage(LogLevel level, std::string_view name, std::string_view message,
                                const std::exception_ptr& e) {
  WriteMessage({level, std::string(name), std::string(message), e, {}, base::utcNow()});
}

void ConsoleAppender::WriteMessage(const LogMessage& line) {
  std::string text = base::format("{0:yyyy-MM-dd HH:mm:sszzz} [{1}] {2}: {3}", line.TimeOccurred, line.Name,
                                  LevelText(line.Level), line.Message);
  if (line.Exception) text += "\n  Exception: " + DescribeError(line.Exception);
  // Filters the whole text at once, so the exception's description is covered too.
  text = base::withoutSecret(std::move(text)) + '\n';
  std::fwrite(text.data(), 1, text.size(), stdout);  // as one piece, so that lines of several threads do not mix
  // Lower levels may wait in the stdio buffer, which a crash would lose.
  if (line.Level >= LogLevel::Warn) std::fflush(stdout);
}

}  // namespace sdk
