#include "sdk/content/crash_counter.h"

namespace sdk::content {

CrashCounter::CrashCounter(FileRef file) : file_(std::move(file)) {
  if (!file_.FileSystem()->CanCreateFiles()) {
    throw base::BadArgument("fileRef's FileSystem must support creating files.");
  }
  if (!file_.FileSystem()->CanDeleteFiles()) {
    throw base::BadArgument("fileRef's FileSystem must support deleting files.");
  }
}

int32_t CrashCounter::Increment() const {
  const StreamPtr file = file_.Open(FileMode::OpenOrCreate, FileAccess::ReadWrite, FileShare::None);
  unsigned char bytes[4] = {};
  if (file->length() > 0 && file->read(reinterpret_cast<char*>(bytes), 4) < 4) {
    throw base::BadFormat("The crash counter " + file_.FullPath() + " is cut off.");
  }
  uint32_t count = 0;
  for (int i = 3; i >= 0; --i) count = count << 8 | bytes[i];
  ++count;
  for (int i = 0; i < 4; ++i) bytes[i] = static_cast<unsigned char>(count >> (8 * i));
  try {
    file->seek(0);
    file->write({reinterpret_cast<const char*>(bytes), 4});  // not flushed: it only has to survive a crash of the game
  } catch (const base::IoError&) {
    // Not stored, but the count is still valid for this start.
  }
  return static_cast<int32_t>(count);
}

void CrashCounter::Clear() const {
  if (file_.Exists()) file_.Delete();
}

}  // namespace sdk::content
