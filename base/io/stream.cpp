/*
 * Implements streams over a string in memory and over a file, and reads the rest of any stream
 * into a string. Both kinds keep their own position, which reads and writes advance by the bytes
 * really moved. Seeking only sets that position, so it may lie behind the end: reading there
 * returns 0, and writing fills the gap with zeros. Streams that do not override `write` and
 * `truncate` refuse them.
 */
#include "base/io/stream.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "base/io/open_file.h"

namespace base {

void Stream::write(std::string_view) { throw BadOperation("This stream can only be read."); }
void Stream::truncate(int64_t) { throw BadOperation("This stream can only be read."); }

// Read in few large pieces: many small ones would copy the growing buffer again and again.
std::string readAll(Stream& stream, size_t limit) {
  constexpr size_t kPieceBytes = 256 << 10;
  std::string bytes;
  const int64_t left = stream.length() - stream.position();
  // The length is only a hint for the first allocation. If it is useless or above the limit,
  // reading starts with 64 KiB and the loop finds the real end.
  const bool isLengthKnown = left > 0 && static_cast<size_t>(left) <= limit;
  bytes.reserve(isLengthKnown ? static_cast<size_t>(left) + 1 : 64 << 10);  // the spare byte detects the end
  for (;;) {
    const size_t length = bytes.size();
    // With 1000 bytes left, at least 1001 are reserved: the first read fills 1000, and the second
    // has room to return 0 without this doubling.
    if (length == bytes.capacity()) bytes.reserve(2 * length);
    bytes.resize(std::min(bytes.capacity(), length + kPieceBytes));
    const size_t count = stream.read(bytes.data() + length, bytes.size() - length);
    bytes.resize(length + count);
    // Checked after each piece, so at most one piece beyond the limit is held in memory. Exactly
    // `limit` bytes are accepted.
    if (bytes.size() > limit) throw BadFormat("More than " + std::to_string(limit) + " bytes.");
    if (count == 0) return bytes;
  }
}

size_t MemoryStream::read(char* to, size_t count) {
  // Also keeps the subtraction below from wrapping when the position is behind the end.
  if (position_ >= bytes_.size()) return 0;
  count = std::min(count, bytes_.size() - position_);
  std::memcpy(to, bytes_.data() + position_, count);
  position_ += count;
  return count;
}

void MemoryStream::write(std::string_view bytes) {
  // Writing 3 bytes at position 10 of a 4-byte string makes it 13 long, with zeros at 4 to 9.
  if (bytes_.size() < position_ + bytes.size()) bytes_.resize(position_ + bytes.size());
  std::memcpy(bytes_.data() + position_, bytes.data(), bytes.size());
  position_ += bytes.size();
}

void MemoryStream::seek(int64_t position) {
  if (position < 0) throw OutOfRange("The position is before the beginning.");
  position_ = static_cast<size_t>(position);
}

FileStream::FileStream(const std::string& path, FileOpen open, FileAccess access)
    : path_(path), access_(open == FileOpen::Read ? FileAccess::Read : access) {
  // `canRead` and `canWrite` look at `access_`, which is therefore set before.
  const int accessFlags = !canWrite() ? O_RDONLY : !canRead() ? O_WRONLY : O_RDWR;
  const int openFlags = open == FileOpen::Read        ? 0
                        : open == FileOpen::Create    ? O_CREAT | O_TRUNC
                        : open == FileOpen::CreateNew ? O_CREAT | O_EXCL
                                                      : O_CREAT;
  id_ = openOwnFile(path, accessFlags | openFlags);
  // After this throw the destructor does not run, so it never sees a negative `id_`.
  if (id_ < 0) throw IoError::fromErrno(errno, "Cannot open " + path);
}

FileStream::~FileStream() { ::close(id_); }

size_t FileStream::read(char* to, size_t count) {
  for (;;) {
    // pread and pwrite take the position as an argument; the descriptor's own offset is not used.
    const ssize_t bytesRead = ::pread(id_, to, count, position_);
    if (bytesRead < 0 && errno == EINTR) continue;
    if (bytesRead < 0) throw IoError::fromErrno(errno, "Cannot read " + path_);
    position_ += bytesRead;
    return static_cast<size_t>(bytesRead);
  }
}

void FileStream::write(std::string_view bytes) {
  while (!bytes.empty()) {
    const ssize_t count = ::pwrite(id_, bytes.data(), bytes.size(), position_);
    if (count < 0 && errno == EINTR) continue;
    // What was written before the error stays in the file, and the position is already behind it.
    if (count < 0) throw IoError::fromErrno(errno, "Cannot write " + path_);
    position_ += count;
    bytes.remove_prefix(static_cast<size_t>(count));
  }
}

void FileStream::seek(int64_t position) {
  if (position < 0) throw OutOfRange("The position is before the beginning of " + path_);
  position_ = position;
}

int64_t FileStream::length() const {
  struct stat facts {};
  if (::fstat(id_, &facts) != 0) throw IoError::fromErrno(errno, "Cannot read the size of " + path_);
  return facts.st_size;
}

// The position does not move, even if it is now behind the end.
void FileStream::truncate(int64_t length) {
  if (::ftruncate(id_, length) != 0) throw IoError::fromErrno(errno, "Cannot shorten " + path_);
}

void FileStream::flush() {
  if (::fdatasync(id_) != 0) throw IoError::fromErrno(errno, "Cannot flush " + path_);
}

}  // namespace base
