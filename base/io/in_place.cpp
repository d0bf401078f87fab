/*
 * Overwrites a file from a given offset and can then compare and flush the result. The constructor
 * does all the writing, and `readsBack` and `flush` reuse its descriptor. `transferAll` drives
 * both directions, since pwrite and pread may handle only part of the bytes. The object holds just
 * a reference to the path and a view of the bytes, so both must outlive it.
 */
#include "base/io/in_place.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>

#include "base/io/open_file.h"

namespace base {
namespace {

void throwUnlessDone(bool isDone, const char* verb, const std::string& path) {
  if (!isDone) throw IoError::fromErrno(errno, std::string("Cannot ") + verb + " " + path);
}

// Calls `move(bytes done so far)` until everything is done; false if it makes no progress.
template <class Move>
bool transferAll(size_t size, const Move& move) {
  for (size_t offset = 0; offset < size;) {
    const ssize_t count = move(offset);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) return false;
    offset += static_cast<size_t>(count);
  }
  return true;
}

}  // namespace

// A member of its own, so the file is closed even when the constructor of InPlaceWrite throws.
InPlaceWrite::Descriptor::~Descriptor() {
  if (id >= 0) ::close(id);
}

InPlaceWrite::InPlaceWrite(const std::string& path, std::string_view bytes, size_t start, ReadableBy readers)
    : path_(path),
      bytes_(bytes),
      start_(start),
      file_{openOwnFile(path, O_RDWR | (start > 0 ? 0 : O_CREAT), readers == ReadableBy::Owner ? 0600 : 0644)} {
  throwUnlessDone(file_.id >= 0, "write", path);
  const off_t size = ::lseek(file_.id, 0, SEEK_END);
  wasEmpty_ = size == 0;
  if (size < static_cast<off_t>(start)) throw IoError(IoKind::Other, path + " is shorter than expected.");
  const auto put = [&](size_t offset) {
    return ::pwrite(file_.id, bytes.data() + offset, bytes.size() - offset, static_cast<off_t>(start + offset));
  };
  throwUnlessDone(transferAll(bytes.size(), put), "write", path);
  // Truncating to the current length would still cost a disk write.
  const auto end = static_cast<off_t>(start + bytes.size());
  // With a start of 100 and 50 bytes, `end` is 150: a file of 400 bytes is cut, one of 120 has
  // just grown.
  if (size > end) throwUnlessDone(::ftruncate(file_.id, end) == 0, "cut", path);
}

bool InPlaceWrite::readsBack() const {
  char buffer[16 * 1024];  // fits into the processor's cache
  return transferAll(bytes_.size(), [&](size_t offset) {
    const std::string_view expected = bytes_.substr(offset, sizeof buffer);
    const ssize_t count = ::pread(file_.id, buffer, expected.size(), static_cast<off_t>(start_ + offset));
    // A mismatch becomes 0, which `transferAll` takes for no progress, so the answer is false.
    return count <= 0 || expected.starts_with(std::string_view(buffer, static_cast<size_t>(count))) ? count : 0;
  });
}

void InPlaceWrite::flush() const {
  throwUnlessDone(::fdatasync(file_.id) == 0, "flush", path_);
  // An empty file may have been created just now, and fdatasync does not cover its name in the
  // folder.
  if (wasEmpty_) flushName(path_);
}

void exchangeFile(const std::string& from, const std::string& to) {
#ifdef RENAME_EXCHANGE
  // An exchange needs both files to exist. When it fails, for this or another reason, `moveFile`
  // takes over.
  if (::renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_EXCHANGE) == 0) return;
#endif
  moveFile(from, to);
}

}  // namespace base
