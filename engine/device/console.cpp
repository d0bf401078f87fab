#include "engine/device/console.h"

#include <cstdio>

#include "base/error/error.h"
#include "base/io/local_address.h"
#include "base/tasks/thread_queue.h"

namespace engine {

base::Event<const std::string&, const std::string&, ConsoleKind>& consoleWritten() {
  static base::Event<const std::string&, const std::string&, ConsoleKind> event;
  return event;
}

void writeConsole(ConsoleKind kind, std::string_view text, std::string_view writer) {
  if (base::MainThread::exists() && !base::MainThread::isCurrent()) {
    throw base::BadOperation("Only the main thread may write to the console.");
  }
  const std::string message = base::withoutSecret(std::string(text));
  const bool isQuiet = kind == ConsoleKind::Log;
  std::FILE* const out = isQuiet ? stdout : stderr;
  std::fprintf(out, "%s\n", message.c_str());
  std::fflush(out);  // else it would appear after later warnings, and never after a crash
  if (consoleWritten().empty()) return;
  std::string trace(writer);  // added by hand: inlined calls have no stack frame
  if (!isQuiet) trace += "\n" + base::currentStack(1);
  consoleWritten().raise(message, trace, kind);
}

void writeConsole(std::exception_ptr error, std::string_view writer) {
  writeConsole(ConsoleKind::Exception, base::describe(error), writer);
}

}  // namespace engine
