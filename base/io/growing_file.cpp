#include "base/io/growing_file.h"

#include <algorithm>
#include <filesystem>
#include <fstream>

#include "base/io/files.h"

namespace base {

void extendFile(const std::string& path, size_t length, std::string_view bytes) {
  const auto size = static_cast<size_t>(fileSize(path));
  if (size < length) throw IoError(IoKind::Other, path + " has lost its end.");
  std::error_code error;
  if (size > length) std::filesystem::resize_file(path, length, error);
  if (error) throw IoError::fromErrno(error.value(), "Cannot cut " + path);
  appendFile(path, bytes);
}

std::string readFileFrom(const std::string& path, size_t start) {
  const auto size = static_cast<size_t>(fileSize(path));
  std::string bytes(size - std::min(size, start), '\0');
  std::ifstream file(path, std::ios::binary);
  file.seekg(static_cast<std::streamoff>(start));
  if (!file.read(bytes.data(), std::ssize(bytes))) throw IoError(IoKind::Other, "Cannot read " + path);
  return bytes;
}

}  // namespace base
