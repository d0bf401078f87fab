// A file that only grows: what is new is written behind the rest, however long that is.
#pragma once

#include <string>
#include <string_view>

#include "base/io/files.h"

namespace base {

// Keeps the first `length` bytes of a file that is there, and puts these behind them. Throws when it has fewer.
void extendFile(const std::string& path, size_t length, std::string_view bytes, Flush flush = Flush::Never);
std::string readFileFrom(const std::string& path, size_t start);

}  // namespace base
