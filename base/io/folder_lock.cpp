/*
 * Holds an flock on a file named "lock" inside the folder for as long as the object lives. The
 * constructor creates the folder and makes it writable, takes the lock, and only then repairs what
 * lies inside.
 */
#include "base/io/folder_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

#include "base/io/files.h"
#include "base/io/open_file.h"

namespace base {

namespace {
namespace fs = std::filesystem;

// A copy from a read-only medium keeps its permissions.
void makeWritable(const fs::path& folder) {
  std::error_code ignored;
  if (::faccessat(AT_FDCWD, folder.c_str(), W_OK, AT_EACCESS) != 0)
    fs::permissions(folder, fs::perms::owner_all, fs::perm_options::add, ignored);
}

void repairFolder(const std::string& folder) {
  std::error_code error, ignored;
  for (fs::recursive_directory_iterator it(folder, error), end; !error && it != end; it.increment(error)) {
    if (it->is_directory(ignored)) {
      // is_directory follows links, so without this check the permissions of a folder elsewhere
      // could change.
      if (!it->is_symlink(ignored)) makeWritable(it->path());
    } else if (it->path().filename().string().ends_with(kUnfinishedEnding)) {
      fs::remove(it->path(), ignored);
    }
  }
}
}  // namespace

FolderLock::FolderLock(const std::string& folder) {
  // Asked before makeFolder, since afterwards a new folder looks like an old one. Only a new one
  // gets mode 0700.
  const bool isNew = !folderExists(folder);
  try {
    makeFolder(folder);
  } catch (const IoError& error) {
    // Reported under another kind, because Exists tells callers that another process holds the
    // folder.
    if (error.kind() != IoKind::Exists) throw;
    throw IoError(IoKind::NotFound, "Not a folder, but a file or a link that leads nowhere: " + folder);
  }
  if (isNew) ::chmod(folder.c_str(), 0700);  // some file systems have no permissions
  makeWritable(folder);
  const std::string path = joinPath(folder, "lock");
  file_ = openOwnFile(path, O_RDWR | O_CREAT, 0600);
  if (file_ < 0) throw IoError::fromErrno(errno, "Cannot save files in the folder " + folder);
  // LOCK_NB fails at once instead of waiting. Errors other than EWOULDBLOCK are let through, and
  // the folder is then used without a lock.
  if (::flock(file_, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {  // some file systems have no locks
    ::close(file_);
    throw IoError(IoKind::Exists, "Another process is already using the files in " + folder + ".");
  }
  // Needs the lock: without it, this could delete a file that another process is about to rename.
  repairFolder(folder);
}

// Closing gives up the lock; the file itself stays and does not block the next start.
FolderLock::~FolderLock() { ::close(file_); }

}  // namespace base
