// Reserves a folder for one program: two that write the same files would overwrite each other's changes.
#pragma once

#include <string>

namespace base {

class FolderLock {
 public:
  // Creates the folder if missing, readable by this user only. Throws IoError of the kind Exists if another program
  // holds it. The lock ends with the object or the process, even after a crash. Removes unfinished files that an
  // earlier program left.
  explicit FolderLock(const std::string& folder);
  ~FolderLock();
  FolderLock(const FolderLock&) = delete;

 private:
  int file_ = -1;
};

}  // namespace base
