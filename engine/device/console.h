// The engine's console: lines for the developer, and an event that passes every line on to the log.
#pragma once

#include <exception>
#include <string>
#include <string_view>

#include "base/data/event.h"

namespace engine {

enum class ConsoleKind { Error, Assert, Warning, Log, Exception };

// Main thread only. `writer` is the name of the writing class; it begins the trace, so listeners can recognise their
// own lines.
void writeConsole(ConsoleKind kind, std::string_view text, std::string_view writer);
void writeConsole(std::exception_ptr error, std::string_view writer);

// Text, trace and kind; raised inside the write.
base::Event<const std::string&, const std::string&, ConsoleKind>& consoleWritten();

}  // namespace engine
