/*
 * Copies bytes into a shared mapping of a file whose full length is allocated beforehand. The
 * bytes before `used_` are taken, and those behind it stay zero. The file itself records no
 * length.
 */
#include "base/io/persistent_buffer.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cstring>

#include "base/data/hold.h"
#include "base/error/error.h"
#include "base/io/files.h"

namespace base {

PersistentBuffer::PersistentBuffer(const std::string& path, size_t room) : capacity_(room) {
  // Checked first: the attempt would fill the disk for a moment, and other writes would fail.
  if (freeSpace(std::string(folderOf(path))) < static_cast<int64_t>(room))
    throw IoError(IoKind::NoSpace, "Not enough disk space for " + path);
  // Truncating discards what an earlier run left, so that has to be read before.
  const int file = ::open(path.c_str(), O_RDWR | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
  if (file < 0) throw IoError::fromErrno(errno, "Cannot open " + path);
  // The mapping stays valid after its descriptor is closed.
  const Hold open([file] { ::close(file); });
  // posix_fallocate returns its error number and does not set errno.
  if (const int error = ::posix_fallocate(file, 0, static_cast<off_t>(room))) {
    ::unlink(path.c_str());
    throw IoError::fromErrno(error, "Cannot reserve disk space for " + path);
  }
  void* memory = ::mmap(nullptr, room, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
  if (memory == MAP_FAILED) throw IoError::fromErrno(errno, "Cannot map " + path);
  memory_ = static_cast<char*>(memory);
}

PersistentBuffer::~PersistentBuffer() { ::munmap(memory_, capacity_); }

bool PersistentBuffer::add(std::string_view bytes) {
  // The subtraction cannot wrap, as `used_` never exceeds `capacity_`. With 90 of 100 bytes used,
  // 10 more fit and 11 do not.
  if (bytes.size() > capacity_ - used_) return false;
  std::memcpy(memory_ + used_, bytes.data(), bytes.size());
  used_ += bytes.size();
  return true;
}

void PersistentBuffer::clear() {
  std::memset(memory_, 0, used_);
  used_ = 0;
}

}  // namespace base
