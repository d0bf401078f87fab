#pragma once

#include <sys/types.h>

#include <string>

namespace base {

// As POSIX `open`, for the program's own files: one that was copied as read-only, for example out of an archive, is
// made writable.
int openOwnFile(const std::string& path, int flags, mode_t mode = 0644);

}  // namespace base
