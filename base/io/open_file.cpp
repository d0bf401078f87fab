/*
 * Opens a file and, if writing is refused because its owner has no write permission, grants that
 * and tries once more.
 */
#include "base/io/open_file.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cerrno>

namespace base {

int openOwnFile(const std::string& path, int flags, mode_t mode) {
  const auto open = [&] { return ::open(path.c_str(), flags | O_CLOEXEC, mode); };
  const int file = open();
  if (file >= 0 || errno != EACCES || (flags & O_ACCMODE) == O_RDONLY) return file;
  struct stat facts {};
  const bool isReadOnly = ::stat(path.c_str(), &facts) == 0 && !(facts.st_mode & S_IWUSR);
  if (isReadOnly && ::chmod(path.c_str(), facts.st_mode | S_IWUSR) == 0) return open();
  // The calls above may have changed errno, which callers read.
  errno = EACCES;
  return -1;
}

}  // namespace base
