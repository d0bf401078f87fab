/*
 * Answers lookups from a map of entry names and sizes, filled from the archive on first use, and
 * acquires the archive again for each entry that is opened. Subclasses supply the archive stream;
 * the one built on a single shared stream makes its users take turns.
 */
#include "sdk/content/zip_file_system.h"

#include "base/io/zip.h"

namespace sdk::content {

const std::unordered_map<std::string, int64_t>& ZipFileSystem::sizes() {
  const std::lock_guard guard(lock_);
  if (!sizes_) {
    // Filled aside, so a failure leaves sizes_ unset and the next call reads again. Once set it
    // isn't changed, which lets callers use the returned reference without the lock.
    std::unordered_map<std::string, int64_t> sizes;
    const base::ZipReader archive(AcquireZipStream());
    for (const base::ZipEntry& entry : archive.entries()) {
      if (!sizes.emplace(entry.name, entry.size).second) {
        throw base::BadFormat("The archive has two entries " + entry.name + ".");
      }
    }
    sizes_ = std::move(sizes);
  }
  return *sizes_;
}

bool ZipFileSystem::FileExists(const std::string& path) { return sizes().count(path) > 0; }

int64_t ZipFileSystem::GetFileLength(const std::string& path) {
  if (!FileExists(path)) {
    throw base::IoError(base::IoKind::NotFound,
                        "Cannot get file length: " + GetFullPath(path) + "; it does not exist.");
  }
  return sizes().at(path);
}

StreamPtr ZipFileSystem::Open(const std::string& path, FileMode mode, FileAccess access, FileShare) {
  if (mode != FileMode::Open || access != FileAccess::Read) {
    throw base::BadOperation("ZipFileSystem only supports FileMode.Open, FileAccess.Read.");
  }
  // The lookup has let go of the archive when it returns; with a single shared stream, still
  // holding it would block the next line for good.
  if (!FileExists(path)) throw base::IoError(base::IoKind::NotFound, "File not found in ZIP file: " + path);
  return base::ZipReader(AcquireZipStream()).open(path);  // the entry keeps the archive open
}

ZipFileSystem_Stream::ZipFileSystem_Stream(StreamPtr stream) : stream_(std::move(stream)) {
  if (!stream_) throw base::BadArgument("stream");
  if (!stream_->canRead()) throw base::BadArgument("stream must support reading.");
  if (!stream_->canSeek()) throw base::BadArgument("stream must support seeking.");
}

StreamPtr ZipFileSystem_Stream::AcquireZipStream() {
  streamSemaphore_->acquire();
  stream_->seek(0);
  // The deleter only gives the turn back. It holds the stream and the semaphore, so both outlast
  // this object while an entry is open.
  return StreamPtr(stream_.get(), [stream = stream_, free = streamSemaphore_](base::Stream*) { free->release(); });
}

}  // namespace sdk::content
