/*
 * Appends to a file at a length the caller knows, and reads a file from a given position to its
 * end.
 */
#include "base/io/growing_file.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <fstream>

namespace base {

void extendFile(const std::string& path, size_t length, std::string_view bytes, Flush flush) {
  const auto size = static_cast<size_t>(fileSize(path));
  if (size < length) throw IoError(IoKind::Other, path + " has lost its end.");
  std::error_code error;
  // Bytes after `length` are cut off first. With length 100, a file of 120 bytes shrinks to 100
  // before the append, and one of 90 has already been refused.
  if (size > length) std::filesystem::resize_file(path, length, error);
  if (error) throw IoError::fromErrno(error.value(), "Cannot cut " + path);
  appendFile(path, bytes);
  // Later is treated like Now: both sync before returning.
  if (flush == Flush::Never) return;
  const int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
  const bool reached = file >= 0 && ::fsync(file) == 0;
  // Saved at once, because close may change errno.
  const int why = errno;
  if (file >= 0) ::close(file);
  if (!reached) throw IoError::fromErrno(why, "Cannot flush " + path);
}

std::string readFileFrom(const std::string& path, size_t start) {
  const auto size = static_cast<size_t>(fileSize(path));
  // A start at or past the end gives an empty text: size 50 and start 80 make 50 - 50 = 0 bytes.
  std::string bytes(size - std::min(size, start), '\0');
  std::ifstream file(path, std::ios::binary);
  file.seekg(static_cast<std::streamoff>(start));
  if (!file.read(bytes.data(), std::ssize(bytes))) throw IoError(IoKind::Other, "Cannot read " + path);
  return bytes;
}

}  // namespace base
